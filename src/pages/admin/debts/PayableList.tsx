import { useQuery } from '@tanstack/react-query';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { ListRow } from '@/components/ui/ListRow';
import { LongList } from '@/components/ui/LongList';
import { Panel } from '@/components/ui/Panel';
import { EmptyState } from '@/components/ui/StateMessage';
import { canPaySupplier } from '@/lib/people/hak-akses';
import { formatRupiah } from '@/lib/money/money';
import { formatDay } from '@/lib/time';
import { payablesQuery, payableTotalQuery } from '@/services/cash/payables';
import { useAuthStore } from '@/stores/auth.store';
import type { PaymentTarget } from './ReceivablesPayablesPage';

export function PayableList({ onPay }: { onPay: (target: PaymentTarget) => void }) {
  const mayPay = useAuthStore((state) => canPaySupplier(state.currentUser, state.permissions));
  const total = useQuery(payableTotalQuery);
  const payables = useQuery(payablesQuery);
  return (
    <QueryView query={[total, payables]} rows={4}>
      {([sum, rows]) => (
        <>
          <Panel>
            <p className="text-label text-tinta-2">Total hutang ke supplier</p>
            <Amount value={sum} size="uang" />
          </Panel>
          {rows.length === 0 && (
            <EmptyState
              title="Tidak ada hutang supplier."
              message="Hutang muncul dari pembelian yang nilainya belum dibayar penuh."
            />
          )}
          {rows.length > 0 && (
            <Panel flush>
              <LongList
                label="Hutang supplier"
                rows={rows}
                rowKey={({ purchase_order_id: id }) => id}
                row={({
                  purchase_order_id: id,
                  supplier_name,
                  purchase_date,
                  po_number,
                  paid_amount: paid,
                  outstanding,
                }) => {
                  const label = supplier_name || '(tanpa supplier)';
                  return (
                    <ListRow
                      title={label}
                      detail={
                        <>
                          {formatDay(purchase_date)}
                          {paid > 0 && ` · sudah dibayar ${formatRupiah(paid)}`}
                          {po_number ? ` · Faktur ${po_number}` : ' · Tanpa nomor faktur'}
                        </>
                      }
                      amount={<Amount value={outstanding} className="font-tebal" />}
                      onClick={
                        mayPay ? () => onPay({ kind: 'payable', id, label, outstanding, paid }) : undefined
                      }
                    />
                  );
                }}
              />
            </Panel>
          )}
          {rows.length > 0 && !mayPay && (
            <p className="text-label text-tinta-2">
              Pembayaran hutang dilakukan owner atau manajer yang berhak.
            </p>
          )}
        </>
      )}
    </QueryView>
  );
}
