import { useState } from 'react';
import { useNavigate } from 'react-router';
import { TabBar } from '@/components/ui/TabBar';
import { MaterialsTab } from './MaterialsTab';
import { StockTab } from './StockTab';

const INVENTORY_TABS = [
  { id: 'bahan', label: 'Bahan Baku' },
  { id: 'stok', label: 'Stok' },
] as const;

/** Raw materials: what there is of them, what comes and what goes. */
export function InventoryPage() {
  const [tab, setTab] = useState<(typeof INVENTORY_TABS)[number]['id']>('bahan');
  const navigate = useNavigate();
  const tabs = (
    <TabBar label="Bagian inventori" look="isi" tabs={INVENTORY_TABS} value={tab} onChange={setTab} />
  );
  return (
    <>
      {tab === 'bahan' && <MaterialsTab tabs={tabs} />}
      {tab === 'stok' && (
        <StockTab tabs={tabs} onPurchases={() => void navigate('/admin/inventory/purchase/new')} />
      )}
    </>
  );
}
