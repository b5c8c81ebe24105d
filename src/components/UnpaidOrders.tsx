import { useQuery } from '@tanstack/react-query';
import { ChevronDown, ChevronRight, TriangleAlert } from 'lucide-react';
import { useState } from 'react';
import { formatDateTime } from '@/lib/time';
import { shortOrderNumber } from '@/lib/order/order-number';
import {
  orderPlaceLabel,
  sumOfBills,
  summarizeUnpaidOrders,
  unmadeText,
  unpaidOrderPlace,
  type OpenOrderRow,
} from '@/lib/order/unpaid-orders';
import { openOrdersQuery } from '@/services/order/lists/open-orders.queries';
import { QueryView } from './QueryView';
import { useShowBills } from './show-bills';
import { useBetweenSales } from './use-between-sales';
import { Amount } from './ui/Amount';
import { StateTag } from './ui/StateTag';

const REREAD_MS = 60_000;

/** Bills that wait for their money, the oldest first. */
export function UnpaidOrdersList({
  orders,
  max = 8,
  onOpen,
}: {
  orders: readonly OpenOrderRow[];
  max?: number;
  /** Where their bills can be opened from here. */
  onOpen?: (order: OpenOrderRow) => void;
}) {
  const rest = orders.length - max;
  const sum = sumOfBills(orders);
  return (
    <div className="rounded-tombol bg-kertas px-4 text-tinta">
      <ul className="divide-y divide-garis">
        {orders.slice(0, max).map((order) => (
          <li key={order.id}>
            <UnpaidOrder order={order} onOpen={onOpen} />
          </li>
        ))}
        {rest > 0 && <li className="py-2 text-label text-tinta-2">dan {rest} pesanan lainnya</li>}
      </ul>
      <div className="border-t border-garis-kuat py-3">
        <p className="flex items-center justify-between gap-3 font-tebal">
          {orders.length} pesanan belum dibayar
          <Amount value={sum.total} />
        </p>
        <p className="text-right text-label text-tinta-2 empty:hidden">{unmadeText(sum)}</p>
      </div>
    </div>
  );
}

function UnpaidOrder({
  order,
  onOpen,
}: {
  order: OpenOrderRow;
  onOpen: ((order: OpenOrderRow) => void) | undefined;
}) {
  const Row = onOpen ? 'button' : 'div';
  return (
    <Row
      {...(onOpen && { type: 'button' as const, onClick: () => onOpen(order) })}
      className={`flex min-h-12 flex-wrap items-center justify-end gap-x-3 py-2 text-left ${onOpen ? '-mx-4 w-[calc(100%+2rem)] px-4 active:bg-baki' : ''}`}
    >
      <span className="max-w-full min-w-min flex-1 wrap-break-word">
        <span className="flex flex-wrap items-center gap-x-2 gap-y-1 font-tegas">
          {[orderPlaceLabel(order), order.customer_name?.trim()].filter(Boolean).join(' · ')}
          {order.warisan === 1 && <StateTag state="awas">dari shift sebelumnya</StateTag>}
        </span>
        <span className="block text-label text-tinta-2">{waitingText(order)}</span>
        <span className="block text-label text-tinta-2 empty:hidden">{unmadeText(order)}</span>
      </span>
      <Amount value={order.total} />
      {onOpen && <ChevronRight className="size-5 shrink-0 text-tinta-2" aria-hidden />}
    </Row>
  );
}

/** Reminds the cashier of bills that an earlier shift left or that have waited for hours. */
export function UnpaidOrdersBanner({
  outletId,
  sharesRow,
}: {
  outletId: string | null | undefined;
  /** In a low window, until it is opened. */
  sharesRow?: boolean;
}) {
  const [isOpen, setOpen] = useState(false);
  const showBills = useShowBills();
  const now = useQuery({
    ...openOrdersQuery(outletId ?? ''),
    enabled: Boolean(outletId),
    // How long a bill has waited is told by the minute.
    refetchInterval: REREAD_MS,
  });
  const read = useBetweenSales(now);
  const summary = summarizeUnpaidOrders(read.data ?? [], read.dataUpdatedAt);
  if (!summary) return <QueryView query={read} loading={null} />;
  const isBrief = sharesRow && !isOpen;
  const isSettled = !summarizeUnpaidOrders(now.data ?? [], now.dataUpdatedAt);
  return (
    <section
      className={`rounded-tombol bg-awas-muda text-awas ${isSettled ? 'invisible' : ''} ${sharesRow && isOpen ? 'basis-full' : ''}`}
    >
      <button
        type="button"
        aria-label={isBrief ? `${summary.teks}, lihat` : undefined}
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        className={`flex min-h-12 w-full items-center text-left text-label font-tegas ${isBrief ? 'gap-1.5 px-2' : 'gap-3 px-4 py-2'}`}
      >
        <TriangleAlert className="size-5.5 shrink-0" aria-hidden />
        <span className="min-w-0 flex-1">
          {isBrief ? `${summary.pesanan.length} belum dibayar` : summary.teks}
        </span>
        <span className="flex items-center gap-1 font-tebal">
          {!isBrief && (isOpen ? 'Tutup' : 'Lihat')}
          <ChevronDown className={`size-5 ${isOpen ? 'rotate-180' : ''}`} aria-hidden />
        </span>
      </button>
      {isOpen && (
        <div className="max-h-[50vh] space-y-2 overflow-y-auto px-2 pb-3">
          <UnpaidOrdersList
            orders={summary.pesanan}
            onOpen={(order) => showBills(unpaidOrderPlace(order), order.id)}
          />
          <p className="px-2 text-label">
            Ketuk pesanannya untuk menagih, mencetak tagihan atau membatalkannya.
          </p>
        </div>
      )}
    </section>
  );
}

function waitingText({ local_order_number: number, created_at: created }: OpenOrderRow): string {
  const [day, clock] = formatDateTime(created).split(' ');
  const isToday = day === formatDateTime(new Date(), false);
  // Day and month are enough: nobody waits for a year.
  const since = isToday ? clock : `${day?.slice(0, 5)} ${clock ?? ''}`.trim();
  return `${shortOrderNumber(number)} · sejak ${since}`;
}
