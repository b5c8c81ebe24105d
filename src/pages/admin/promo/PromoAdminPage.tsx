import { useState } from 'react';
import { AllMenusButton } from '@/components/AllMenusButton';
import { Screen } from '@/components/ui/Screen';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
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
  return (
    <Screen title="Admin Promo & Voucher" aside={<AllMenusButton />}>
      <SegmentedChoice label="Admin Promo & Voucher" options={TABS} value={tab} onChange={setTab} />
      {tab === 'promo' && <PromoListTab />}
      {tab === 'voucher' && <VoucherListTab />}
      {tab === 'laporan' && <PromoUsageReportTab />}
    </Screen>
  );
}
