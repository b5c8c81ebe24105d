import { Undo2 } from 'lucide-react';
import { Amount } from '@/components/ui/Amount';
import { ListRow } from '@/components/ui/ListRow';
import { StateTag, type TagState } from '@/components/ui/StateTag';
import { MASKED_AMOUNT_TEXT } from '@/lib/blind-count';
import { orderTypeLabel } from '@/lib/kasir';
import type { ListedOrder } from '@/services/order/order-history';
import { isUndone, localDateTime, orderBillLabel, orderStatusLabel } from './order-labels';

export function HistoryRow({
  order,
  isMoneyHidden,
  selected,
  onOpen,
}: {
  order: ListedOrder;
  isMoneyHidden: boolean;
  selected: boolean;
  onOpen: (id: string) => void;
}) {
  const [, start = '', number = ''] = /^(.*-)?(.*)$/.exec(order.local_order_number) ?? [];
  const details = [localDateTime(order.created_at), orderTypeLabel(order.order_type), orderBillLabel(order)];
  return (
    <li className="not-first:border-t not-first:border-garis">
      <ListRow
        title={
          <>
            <span className="font-biasa">#{start}</span>
            <b className="font-tebal">{number}</b>
          </>
        }
        tag={<StatusMark order={order} />}
        detail={details.filter(Boolean).join(' • ')}
        amount={
          isMoneyHidden ? MASKED_AMOUNT_TEXT : <Amount value={order.total ?? 0} struck={isUndone(order)} />
        }
        selected={selected}
        onClick={() => onOpen(order.id)}
      />
    </li>
  );
}

/** A tag marks the exception; the ordinary paid order says so in plain words. */
function StatusMark({ order }: { order: ListedOrder }) {
  const label = orderStatusLabel(order);
  if (order.status === 'paid' && !order.refunded_at) {
    if (order.partial_refund_count === 0) return <span className="text-label text-tinta-2">{label}</span>;
    return (
      <StateTag state="awas" sign={false}>
        <Undo2 strokeWidth={2.5} aria-hidden />
        {label}
      </StateTag>
    );
  }
  return <StateTag state={stateOf(order)}>{label}</StateTag>;
}

function stateOf({ status, refunded_at }: ListedOrder): TagState {
  if (refunded_at || status === 'refunded') return 'kembali';
  return status === 'ready' ? 'info' : 'batal';
}
