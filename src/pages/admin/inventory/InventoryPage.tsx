import { TabBar } from '@/components/ui/TabBar';
import { useKeptState } from '@/components/use-kept-state';
import { MaterialsTab } from './MaterialsTab';
import { MutationsTab } from './MutationsTab';
import { PendingPostingsBanner } from './PendingPostingsBanner';
import { PurchasesTab } from './PurchasesTab';
import { StockTab } from './StockTab';
import { SuppliersTab } from './SuppliersTab';
import { UsageTab } from './UsageTab';

const INVENTORY_TABS = [
  { id: 'bahan', label: 'Bahan Baku' },
  { id: 'stok', label: 'Stok' },
  { id: 'mutasi', label: 'Mutasi' },
  { id: 'pembelian', label: 'Pembelian' },
  { id: 'supplier', label: 'Supplier' },
  { id: 'pemakaian', label: 'Pemakaian' },
] as const;

/** Raw materials: what there is of them, what comes and what goes. */
export function InventoryPage() {
  const [tab, setTab] = useKeptState<(typeof INVENTORY_TABS)[number]['id']>('bagian', () => 'bahan');
  const head = {
    tabs: (
      <>
        <TabBar label="Bagian inventori" tabs={INVENTORY_TABS} value={tab} onChange={setTab} />
        <PendingPostingsBanner />
      </>
    ),
  };
  return (
    <>
      {tab === 'bahan' && <MaterialsTab head={head} />}
      {tab === 'stok' && (
        <StockTab head={head} onPurchases={() => setTab('pembelian')} onMaterials={() => setTab('bahan')} />
      )}
      {tab === 'mutasi' && <MutationsTab head={head} />}
      {tab === 'pembelian' && <PurchasesTab head={head} />}
      {tab === 'supplier' && <SuppliersTab head={head} />}
      {tab === 'pemakaian' && <UsageTab head={head} />}
    </>
  );
}
