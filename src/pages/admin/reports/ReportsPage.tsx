/*
 * Chooses which report is open and gives it the period, the outlet and the head to draw. The tabs
 * a user sees depend on permissions and on the history lock, and the wanted tab is checked against
 * that list before it is opened. The period's end passes through useDrawerOpenSince, so the
 * content may get an earlier end than the one chosen.
 */
import { useSearchParams } from 'react-router';
import { Notice } from '@/components/ui/Notice';
import { TabBar } from '@/components/ui/TabBar';
import { useDrawerOpenSince } from '@/components/use-blind-count';
import { useKeptState } from '@/components/use-kept-state';
import { useHistoryPerShiftLock } from '@/components/use-history-per-shift-lock';
import { formatDateTime } from '@/lib/time';
import { canOpenReportTab, pickAllowedTab, type ReportTab } from '@/reports/report-tabs';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { PeriodChoice, PeriodDays } from './PeriodChoice';
import { ReportScreen, type ReportHead } from './ReportScreen';
import { LOCKED_REPORT_TABS, REPORT_TABS } from './report-tabs';
import { useReportPeriod } from './use-report-period';

/** One period, and everything that the outlet's owner may want to know of it. */
export function ReportsPage() {
  const [search] = useSearchParams();
  const [wanted, setWanted] = useKeptState('tab', () => wantedTab(search.get('tab')));
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const user = useAuthStore((state) => state.currentUser);
  const permissions = useAuthStore((state) => state.permissions);
  const choice = useReportPeriod('7d');
  const { from } = choice.period;
  // Content gets this end, not the chosen one; the notice explains the difference when isCut is
  // set.
  const { to, isCut, since, isReady: isCutKnown } = useDrawerOpenSince(outletId, choice.period.to);
  const lock = useHistoryPerShiftLock(outletId);
  // While the lock holds, a tab needs both the permission and a place in LOCKED_REPORT_TABS.
  const visible = REPORT_TABS.filter(
    ({ id }) =>
      canOpenReportTab(id, user, permissions) && (!lock.lockedTo || LOCKED_REPORT_TABS.includes(id)),
  );
  const openId = pickAllowedTab(
    wanted,
    visible.map(({ id }) => id),
  );
  const open = visible.find(({ id }) => id === openId);
  const head: ReportHead = {
    tabs: open && <TabBar label="Laporan" tabs={visible} value={open.id} onChange={setWanted} />,
    period: !open?.ownDays && <PeriodChoice {...choice} />,
    about: !open?.ownDays && (
      <>
        <PeriodDays {...choice} />
        {isCut && since && (
          <Notice tone="awas">
            Penjualan sejak {formatDateTime(since)} belum tampil karena masih ada laci yang belum ditutup.
            Angkanya tampil sesudah laci itu ditutup. Bila itu laci lama yang tertinggal, minta owner atau
            manajer menutupnya. Owner dan manajer melihat semuanya.
          </Notice>
        )}
      </>
    ),
  };
  // Waits for the cut and the lock, so no report is asked for with a period or a tab that may
  // still change.
  if (!open || !isCutKnown || !lock.isReady) return <ReportScreen head={head}>Memuat...</ReportScreen>;
  const { id, Content } = open;
  // The key gives each tab a fresh component, so state from one report does not carry over to the
  // next.
  return <Content key={id} head={head} period={{ from, to }} outletId={outletId} />;
}

function wantedTab(text: string | null): ReportTab {
  // A missing or unknown name in the address opens sales; permission is checked later by
  // pickAllowedTab.
  return REPORT_TABS.find(({ id }) => id === text)?.id ?? 'sales';
}
