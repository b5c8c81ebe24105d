/*
 * Switches between the four parts of the menu and lays the product editor over them. Which product
 * is open is read from the address, not from state: `produk` holds its id, or `baru` for a new
 * one. Opening therefore navigates, and closing steps back towards the plain path.
 */
import { useCallback, useState } from 'react';
import { useNavigate, useSearchParams } from 'react-router';
import { TabBar } from '@/components/ui/TabBar';
import { useStepBack } from '@/components/use-step-back';
import { pathOf } from '@/lib/shell/screens';
import { CategoryTab } from './CategoryTab';
import { ModifierGroupsTab } from './ModifierGroupsTab';
import { ProductEditor } from './ProductEditor';
import { ProductListTab } from './ProductListTab';
import { VariantsTab } from './VariantsTab';

const TABS = [
  { id: 'produk', label: 'Produk' },
  { id: 'kategori', label: 'Kategori' },
  { id: 'modifier', label: 'Modifier' },
  { id: 'varian', label: 'Varian' },
] as const;

const PATH = pathOf('products');

/** Everything that is sold, for all outlets. A product opens over its list, which waits as it was left. */
export function MenuManagementPage() {
  // Only the chosen tab is mounted, so changing tabs discards the local state of the one left
  // behind.
  const [tab, setTab] = useState<(typeof TABS)[number]['id']>('produk');
  /** Menus are typed in by category: the next product likely belongs to that of the last. */
  const [lastCategoryId, setLastCategoryId] = useState('');
  const [opened] = useSearchParams();
  const navigate = useNavigate();
  const stepBack = useStepBack();
  const close = () => stepBack(PATH);
  const openedId = opened.get('produk');
  // Turns the given fields into the query string: `{ produk: 'baru', kategori: 'k1' }` leads to
  // `?produk=baru&kategori=k1`. The callback stays the same between renders as long as `navigate`
  // does.
  const open = useCallback(
    (product: Record<string, string>) => void navigate(`${PATH}?${new URLSearchParams(product)}`),
    [navigate],
  );
  const head = {
    ownerDecides: true,
    tabs: <TabBar label="Bagian menu" tabs={TABS} value={tab} onChange={setTab} />,
  };
  // The tabs are hidden by a class instead of being unmounted, which is what keeps their state
  // under an open product. The editor is keyed by the id, so going from one product to another
  // starts it afresh. A `kategori` in the address wins over the last one used.
  return (
    <>
      <div className={openedId ? 'hidden' : 'h-full'}>
        {tab === 'produk' && <ProductListTab head={head} onOpen={open} />}
        {tab === 'kategori' && <CategoryTab head={head} />}
        {tab === 'modifier' && <ModifierGroupsTab head={head} />}
        {tab === 'varian' && <VariantsTab head={head} />}
      </div>
      {openedId && (
        <ProductEditor
          key={openedId}
          productId={openedId === 'baru' ? null : openedId}
          categoryId={opened.get('kategori') ?? lastCategoryId}
          onAdded={setLastCategoryId}
          onClose={close}
        />
      )}
    </>
  );
}
