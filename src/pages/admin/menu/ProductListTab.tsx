import { useQuery, useQueryClient } from '@tanstack/react-query';
import { FileSpreadsheet } from 'lucide-react';
import { useCallback, useMemo, useState, type ReactNode } from 'react';
import { NoMenu } from '@/components/NoMenu';
import { QueryView, type Reading } from '@/components/QueryView';
import { AddButton } from '@/components/ui/AddButton';
import { Button } from '@/components/ui/Button';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { LongList } from '@/components/ui/LongList';
import { Panel } from '@/components/ui/Panel';
import { EmptyState } from '@/components/ui/StateMessage';
import { SearchField } from '@/components/ui/TextField';
import { useAct } from '@/components/use-act';
import { useSearch } from '@/components/use-search';
import { matchesMenuSearch } from '@/lib/menu/item-search';
import { menuItemsQuery } from '@/services/menu/menu.queries';
import { setMenuItemAvailable, type MenuItemRow } from '@/services/menu/menu.service';
import { useAuthStore } from '@/stores/auth.store';
import { useCanDeleteMenu, useCanEditMenu } from '@/stores/hak-akses';
import { ImportDialog } from '@/pages/admin/import/ImportDialog';
import { TabScreen, type TabHead } from '@/pages/admin/TabScreen';
import { CategoryFilter } from './CategoryFilter';
import { deleteProduct } from './delete-product';
import { ProductRow } from './ProductRow';

const ROW_HEIGHT = 72;

export function ProductListTab({
  head,
  onOpen,
}: {
  head: TabHead;
  onOpen: (product: Record<string, string>) => void;
}) {
  const cache = useQueryClient();
  const products = useQuery(menuItemsQuery);
  const [categoryId, setCategoryId] = useState('');
  const mayImport = useCanEditMenu();
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const [isImporting, setImporting] = useState(false);
  const mayDelete = useCanDeleteMenu();
  const [doomed, setDoomed] = useState<MenuItemRow | null>(null);
  const { act } = useAct();
  const toggle = useCallback(
    (item: MenuItemRow, available: boolean) => {
      // The switch answers at once; thousands of products take a moment to be read anew.
      cache.setQueryData(menuItemsQuery.queryKey, (rows) =>
        rows?.map((row) => (row.id === item.id ? { ...row, is_available: available ? 1 : 0 } : row)),
      );
      act(() =>
        setMenuItemAvailable(item.id, available, userId).catch(async (error: unknown) => {
          await cache.invalidateQueries(menuItemsQuery);
          throw error;
        }),
      );
    },
    [act, cache, userId],
  );
  const row = useCallback(
    (item: MenuItemRow) => (
      <ProductRow item={item} mayDelete={mayDelete} onOpen={onOpen} onToggle={toggle} onDelete={setDoomed} />
    ),
    [mayDelete, onOpen, toggle],
  );
  const inCategory = useMemo(
    () => (categoryId ? products.data?.filter((item) => item.category_id === categoryId) : products.data),
    [products.data, categoryId],
  );
  const filter = useMemo(() => <CategoryFilter value={categoryId} onChange={setCategoryId} />, [categoryId]);
  return (
    <TabScreen
      head={head}
      footer={
        <>
          {mayImport && (
            <Button
              onClick={() => setImporting(true)}
              icon={<FileSpreadsheet className="size-5.5 shrink-0 max-tegak:hidden" aria-hidden />}
            >
              Impor Excel
            </Button>
          )}
          <AddButton
            label="Tambah Produk"
            onClick={() => onOpen({ produk: 'baru', ...(categoryId && { kategori: categoryId }) })}
          />
        </>
      }
    >
      <ProductSearch
        products={products}
        inCategory={inCategory}
        filter={filter}
        onShowAll={categoryId ? () => setCategoryId('') : undefined}
        row={row}
      />
      {doomed && (
        <ConfirmDialog
          danger
          title={`Hapus item "${doomed.name}"?`}
          message="(soft delete, tidak bisa di-undo)"
          confirmLabel="Hapus"
          onConfirm={() => {
            setDoomed(null);
            act(() => deleteProduct(doomed, userId));
          }}
          onCancel={() => setDoomed(null)}
        />
      )}
      {isImporting && <ImportDialog kind="menu" userId={userId} onClose={() => setImporting(false)} />}
    </TabScreen>
  );
}

/** Keeps what is typed to itself: a letter draws the list anew, and nothing around it. */
function ProductSearch({
  products,
  inCategory,
  filter,
  onShowAll,
  row,
}: {
  products: Reading<readonly MenuItemRow[] | undefined>;
  inCategory: readonly MenuItemRow[] | undefined;
  filter: ReactNode;
  /** Where a category hides some. */
  onShowAll: (() => void) | undefined;
  row: (item: MenuItemRow) => ReactNode;
}) {
  const [typed, setTyped] = useState('');
  const shown = useSearch(inCategory, typed, matchesMenuSearch);
  return (
    <>
      <div className="flex flex-wrap gap-3">
        <SearchField
          className="min-w-[8em] flex-1"
          label="Cari produk"
          placeholder="Cari produk..."
          value={typed}
          onChange={setTyped}
        />
        {filter}
      </div>
      <QueryView
        query={products}
        shown={shown}
        empty={
          products.data?.length === 0 ? (
            <NoMenu alone="Tidak ada produk ditemukan." />
          ) : (
            <EmptyState
              message="Tidak ada produk ditemukan."
              action={
                (typed || onShowAll) && (
                  <Button
                    onClick={() => {
                      setTyped('');
                      onShowAll?.();
                    }}
                  >
                    Tampilkan semua
                  </Button>
                )
              }
            />
          )
        }
      >
        {(rows) => (
          <Panel flush>
            <LongList
              label="Produk"
              rows={rows}
              rowKey={(item) => item.id}
              rowHeight={ROW_HEIGHT}
              row={row}
            />
          </Panel>
        )}
      </QueryView>
    </>
  );
}
