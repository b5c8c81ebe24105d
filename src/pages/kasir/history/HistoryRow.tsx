import { memo } from 'react';
import { BillNumber } from '@/components/BillNumber';
import { Amount } from '@/components/ui/Amount';
import { ListRow } from '@/components/ui/ListRow';
import { StateTag, type TagState } from '@/components/ui/StateTag';
import { MASKED_AMOUNT_TEXT } from '@/lib/cash/blind-count';
import { isRefunded, isUndone } from '@/lib/order/order-values';
import { unmadeText } from '@/lib/order/unpaid-orders';
import { formatDateTime } from '@/lib/time';
import type { ListedOrder } from '@/services/order/lists/order-history';
import { orderBillLabel, orderPlaceLabel, orderStatusLabel } from './order-labels';

/** Drawn anew only when something in it changes: a tap on one row must not wait for all others. */
export const HistoryRow = memo(function HistoryRow({
  order,
  isGone,
  isMoneyHidden,
  selected,
  isPhone,
  onOpen,
}: {
  order: ListedOrder;
  /** Its place stays empty for a while. */
  isGone: boolean;
  isMoneyHidden: boolean;
  selected: boolean;
  isPhone: boolean;
  onOpen: (id: string) => void;
}) {
  const bill = orderBillLabel(order);
  const unmade = isMoneyHidden ? null : unmadeText(order);
  const mark = <StatusMark order={order} />;
  // A phone has no room for the number beside a tag.
  const isTagBelow = isPhone && exceptionOf(order) !== null;
  return (
    <li className={`not-first:border-t not-first:border-garis ${isGone ? 'invisible' : ''}`}>
      <ListRow
        title={<BillNumber number={order.local_order_number} />}
        tag={!isTagBelow && mark}
        detail={
          <>
            {/* The table is as telling as the time: on a phone each may have its own line. */}
            {isPhone ? (
              <span className="flex flex-wrap gap-x-2 whitespace-normal">
                <span>{formatDateTime(order.created_at)}</span>
                <span>{orderPlaceLabel(order)}</span>
              </span>
            ) : (
              [formatDateTime(order.created_at), orderPlaceLabel(order), bill].filter(Boolean).join(' • ')
            )}
            {isPhone && bill && <span className="block">{bill}</span>}
            {unmade && <span className="block tegak:truncate">{unmade}</span>}
            {isTagBelow && <span className="mt-1 block">{mark}</span>}
          </>
        }
        amount={isMoneyHidden ? MASKED_AMOUNT_TEXT : <Amount value={order.total} struck={isUndone(order)} />}
        selected={selected}
        onClick={() => onOpen(order.id)}
      />
    </li>
  );
});

/** A tag marks the exception; the ordinary paid order says so in plain words. */
function StatusMark({ order }: { order: ListedOrder }) {
  const state = exceptionOf(order);
  const label = orderStatusLabel(order);
  if (!state) return <span className="text-label text-tinta-2">{label}</span>;
  return <StateTag state={state}>{label}</StateTag>;
}

function exceptionOf(order: ListedOrder): TagState | null {
  const { status, partial_refund_count, is_owed } = order;
  if (isRefunded(order)) return 'kembali';
  if (status === 'paid') {
    if (partial_refund_count > 0) return 'sebagian';
    return is_owed ? 'awas' : null;
  }
  return status === 'ready' ? 'info' : 'batal';
}
