/*
 * Switches between three admin lists under one tab bar. The bar is built here and passed down in
 * head, so that the tab on screen can place it in its own layout.
 */
import { useState } from 'react';
import { TabBar } from '@/components/ui/TabBar';
import { DenominationsTab } from './DenominationsTab';
import { KitchenStationsTab } from './KitchenStationsTab';
import { PaymentMethodsTab } from './PaymentMethodsTab';

/**
 * The ids become a literal union through as const, and that union types the tab state below.
 */
const MASTER_DATA_TABS = [
  { id: 'metode', label: 'Metode Bayar' },
  { id: 'pecahan', label: 'Pecahan Uang' },
  { id: 'stasiun', label: 'Stasiun Dapur' },
] as const;

/** Short lists that the counter, the drawer count and the kitchen choose from. */
export function MasterDataPage() {
  const [tab, setTab] = useState<(typeof MASTER_DATA_TABS)[number]['id']>('metode');
  const head = {
    ownerDecides: true,
    tabs: <TabBar label="Daftar" tabs={MASTER_DATA_TABS} value={tab} onChange={setTab} />,
  };
  // Just the chosen tab is mounted; leaving one drops its local state.
  return (
    <>
      {tab === 'metode' && <PaymentMethodsTab head={head} />}
      {tab === 'pecahan' && <DenominationsTab head={head} />}
      {tab === 'stasiun' && <KitchenStationsTab head={head} />}
    </>
  );
}
