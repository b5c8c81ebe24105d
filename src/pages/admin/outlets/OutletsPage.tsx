/*
 * Keeps the chosen tab in state and mounts only that tab's screen, so the screen left behind loses
 * its component state. Each screen gets the same tab bar through head.
 */
import { useState } from 'react';
import { TabBar } from '@/components/ui/TabBar';
import { OutletsTab } from './OutletsTab';
import { StockTransferTab } from './StockTransferTab';
import { TransferHistoryTab } from './TransferHistoryTab';

const OUTLET_TABS = [
  { id: 'outlet', label: 'Kelola Outlet' },
  { id: 'transfer', label: 'Transfer Stok' },
  { id: 'riwayat', label: 'Riwayat' },
] as const;

/** The branches of the business, and the goods that go from one to another. */
export function OutletsPage() {
  // The ids are taken from OUTLET_TABS, so comparing with an id that isn't listed there fails type
  // checking.
  const [tab, setTab] = useState<(typeof OUTLET_TABS)[number]['id']>('outlet');
  const head = {
    tabs: <TabBar label="Bagian outlet" tabs={OUTLET_TABS} value={tab} onChange={setTab} />,
  };
  return (
    <>
      {tab === 'outlet' && <OutletsTab head={head} />}
      {tab === 'transfer' && <StockTransferTab head={head} onOutlets={() => setTab('outlet')} />}
      {tab === 'riwayat' && <TransferHistoryTab head={head} />}
    </>
  );
}
