/*
 * Draws one order of the deposit list as a button: when it is fetched, for whom, how it stands and
 * what is left to pay. It keeps no state; the parent says whether it is the open one and reacts to
 * the tap. The status text and the stage both come from the order, and TAGS turns the stage into a
 * colour.
 */
import { Amount } from '@/components/ui/Amount';
import { StateTag, type TagState } from '@/components/ui/StateTag';
import { formatClockText } from '@/lib/floor/clock';
import {
  dpPreOrderStage,
  dpPreOrderStatusLabel,
  isActiveDpPreOrder,
  type DpPreOrderStage,
} from '@/lib/floor/pre-order';
import type { DpPreOrder } from '@/services/floor/dp-pre-order';
import { DepositBar } from './DepositBar';
import { withCapital } from '@/lib/text';
import { pickupDateText } from './pickup-date';

/** What needs a look; waiting to be fetched is how it should be. */
const TAGS: Readonly<Partial<Record<DpPreOrderStage, TagState>>> = {
  unpaid: 'info',
  elsewhere: 'info',
  fetched: 'baik',
  billCancelled: 'bahaya',
  billVoided: 'bahaya',
};

export function DepositOrderRow({
  order,
  today,
  isOpen,
  onOpen,
}: {
  order: DpPreOrder;
  today: string;
  isOpen: boolean;
  onOpen: () => void;
}) {
  const status = dpPreOrderStatusLabel(order);
  // A stage that isn't in TAGS gives undefined, and the same status text is then plain instead of
  // a coloured tag.
  const tag = TAGS[dpPreOrderStage(order)];
  // Of what was fetched or called off, nothing is left to be paid.
  const isActive = isActiveDpPreOrder(order);
  // An active order shows its remainder and the bar: 30000 paid of 100000 fills 30%. Any other
  // shows its total without a bar. `isOpen || undefined` leaves aria-current off closed rows
  // altogether.
  return (
    <button
      type="button"
      aria-current={isOpen || undefined}
      onClick={onOpen}
      className={`flex min-h-16 w-full items-center gap-3 border-b border-garis px-4 py-2 text-left last:border-0 ${isOpen ? 'bg-pilih-muda' : 'active:bg-baki'}`}
    >
      <span className="w-24 shrink-0 text-kecil text-tinta-2 tegak:w-28">
        <b className="block text-judul font-tebal text-tinta">{formatClockText(order.jam_ambil)}</b>
        <span className={order.tanggal_ambil === today ? 'font-tebal text-awas' : ''}>
          {withCapital(pickupDateText(order.tanggal_ambil, today))}
        </span>
      </span>
      <span className="flex min-w-0 flex-1 flex-wrap items-center justify-between gap-x-3 gap-y-1">
        <span className="min-w-0 max-tegak:basis-full tegak:flex-1">
          <span className="block font-tebal wrap-anywhere">{order.customer_name}</span>
          {tag ? (
            <StateTag state={tag}>{status}</StateTag>
          ) : (
            <span className="text-label text-tinta-2">{status}</span>
          )}
        </span>
        <span className="flex items-center gap-x-3 gap-y-1 max-tegak:flex-1 max-tegak:justify-between tegak:flex-col tegak:items-end">
          <span className="text-kecil text-tinta-2">
            {isActive ? 'Sisa' : 'Total'}{' '}
            <Amount value={isActive ? order.sisa : order.total} size="isi" className="text-tinta" />
          </span>
          {isActive && <DepositBar thin paid={order.deposit_amount} total={order.total} />}
        </span>
      </span>
    </button>
  );
}
