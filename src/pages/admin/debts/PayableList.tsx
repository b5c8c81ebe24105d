import { useQuery } from '@tanstack/react-query';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { Panel } from '@/components/ui/Panel';
import { EmptyState } from '@/components/ui/StateMessage';
import { canPaySupplier } from '@/lib/people/hak-akses';
import { formatRupiah } from '@/lib/money/money';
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
          {rows.map(
            ({
              purchase_order_id: id,
              supplier_name: supplier,
              po_number,
              paid_amount: paid,
              outstanding,
            }) => (
              <Panel key={id}>
                <div className="flex items-start justify-between gap-4">
                  <div className="min-w-0">
                    <p className="font-tebal wrap-anywhere">{supplier || '(tanpa supplier)'}</p>
                    <p className="text-label text-tinta-2">
                      {po_number ? `Faktur ${po_number}` : 'Tanpa nomor faktur'}
                      {paid > 0 && ` · dibayar ${formatRupiah(paid)}`}
                    </p>
                  </div>
                  <Amount value={outstanding} className="font-tebal" />
                </div>
                {mayPay ? (
                  <Button
                    className="mt-3 w-full"
                    onClick={() => onPay({ kind: 'payable', id, label: supplier || 'Supplier', outstanding })}
                  >
                    Bayar Hutang
                  </Button>
                ) : (
                  <p className="mt-2 text-label text-tinta-2">
                    Pembayaran hutang dilakukan owner atau manajer yang berhak.
                  </p>
                )}
              </Panel>
            ),
          )}
        </>
      )}
    </QueryView>
  );
}
