import { useQuery } from '@tanstack/react-query';
import { ChevronRight } from 'lucide-react';
import { useState } from 'react';
import { LoadingRows } from '@/components/ui/LoadingShape';
import { LongList } from '@/components/ui/LongList';
import { Panel } from '@/components/ui/Panel';
import { EmptyState } from '@/components/ui/StateMessage';
import { SearchField } from '@/components/ui/TextField';
import { useSearch } from '@/components/use-search';
import { matchesMenuSearch } from '@/lib/menu/item-search';
import { menuItemsQuery } from '@/services/menu/menu.queries';
import { TabScreen, type TabHead } from '@/pages/admin/TabScreen';
import { MenuItemTitle } from './MenuItemTitle';
import { VariantsPanel } from './VariantsPanel';

const ROW_HEIGHT = 72;

/** The sizes in which a product is sold, each at its own price. */
export function VariantsTab({ head }: { head: TabHead }) {
  const { data: items } = useQuery(menuItemsQuery);
  const [typed, setTyped] = useState('');
  const [openedId, setOpenedId] = useState<string | null>(null);
  const opened = items?.find(({ id }) => id === openedId);
  const shown = useSearch(items, typed, matchesMenuSearch);
  return (
    <TabScreen
      head={head}
      beside={
        !opened && items?.length ? <EmptyState message="Ketuk satu produk untuk mengatur variannya." /> : null
      }
    >
      {items?.length !== 0 && (
        <SearchField label="Cari produk" placeholder="Cari produk..." value={typed} onChange={setTyped} />
      )}
      {!shown && <LoadingRows />}
      {shown?.length === 0 && (
        <EmptyState message={items?.length === 0 ? 'Belum ada item menu.' : 'Tidak ada produk ditemukan.'} />
      )}
      {shown && shown.length > 0 && (
        <Panel flush>
          <LongList
            label="Produk"
            rows={shown}
            rowKey={(item) => item.id}
            rowHeight={ROW_HEIGHT}
            row={(item) => (
              <button
                type="button"
                aria-current={item.id === openedId || undefined}
                onClick={() => setOpenedId(item.id === openedId ? null : item.id)}
                className={`flex h-full items-center gap-3 px-4 text-left ${item.id === openedId ? 'bg-pilih-muda' : 'active:bg-baki'}`}
              >
                <MenuItemTitle item={item} />
                <ChevronRight className="size-5 shrink-0 text-tinta-2" aria-hidden />
              </button>
            )}
          />
        </Panel>
      )}
      {opened && <VariantsPanel key={opened.id} item={opened} onClose={() => setOpenedId(null)} />}
    </TabScreen>
  );
}
