/*
 * Frames the analysis tabs: it works out which of them the user may open and hands the open one
 * the outlet and the period. The period is held here, above the tabs, so it stays the same when
 * another tab is opened.
 */
import { useState } from 'react';
import { Screen } from '@/components/ui/Screen';
import { TabBar } from '@/components/ui/TabBar';
import { useViewport } from '@/components/use-viewport';
import { holdsPermission } from '@/lib/people/hak-akses';
import { pathOf } from '@/lib/shell/screens';
import { PeriodChoice, PeriodDays } from '@/pages/admin/reports/PeriodChoice';
import { useReportPeriod } from '@/pages/admin/reports/use-report-period';
import { pickAllowedTab } from '@/reports/report-tabs';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { useMenuModel } from '@/stores/menu-model';
import { ADVANCED_REPORT_TABS, type AdvancedTab } from './advanced-tabs';

/** What the period's sales tell beyond their sum. */
export function AdvancedReportsPage() {
  // What the user asked for, not necessarily what is open: the open tab is worked out anew in each
  // render from this and the permissions.
  const [wanted, setWanted] = useState<AdvancedTab>('diskon');
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const user = useAuthStore((state) => state.currentUser);
  const permissions = useAuthStore((state) => state.permissions);
  const { menu } = useMenuModel();
  const { isLargeTablet } = useViewport();
  const choice = useReportPeriod('this_month');
  const visible = ADVANCED_REPORT_TABS.filter(({ permission }) =>
    holdsPermission(user, permissions, permission),
  );
  const openId = pickAllowedTab(
    wanted,
    visible.map(({ id }) => id),
  );
  // Undefined when no visible tab matches, and then neither the tab bar nor any content is drawn.
  const open = visible.find(({ id }) => id === openId);
  return (
    <Screen
      wide
      back={pathOf(menu?.laporan ? 'reports' : 'allMenus')}
      tools={isLargeTablet && <PeriodChoice {...choice} />}
    >
      {open && <TabBar label="Analisis" tabs={visible} value={open.id} onChange={setWanted} />}
      {!isLargeTablet && <PeriodChoice {...choice} />}
      <PeriodDays {...choice} />
      {open && <open.Content key={open.id} outletId={outletId} period={choice.period} />}
    </Screen>
  );
}
