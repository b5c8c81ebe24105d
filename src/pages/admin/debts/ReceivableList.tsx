import { useQuery } from '@tanstack/react-query';
import { ChevronDown } from 'lucide-react';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { bringIntoView } from '@/components/ui/bring-into-view';
import { Amount } from '@/components/ui/Amount';
import { Figures } from '@/components/ui/Figures';
import { ListRow } from '@/components/ui/ListRow';
import { LongList } from '@/components/ui/LongList';
import { Panel } from '@/components/ui/Panel';
import { EmptyState } from '@/components/ui/StateMessage';
import { StateTag } from '@/components/ui/StateTag';
import { useBusinessDate } from '@/components/use-business-date';
import { formatRupiah } from '@/lib/money/money';
import { formatDay } from '@/lib/time';
import { receivablesQuery, receivableSummaryQuery, type ListedReceivable } from '@/services/cash/receivables';
import { useAppStore } from '@/stores/app.store';
import type { PaymentTarget } from './ReceivablesPayablesPage';

export function ReceivableList({ onPay }: { onPay: (target: PaymentTarget) => void }) {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const today = useBusinessDate();
  const open = useQuery(receivablesQuery(outletId, 'open'));
  const summary = useQuery(receivableSummaryQuery(outletId, today));
  const [showsSettled, setShowsSettled] = useState(false);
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
          {rows.length > 0 && (
            <Panel flush>
              <LongList
                label="Bon yang belum lunas"
                rows={rows}
                rowKey={({ id }) => id}
                row={(receivable) => <ReceivableRow receivable={receivable} today={today} onPay={onPay} />}
              />
            </Panel>
          )}
          {totals.count_settled > 0 && (
            <Panel flush>
              <button
                type="button"
                aria-expanded={showsSettled}
                onClick={() => setShowsSettled(!showsSettled)}
                className="flex min-h-14 w-full items-center justify-between px-4 text-left font-tegas"
              >
                Riwayat lunas ({totals.count_settled})
                <ChevronDown className={`size-5 ${showsSettled ? 'rotate-180' : ''}`} aria-hidden />
              </button>
              {showsSettled && (
                <div ref={bringIntoView}>
                  <SettledReceivables outletId={outletId} />
                </div>
              )}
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

function ReceivableRow({
  receivable,
  today,
  onPay,
}: {
  receivable: ListedReceivable;
  today: string;
  onPay: (target: PaymentTarget) => void;
}) {
  const { id, customer_name: name, amount, due_date: due, order_number: number } = receivable;
  const paid = receivable.paid_amount;
  const outstanding = amount - paid;
  const isLate = due !== null && due < today;
  const details = [
    paid > 0 && `sudah dibayar ${formatRupiah(paid)}`,
    due && `jatuh tempo ${formatDay(due)}`,
    receivable.customer_phone,
  ].filter(Boolean);
  return (
    <ListRow
      title={name}
      tag={isLate && <StateTag state="bahaya">telat</StateTag>}
      detail={
        <span className={isLate ? 'text-bahaya' : ''}>
          {/* First and whole: it tells one debt from another of the same guest. */}
          {number && <span className="whitespace-nowrap">#{number}</span>}
          {number && details.length > 0 && ' · '}
          {details.join(' · ')}
        </span>
      }
      amount={<Amount value={outstanding} className="font-tebal" />}
      onClick={() => onPay({ kind: 'receivable', id, label: name, outstanding, paid })}
    />
  );
}
