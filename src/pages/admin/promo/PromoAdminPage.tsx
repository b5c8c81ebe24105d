/*
 * Switches between the three promotion tabs and mounts only the chosen one, so what a tab keeps in
 * component state is gone after a switch. The tab bar is built here and passed down in `head`,
 * which leaves its placing to each tab.
 */
import { useState } from 'react';
import { TabBar } from '@/components/ui/TabBar';
import { PromoListTab } from './PromoListTab';
import { PromoUsageReportTab } from './PromoUsageReportTab';
import { VoucherListTab } from './VoucherListTab';

const TABS = [
  { id: 'promo', label: 'Promo' },
  { id: 'voucher', label: 'Voucher' },
  { id: 'laporan', label: 'Laporan' },
] as const;

/** Promotions, the codes that guests bring, and what both gave away. */
export function PromoAdminPage() {
  const [tab, setTab] = useState<(typeof TABS)[number]['id']>('promo');
  const head = {
    ownerDecides: true,
    tabs: <TabBar label="Bagian promo" tabs={TABS} value={tab} onChange={setTab} />,
  };
  return (
    <>
      {tab === 'promo' && <PromoListTab head={head} />}
      {tab === 'voucher' && <VoucherListTab head={head} />}
      {tab === 'laporan' && <PromoUsageReportTab head={head} />}
    </>
  );
}
