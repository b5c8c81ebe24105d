import { useQuery } from '@tanstack/react-query';
import { useCallback, useMemo, useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Button } from '@/components/ui/Button';
import { LongList } from '@/components/ui/LongList';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { EmptyState } from '@/components/ui/StateMessage';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { SearchField } from '@/components/ui/TextField';
import { useAct } from '@/components/use-act';
import { useSearch } from '@/components/use-search';
import { useLowStockCount } from '@/components/use-low-stock-count';
import { matchesMenuSearch } from '@/lib/menu/item-search';
import { mayPostOpname } from '@/lib/people/hak-akses';
import { readStockToCount } from '@/services/stock/opname';
import { materialStockQuery, type MaterialStockRow } from '@/services/stock/stock';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { TabScreen, type TabHead } from '@/pages/admin/TabScreen';
import { StockMutationDialog } from './StockMutationDialog';
import { StockOpnameDialog } from './StockOpnameDialog';
import { isLow, STOCK_ROW_HEIGHT, StockRow } from './StockRow';

export function StockTab({
  head,
  onPurchases,
  onMaterials,
}: {
  head: TabHead;
  onPurchases: () => void;
  onMaterials: () => void;
}) {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const stocks = useQuery(materialStockQuery(outletId));
  const badge = useLowStockCount();
  const [filter, setFilter] = useState<'semua' | 'kritis'>('semua');
  const [typed, setTyped] = useState('');
  const [movedId, setMovedId] = useState<string | null>(null);
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const mayCount = useAuthStore((state) => mayPostOpname(state.currentUser, state.permissions));
  const [counted, setCounted] = useState<MaterialStockRow[] | null>(null);
  const [posted, setPosted] = useState('');
  const opening = useAct();
  const openCount = async () => {
    setPosted('');
    setCounted(await readStockToCount(userId, outletId));
  };
  const low = useMemo(() => stocks.data?.filter(isLow) ?? [], [stocks.data]);
  const shown = useSearch(filter === 'kritis' ? low : stocks.data, typed, matchesMenuSearch);
  const moved = stocks.data?.find(({ id }) => id === movedId);
  const row = useCallback(
    (stock: MaterialStockRow) => <StockRow stock={stock} onMove={() => setMovedId(stock.id)} />,
    [],
  );
  return (
    <TabScreen
      head={head}
      footer={
        mayCount &&
        stocks.data &&
        stocks.data.length > 0 && (
          <>
            <p className="min-w-0 flex-1 text-label text-tinta-2 max-tegak:hidden pendek:hidden">
              Hitung banyak bahan sekaligus lalu sesuaikan stoknya sekali posting.
            </p>
            <Button
              kind="aksi"
              className="max-tegak:w-full"
              busy={opening.busy && 'Membaca stok...'}
              onClick={() => opening.act(openCount)}
            >
              Stok Opname
            </Button>
          </>
        )
      }
    >
      {posted && <Notice tone="baik">{posted}</Notice>}
      {low.length > 0 && (
        // Where the list needs the room, the number beside "Stok Kritis" says it alone.
        <div className="max-tegak:hidden pendek:hidden">
          <Notice tone="bahaya">{low.length} bahan baku di bawah stok minimum</Notice>
        </div>
      )}
      <QueryView
        query={stocks}
        empty={
          <EmptyState
            title="Belum ada data stok"
            message="Tambah bahan baku terlebih dahulu di tab Bahan Baku."
            action={<Button onClick={onMaterials}>Buka Bahan Baku</Button>}
          />
        }
      >
        {() => (
          <>
            <div className="grid items-center gap-3 tegak:grid-cols-[auto_minmax(0,1fr)]">
              <SegmentedChoice
                label="Saringan stok"
                compact
                value={filter}
                onChange={setFilter}
                options={[
                  { id: 'semua', label: 'Semua Stok' },
                  {
                    id: 'kritis',
                    label: (
                      <>
                        Stok Kritis
                        {badge.label && (
                          <span
                            className={`ml-2 inline-block min-w-6 rounded-bulat px-1.5 text-kecil leading-6 font-tebal ${badge.hasEmpty ? 'bg-bahaya text-pada-bahaya' : 'bg-awas text-pada-awas'}`}
                          >
                            {badge.label}
                          </span>
                        )}
                      </>
                    ),
                  },
                ]}
              />
              <SearchField label="Cari bahan" placeholder="Cari bahan" value={typed} onChange={setTyped} />
            </div>
            {shown?.length === 0 ? (
              <EmptyState
                message={typed ? 'Tidak ada bahan yang cocok.' : 'Tidak ada bahan yang menipis atau habis.'}
              />
            ) : (
              <Panel flush>
                <LongList
                  label="Stok"
                  rows={shown ?? []}
                  rowKey={({ id }) => id}
                  rowHeight={STOCK_ROW_HEIGHT}
                  row={row}
                />
              </Panel>
            )}
          </>
        )}
      </QueryView>
      {counted && (
        <StockOpnameDialog
          stocks={counted}
          userId={userId}
          outletId={outletId}
          onClose={() => setCounted(null)}
          onDone={(message) => {
            setCounted(null);
            setPosted(message);
          }}
        />
      )}
      {moved && (
        <StockMutationDialog
          material={moved}
          onClose={() => setMovedId(null)}
          onPurchases={() => {
            setMovedId(null);
            onPurchases();
          }}
        />
      )}
    </TabScreen>
  );
}
