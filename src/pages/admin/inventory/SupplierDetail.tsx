import { useQuery } from '@tanstack/react-query';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { DetailPanel } from '@/components/ui/DetailPanel';
import { LabelValueRow } from '@/components/ui/LabelValueRow';
import { ListRow } from '@/components/ui/ListRow';
import { formatDay } from '@/lib/time';
import { supplierPurchasesQuery, type Supplier } from '@/services/stock/suppliers';

export function SupplierDetail({ supplier, onClose }: { supplier: Supplier; onClose: () => void }) {
  const purchases = useQuery(supplierPurchasesQuery(supplier.id));
  const facts = [
    ['Alamat', supplier.address],
    ['HP', supplier.phone],
    ['Email', supplier.email],
    ['Catatan', supplier.notes],
  ] as const;
  return (
    <DetailPanel title={supplier.name} onClose={onClose}>
      <dl className="flex flex-col gap-1">
        {facts.map(([label, value]) => value && <LabelValueRow key={label} label={label} value={value} />)}
      </dl>
      <section>
        <h3 className="font-tebal">Riwayat Pembelian</h3>
        <QueryView
          query={purchases}
          rows={3}
          empty={<p className="py-3 text-tinta-2">Belum ada riwayat pembelian</p>}
        >
          {(rows) => (
            <div className="-mx-4">
              {rows.map((purchase) => (
                <ListRow
                  key={purchase.id}
                  title={formatDay(purchase.purchase_date)}
                  detail={[
                    `${purchase.item_count} item`,
                    purchase.invoice_number && `#${purchase.invoice_number}`,
                    purchase.dibatalkan_pada && 'Dibatalkan',
                  ]
                    .filter(Boolean)
                    .join(' · ')}
                  amount={<Amount value={purchase.total_amount} struck={purchase.dibatalkan_pada !== null} />}
                />
              ))}
            </div>
          )}
        </QueryView>
      </section>
    </DetailPanel>
  );
}
