import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { ListRow } from '@/components/ui/ListRow';
import type { OpenBillCard } from '@/lib/order/open-bill';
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
      <div className="px-4 pt-3">
        <SectionHead>MENUNGGU BAYAR</SectionHead>
      </div>
      {cards.map(({ kunci, mejaArena, nama, nomor, jumlahMenu, total, orderIds }) => (
        <ListRow
          key={kunci}
          title={[mejaArena, nama].filter(Boolean).join(' · ') || `#${nomor[0]}`}
          detail={`#${nomor.join(', #')} · ${jumlahMenu} menu`}
          amount={
            <span className="flex items-center gap-3">
              <Amount value={total} />
              <Button kind="lanjut" size="sedang" onClick={() => onBill(orderIds[0]!)}>
                Bayar
              </Button>
            </span>
          }
        />
      ))}
    </section>
  );
}
