import { useQuery } from '@tanstack/react-query';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { DEBT_PAYMENT_METHOD_LABELS, type DebtPaymentMethod } from '@/lib/money/debt-payment';
import { formatDateTime } from '@/lib/time';
import { receivablePaymentsQuery } from '@/services/cash/receivables';

export function ReceivablePaymentHistory({ receivableId }: { receivableId: string }) {
  const payments = useQuery(receivablePaymentsQuery(receivableId));
  return (
    <QueryView
      query={payments}
      rows={1}
      empty={<p className="text-label text-tinta-2">Belum ada pembayaran.</p>}
    >
      {(rows) => (
        <ul className="divide-y divide-garis rounded-tombol bg-baki px-4 text-label">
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
