import { useQuery } from '@tanstack/react-query';
import { ChevronDown, ChevronRight, TriangleAlert } from 'lucide-react';
import { useState } from 'react';
import { formatDateTime } from '@/lib/time';
import { sequenceInNumber } from '@/lib/order/order-number';
import {
  orderPlaceLabel,
  sumOfBills,
  summarizeUnpaidOrders,
  unmadeText,
  type OpenOrderRow,
} from '@/lib/order/unpaid-orders';
import { openOrdersQuery } from '@/services/order/lists/open-orders.queries';
import { QueryView } from './QueryView';
import { useBetweenSales } from './use-between-sales';
import { Amount } from './ui/Amount';
import { StateTag } from './ui/StateTag';
import { wayOn } from './ui/WayOn';

const REREAD_MS = 60_000;
const ADVICE =
  'Buka pesanannya dari Antrean atau denah meja untuk menagih, mencetak tagihan atau membatalkannya.';

/** Bills that wait for their money, the oldest first. */
export function UnpaidOrdersList({
  orders,
  max = 8,
  onOpen,
}: {
  orders: readonly OpenOrderRow[];
  max?: number;
  onOpen?: (order: OpenOrderRow) => void;
}) {
  const rest = orders.length - max;
  const Row = onOpen ? 'button' : 'div';
  const sum = sumOfBills(orders);
  return (
    <div className="rounded-tombol bg-kertas px-4 text-tinta">
      <ul className="divide-y divide-garis">
        {orders.slice(0, max).map((order) => (
          <li key={order.id}>
            <Row
              {...(onOpen && { type: 'button', onClick: () => onOpen(order) })}
              className="flex min-h-12 w-full items-center gap-3 py-2 text-left"
            >
              <div className="min-w-0 flex-1">
                <p className="flex flex-wrap items-center gap-x-2 gap-y-1 font-tegas">
                  {[orderPlaceLabel(order), order.customer_name?.trim()].filter(Boolean).join(' · ')}
                  {order.warisan === 1 && <StateTag state="awas">dari shift sebelumnya</StateTag>}
                </p>
                <p className="text-label text-tinta-2">{waitingText(order)}</p>
                <p className="text-label text-tinta-2 empty:hidden">{unmadeText(order)}</p>
              </div>
              <Amount value={order.total ?? 0} />
              {onOpen && <ChevronRight className="size-5 shrink-0 text-tinta-2" aria-hidden />}
            </Row>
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

/** Reminds the cashier of bills that an earlier shift left or that have waited for hours. */
export function UnpaidOrdersBanner({ outletId }: { outletId: string | null | undefined }) {
  const [isOpen, setOpen] = useState(false);
  const now = useQuery({
    ...openOrdersQuery(outletId ?? ''),
    enabled: Boolean(outletId),
    // How long a bill has waited is told by the minute.
    refetchInterval: REREAD_MS,
  });
  const read = useBetweenSales(now);
  const summary = summarizeUnpaidOrders(read.data ?? [], read.dataUpdatedAt);
  if (!summary) return <QueryView query={read} loading={null} />;
  const isSettled = !summarizeUnpaidOrders(now.data ?? [], now.dataUpdatedAt);
  return (
    <section className={`rounded-tombol bg-awas-muda text-awas ${isSettled ? 'invisible' : ''}`}>
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        className="flex min-h-12 w-full items-center gap-3 px-4 py-2 text-left text-label font-tegas"
      >
        <TriangleAlert className="size-5.5 shrink-0" aria-hidden />
        <span className="min-w-0 flex-1">{summary.teks}</span>
        <span className="flex items-center gap-1 font-tebal">
          {isOpen ? 'Tutup' : 'Lihat'}
          <ChevronDown className={`size-5 ${isOpen ? 'rotate-180' : ''}`} aria-hidden />
        </span>
      </button>
      {isOpen && (
        <div className="max-h-[50vh] space-y-2 overflow-y-auto px-2 pb-3">
          <UnpaidOrdersList orders={summary.pesanan} />
          <div className="flex flex-wrap items-center justify-end gap-3 px-2">
            <p className="flex-1 basis-48 text-label">{ADVICE}</p>
            {wayOn(ADVICE)}
          </div>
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
  return `${sequenceInNumber(number)} · sejak ${since}`;
}
