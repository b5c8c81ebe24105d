import { useState } from 'react';
import { TabBar } from '@/components/ui/TabBar';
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
  const [tab, setTab] = useState<(typeof INVENTORY_TABS)[number]['id']>('bahan');
  const tabs = (
    <>
      <TabBar label="Bagian inventori" look="isi" tabs={INVENTORY_TABS} value={tab} onChange={setTab} />
      <PendingPostingsBanner />
    </>
  );
  return (
    <>
      {tab === 'bahan' && <MaterialsTab tabs={tabs} />}
      {tab === 'stok' && <StockTab tabs={tabs} onPurchases={() => setTab('pembelian')} />}
      {tab === 'mutasi' && <MutationsTab tabs={tabs} />}
      {tab === 'pembelian' && <PurchasesTab tabs={tabs} />}
      {tab === 'supplier' && <SuppliersTab tabs={tabs} />}
      {tab === 'pemakaian' && <UsageTab tabs={tabs} />}
    </>
  );
}
