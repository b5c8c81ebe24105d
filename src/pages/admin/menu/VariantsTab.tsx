/*
 * Lists the menu's products with a search field, and opens the variants of the one that is tapped.
 * Only the id of the opened product is kept in state; the product itself is looked up in the
 * loaded list. The typed text narrows the rows through useSearch, and QueryView receives both the
 * query and the narrowed rows.
 */
import { useQuery } from '@tanstack/react-query';
import { ChevronRight } from 'lucide-react';
import { useCallback, useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { LongList } from '@/components/ui/LongList';
import { Panel } from '@/components/ui/Panel';
import { SearchField } from '@/components/ui/TextField';
import { useSearch } from '@/components/use-search';
import { matchesMenuSearch } from '@/lib/menu/item-search';
import { menuItemsQuery } from '@/services/menu/menu.queries';
import type { MenuItemRow } from '@/services/menu/menu.service';
import { rowHint } from '@/pages/admin/row-hint';
import { TabScreen, type TabHead } from '@/pages/admin/TabScreen';
import { MenuItemTitle } from './MenuItemTitle';
import { VariantsPanel } from './VariantsPanel';

/**
 * Handed to LongList as the height of each row; the row's button fills it with h-full, so the two
 * belong together.
 */
const ROW_HEIGHT = 72;

/** The sizes in which a product is sold, each at its own price. */
export function VariantsTab({ head }: { head: TabHead }) {
  const items = useQuery(menuItemsQuery);
  const [typed, setTyped] = useState('');
  const [openedId, setOpenedId] = useState<string | null>(null);
  // Looked up in the full list, not in the search result, so the panel stays open when a search
  // hides its row. If the product leaves the list, the panel closes by itself.
  const opened = items.data?.find(({ id }) => id === openedId);
  const shown = useSearch(items.data, typed, matchesMenuSearch);
  // The function keeps its identity until another row is opened, so typing in the search field
  // doesn't hand LongList a new one. Tapping the opened row again closes it.
  const row = useCallback(
    (item: MenuItemRow) => (
      <button
        type="button"
        aria-current={item.id === openedId || undefined}
        onClick={() => setOpenedId(item.id === openedId ? null : item.id)}
        className={`flex h-full items-center gap-3 px-4 text-left ${item.id === openedId ? 'bg-pilih-muda' : 'active:bg-baki'}`}
      >
        <MenuItemTitle item={item} />
        <ChevronRight className="size-5 shrink-0 text-tinta-2" aria-hidden />
      </button>
    ),
    [openedId],
  );
  return (
    <TabScreen
      head={head}
      beside={rowHint('Ketuk satu produk untuk mengatur variannya.', items.data, {
        isOpened: Boolean(opened),
      })}
    >
      {items.data?.length !== 0 && (
        <SearchField label="Cari produk" placeholder="Cari produk..." value={typed} onChange={setTyped} />
      )}
      <QueryView
        query={items}
        shown={shown}
        empty={items.data?.length ? 'Tidak ada produk ditemukan.' : 'Belum ada item menu.'}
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
      {opened && <VariantsPanel key={opened.id} item={opened} onClose={() => setOpenedId(null)} />}
    </TabScreen>
  );
}
