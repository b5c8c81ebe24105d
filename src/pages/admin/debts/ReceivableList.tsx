import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { Figures } from '@/components/ui/Figures';
import { Button } from '@/components/ui/Button';
import { ListRow } from '@/components/ui/ListRow';
import { LongList } from '@/components/ui/LongList';
import { Panel } from '@/components/ui/Panel';
import { EmptyState } from '@/components/ui/StateMessage';
import { StateTag } from '@/components/ui/StateTag';
import { useGrowingList } from '@/components/use-growing-list';
import { useBusinessDate } from '@/components/use-business-date';
import { DEBT_PAYMENT_METHOD_LABELS, type DebtPaymentMethod } from '@/lib/money/debt-payment';
import { formatRupiah } from '@/lib/money/money';
import { formatDateTime, formatDay } from '@/lib/time';
import {
  receivablePaymentsQuery,
  receivablesQuery,
  receivableSummaryQuery,
  type ListedReceivable,
} from '@/services/cash/receivables';
import { useAppStore } from '@/stores/app.store';
import type { PaymentTarget } from './ReceivablesPayablesPage';

const NONE: ListedReceivable[] = [];

export function ReceivableList({ onPay }: { onPay: (target: PaymentTarget) => void }) {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const today = useBusinessDate();
  const open = useQuery(receivablesQuery(outletId, 'open'));
  const summary = useQuery(receivableSummaryQuery(outletId, today));
  const [openedId, setOpened] = useState<string | null>(null);
  const [showsSettled, setShowsSettled] = useState(false);
  const { visible, hasMore, endRef } = useGrowingList(open.data ?? NONE);
  return (
    <QueryView query={[open, summary]} rows={4}>
      {([rows, totals]) => (
        <>
          <Figures
            figures={[
              {
                label: 'Total belum tertagih',
                value: <Amount value={totals.total_outstanding} size="judul" />,
              },
              {
                label: 'Jatuh tempo lewat',
                value: totals.count_overdue,
                tone: totals.count_overdue ? 'bahaya' : undefined,
              },
            ]}
          />
          {rows.length === 0 && (
            <EmptyState
              title="Tidak ada bon yang belum lunas."
              message="Bon dibuat dari kasir dengan memilih metode bayar “Bon (Piutang)”."
            />
          )}
          <div className="grid items-start gap-3 tegak:grid-cols-2">
            {visible.map((receivable) => (
              <ReceivableCard
                key={receivable.id}
                receivable={receivable}
                today={today}
                isOpened={receivable.id === openedId}
                onToggle={() => setOpened(receivable.id === openedId ? null : receivable.id)}
                onPay={onPay}
              />
            ))}
          </div>
          {hasMore && <div ref={endRef} aria-hidden className="pointer-events-none -mt-200 h-200 w-px" />}
          {totals.count_settled > 0 && (
            <Panel flush>
              <button
                type="button"
                aria-expanded={showsSettled}
                onClick={() => setShowsSettled(!showsSettled)}
                className="flex min-h-14 w-full items-center px-4 text-left font-tegas"
              >
                Riwayat lunas ({totals.count_settled})
              </button>
              {showsSettled && <SettledReceivables outletId={outletId} />}
            </Panel>
          )}
        </>
      )}
    </QueryView>
  );
}

/** Years of them, which nobody waits for who came for the open ones. */
function SettledReceivables({ outletId }: { outletId: string }) {
  const settled = useQuery(receivablesQuery(outletId, 'settled'));
  return (
    <QueryView query={settled} rows={4}>
      {(rows) => (
        <LongList
          label="Riwayat lunas"
          rows={rows}
          rowKey={({ id }) => id}
          row={({ customer_name: name, amount }) => (
            <ListRow title={name} amount={`${formatRupiah(amount)} lunas`} />
          )}
        />
      )}
    </QueryView>
  );
}

function ReceivableCard({
  receivable,
  today,
  isOpened,
  onToggle,
  onPay,
}: {
  receivable: ListedReceivable;
  today: string;
  isOpened: boolean;
  onToggle: () => void;
  onPay: (target: PaymentTarget) => void;
}) {
  const { id, customer_name: name, amount, due_date: due } = receivable;
  const paid = receivable.paid_amount ?? 0;
  const outstanding = amount - paid;
  const isLate = due !== null && due < today;
  const details = [
    receivable.order_number && `#${receivable.order_number}`,
    receivable.customer_phone,
    due && `jatuh tempo ${formatDay(due)}`,
  ];
  return (
    <Panel className={`${isLate ? 'inset-ring-2 inset-ring-bahaya' : ''}`}>
      <div className="flex items-start justify-between gap-4">
        <div className="min-w-0">
          <p className="flex flex-wrap items-center gap-2 font-tebal wrap-anywhere">
            {name}
            {isLate && <StateTag state="bahaya">telat</StateTag>}
          </p>
          <p className={`text-label ${isLate ? 'text-bahaya' : 'text-tinta-2'}`}>
            {details.filter(Boolean).join(' · ')}
          </p>
          {paid > 0 && (
            <p className="text-label text-tinta-2">
              Sudah dibayar {formatRupiah(paid)} dari {formatRupiah(amount)}
            </p>
          )}
        </div>
        <Amount value={outstanding} className="font-tebal" />
      </div>
      {isOpened && <ReceivablePaymentHistory receivableId={id} />}
      <div className="mt-3 flex gap-3">
        {paid > 0 && (
          <Button kind="polos" aria-expanded={isOpened} onClick={onToggle}>
            Riwayat
          </Button>
        )}
        <Button
          className="flex-1"
          onClick={() => onPay({ kind: 'receivable', id, label: name, outstanding })}
        >
          Terima Pembayaran
        </Button>
      </div>
    </Panel>
  );
}

function ReceivablePaymentHistory({ receivableId }: { receivableId: string }) {
  const payments = useQuery(receivablePaymentsQuery(receivableId));
  return (
    <QueryView
      query={payments}
      rows={1}
      empty={<p className="mt-3 text-label text-tinta-2">Belum ada pembayaran.</p>}
    >
      {(rows) => (
        <ul className="mt-3 divide-y divide-garis rounded-tombol bg-baki px-4 text-label">
          {rows.map(({ id, paid_at: at, method, amount }) => (
            <li key={id} className="flex justify-between gap-4 py-2">
              {formatDateTime(at, false)} ·{' '}
              {DEBT_PAYMENT_METHOD_LABELS[method as DebtPaymentMethod] ?? method}
              <Amount value={amount} />
            </li>
          ))}
        </ul>
      )}
    </QueryView>
  );
}
