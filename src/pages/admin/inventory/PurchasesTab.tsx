import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { useNavigate } from 'react-router';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { AddButton } from '@/components/ui/AddButton';
import { Button } from '@/components/ui/Button';
import { DateField } from '@/components/ui/DateField';
import { Filters } from '@/components/ui/Filters';
import { ListRow } from '@/components/ui/ListRow';
import { LongList } from '@/components/ui/LongList';
import { Panel } from '@/components/ui/Panel';
import { SelectField } from '@/components/ui/SelectField';
import { EmptyState } from '@/components/ui/StateMessage';
import { pathOf } from '@/lib/shell/screens';
import { formatDay } from '@/lib/time';
import { MOST_PURCHASES, purchaseOrdersQuery, type PurchaseOrderRow } from '@/services/stock/purchases';
import { allSuppliersQuery } from '@/services/stock/suppliers';
import { useHasPermission } from '@/stores/hak-akses';
import { rowHint } from '@/pages/admin/row-hint';
import { TabScreen, type TabHead } from '@/pages/admin/TabScreen';
import { CsvButton } from './CsvButton';
import { CutNote } from './CutNote';
import { PurchaseOrderDetail } from './PurchaseOrderDetail';

const NO_FILTER = { supplierId: '', from: '', to: '' };

export function PurchasesTab({ head }: { head: TabHead }) {
  const mayPurchase = useHasPermission('can_input_purchase');
  if (mayPurchase) return <Purchases head={head} />;
  return (
    <TabScreen head={head}>
      <EmptyState message="Tidak punya akses ke Tab Pembelian." />
    </TabScreen>
  );
}

function Purchases({ head }: { head: TabHead }) {
  const navigate = useNavigate();
  const [filter, setFilter] = useState(NO_FILTER);
  const change = (changes: Partial<typeof filter>) => setFilter({ ...filter, ...changes });
  const purchases = useQuery(purchaseOrdersQuery(filter));
  const { data: suppliers = [] } = useQuery(allSuppliersQuery);
  const [openedId, setOpenedId] = useState<string | null>(null);
  const active = Object.values(filter).filter(Boolean).length;
  return (
    <TabScreen
      head={head}
      beside={rowHint('Ketuk satu pembelian untuk melihat isinya.', purchases.data, {
        isOpened: openedId !== null,
        isFiltered: active > 0,
      })}
      aside={<CsvButton rows={purchases.data} name="purchase_orders.csv" most={MOST_PURCHASES} />}
      footer={<AddButton label="Buat Pembelian" onClick={() => void navigate(pathOf('newPurchase'))} />}
    >
      <Filters
        active={active}
        onClear={() => setFilter(NO_FILTER)}
        summary={purchases.data ? `${purchases.data.length} purchase order` : 'Purchase order'}
      >
        <DateField label="Dari" value={filter.from} onChange={(from) => change({ from })} />
        <DateField label="Sampai" value={filter.to} onChange={(to) => change({ to })} />
        <SelectField
          label="Supplier"
          value={filter.supplierId}
          onChange={(supplierId) => change({ supplierId })}
          options={[
            { value: '', label: 'Semua Supplier' },
            ...suppliers
              .filter(({ is_active: isActive }) => isActive === 1)
              .map(({ id, name }) => ({ value: id, label: name })),
          ]}
        />
      </Filters>
      <QueryView
        query={purchases}
        empty={
          <EmptyState
            message="Belum ada purchase order"
            action={active > 0 && <Button onClick={() => setFilter(NO_FILTER)}>Tampilkan semua</Button>}
          />
        }
      >
        {(rows) => (
          <>
            <Panel flush>
              <LongList
                label="Pembelian"
                rows={rows}
                rowKey={({ id }) => id}
                row={(purchase) => (
                  <PurchaseRow
                    purchase={purchase}
                    selected={purchase.id === openedId}
                    onOpen={() => setOpenedId(purchase.id === openedId ? null : purchase.id)}
                  />
                )}
              />
            </Panel>
            <CutNote shown={rows.length} most={MOST_PURCHASES} what="pembelian" />
          </>
        )}
      </QueryView>
      {openedId && <PurchaseOrderDetail key={openedId} id={openedId} onClose={() => setOpenedId(null)} />}
    </TabScreen>
  );
}

function PurchaseRow({
  purchase,
  selected,
  onOpen,
}: {
  purchase: PurchaseOrderRow;
  selected: boolean;
  onOpen: () => void;
}) {
  const { supplier_name, purchase_date, invoice_number, item_count, total_amount, dibatalkan_pada } =
    purchase;
  const details = [formatDay(purchase_date), `${item_count} item`, invoice_number && `#${invoice_number}`];
  return (
    <ListRow
      selected={selected}
      onClick={onOpen}
      title={supplier_name}
      detail={details.filter(Boolean).join(' · ')}
      amount={
        <span className="text-right">
          <Amount value={total_amount} struck={dibatalkan_pada !== null} />
          {dibatalkan_pada !== null && <span className="block text-label text-tinta-2">Dibatalkan</span>}
        </span>
      }
    />
  );
}
