import { Button } from '@/components/ui/Button';
import { ListRow } from '@/components/ui/ListRow';
import type { OpenBillCard } from '@/lib/order/open-bill';
import { BillAmount } from '@/pages/kasir/BillAmount';
import { SectionHead } from './SectionHead';

/** Games that are over, whose table somebody else may have by now, but whose money hasn't come. */
export function LeftBills({
  cards,
  onBill,
}: {
  cards: readonly OpenBillCard[];
  onBill: (orderId: string) => void;
}) {
  if (cards.length === 0) return null;
  return (
    <section className="overflow-hidden rounded-kartu bg-kertas">
      <div className="px-4 pt-3 max-tegak:hidden ceper:hidden">
        <SectionHead>MENUNGGU BAYAR</SectionHead>
      </div>
      {cards.map((card) => (
        <ListRow
          key={card.kunci}
          title={[card.mejaArena, card.nama].filter(Boolean).join(' · ') || `#${card.nomor[0]}`}
          detail={`#${card.nomor.join(', #')} · ${card.jumlahMenu} menu`}
          amount={
            <span className="flex items-center gap-3 max-tegak:flex-col max-tegak:items-end max-tegak:gap-1">
              <BillAmount bill={card} />
              <Button kind="lanjut" size="sedang" onClick={() => onBill(card.orderIds[0]!)}>
                Bayar
              </Button>
            </span>
          }
        />
      ))}
    </section>
  );
}
