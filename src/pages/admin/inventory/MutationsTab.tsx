import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Button } from '@/components/ui/Button';
import { DateField } from '@/components/ui/DateField';
import { Filters } from '@/components/ui/Filters';
import { ListRow } from '@/components/ui/ListRow';
import { LongList } from '@/components/ui/LongList';
import { Panel } from '@/components/ui/Panel';
import { SelectField } from '@/components/ui/SelectField';
import { EmptyState } from '@/components/ui/StateMessage';
import { useViewport } from '@/components/use-viewport';
import { formatQtyUnit } from '@/lib/money/quantity';
import { withCapital } from '@/lib/text';
import { toOwnTime } from '@/lib/server-clock';
import { formatDateTime } from '@/lib/time';
import { allMaterialsQuery } from '@/services/stock/materials';
import { MOST_MUTATIONS, stockMutationsQuery, type StockMutationRow } from '@/services/stock/stock-history';
import type { StockMovementType } from '@/lib/stock/movement-type';
import { useAppStore } from '@/stores/app.store';
import { TabScreen, type TabHead } from '@/pages/admin/TabScreen';
import { CsvButton } from './CsvButton';
import { CutNote } from './CutNote';

const TYPE_LABELS: Record<StockMovementType, string> = {
  purchase: 'Pembelian',
  adjustment: 'Penyesuaian',
  spoilage: 'Kerusakan',
  opname: 'Opname',
  order_deduct: 'Penjualan',
  order_reversal: 'Penjualan dibatalkan',
  transfer_out: 'Dikirim ke outlet lain',
  transfer_in: 'Diterima dari outlet lain',
  production_out: 'Dipakai produksi',
  production_in: 'Hasil produksi',
  production_void: 'Produksi dibatalkan',
};
const FILTER_TYPES = ['purchase', 'adjustment', 'spoilage', 'opname', 'order_deduct'] as const;
/** On a phone the note has a line of its own. */
const PHONE_ROW_HEIGHT = 84;
const NO_FILTER = { from: '', to: '', materialId: '', type: '' };

/** Every movement of the outlet's stock, the newest first. */
export function MutationsTab({ head }: { head: TabHead }) {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const [filter, setFilter] = useState(NO_FILTER);
  const change = (changes: Partial<typeof filter>) => setFilter({ ...filter, ...changes });
  const mutations = useQuery(stockMutationsQuery({ outletId, ...filter }));
  const { data: materials = [] } = useQuery(allMaterialsQuery);
  const { isPhone } = useViewport();
  const active = Object.values(filter).filter(Boolean).length;
  const found = mutations.data?.length ?? 0;
  return (
    <TabScreen
      head={head}
      aside={<CsvButton rows={mutations.data} name="mutasi_stok.csv" most={MOST_MUTATIONS} />}
    >
      <Filters
        active={active}
        onClear={() => setFilter(NO_FILTER)}
        summary={
          active > 0 && mutations.data && found < MOST_MUTATIONS ? `${found} mutasi cocok` : 'Mutasi terbaru'
        }
      >
        <DateField label="Dari Tanggal" value={filter.from} onChange={(from) => change({ from })} />
        <DateField label="Sampai" value={filter.to} onChange={(to) => change({ to })} />
        <SelectField
          label="Bahan"
          value={filter.materialId}
          onChange={(materialId) => change({ materialId })}
          options={[
            { value: '', label: 'Semua Bahan' },
            ...materials
              .filter(({ is_active: isActive }) => isActive === 1)
              .map(({ id, name }) => ({ value: id, label: name })),
          ]}
        />
        <SelectField
          label="Tipe"
          value={filter.type}
          onChange={(type) => change({ type })}
          options={[
            { value: '', label: 'Semua Tipe' },
            ...FILTER_TYPES.map((type) => ({ value: type, label: TYPE_LABELS[type] })),
          ]}
        />
      </Filters>
      <QueryView
        query={mutations}
        empty={
          <EmptyState
            message="Belum ada mutasi stok"
            action={active > 0 && <Button onClick={() => setFilter(NO_FILTER)}>Tampilkan semua</Button>}
          />
        }
      >
        {(rows) => (
          <>
            <Panel flush>
              <LongList
                label="Mutasi stok"
                rows={rows}
                rowKey={({ id }) => id}
                rowHeight={isPhone ? PHONE_ROW_HEIGHT : undefined}
                row={(mutation) => <MutationRow mutation={mutation} isPhone={isPhone} />}
              />
            </Panel>
            <CutNote shown={found} most={MOST_MUTATIONS} what="mutasi" />
          </>
        )}
      </QueryView>
    </TabScreen>
  );
}

function MutationRow({ mutation, isPhone }: { mutation: StockMutationRow; isPhone: boolean }) {
  const { material_name, material_unit, quantity, created_at, type, notes, reference_id } = mutation;
  // What sales, batches and transfers have moved is noted with their long ids, which tell people nothing.
  const isOrders = mutation.reference_type?.startsWith('order');
  const note = isOrders || (reference_id && notes?.includes(reference_id)) ? null : notes;
  // The central server has types of its own.
  const label = (TYPE_LABELS as Partial<Record<string, string>>)[type] ?? withCapital(type);
  return (
    <ListRow
      title={material_name}
      detail={
        <>
          {label} · {formatDateTime(created_at && toOwnTime(created_at))}
          {note && (isPhone ? <span className="line-clamp-1 wrap-anywhere">{note}</span> : ` · ${note}`)}
        </>
      }
      amount={
        <span className={`shrink-0 font-tebal ${quantity < 0 ? 'text-bahaya' : 'text-baik'}`}>
          {quantity >= 0 && '+'}
          {formatQtyUnit(quantity, material_unit)}
        </span>
      }
    />
  );
}
