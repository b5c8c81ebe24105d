import { useQuery } from '@tanstack/react-query';
import { ReportSourceBanner } from '@/components/ReportSourceBanner';
import { SyncButton } from '@/components/SyncButton';
import { Screen } from '@/components/ui/Screen';
import { useBusinessDate } from '@/components/use-business-date';
import { useReport } from '@/components/use-report';
import { useViewport } from '@/components/use-viewport';
import { reportDateRange, wibDayPeriod } from '@/lib/report-period';
import { pathOf } from '@/lib/shell/screens';
import { formatDay } from '@/lib/time';
import { parseSalesReport, parseTopItemsReport, type TopItem } from '@/reports/central-answers';
import { loadTopItems, loadWeeklyRevenue } from '@/reports/dashboard';
import { loadOpenShift, loadTodayStats } from '@/reports/today';
import { useAppStore } from '@/stores/app.store';
import { BestSellers } from './BestSellers';
import { DashboardAlerts } from './DashboardAlerts';
import { RecentOrders } from './RecentOrders';
import { TodayFigures, type TodaySales } from './TodayFigures';
import { WeekChart, type DayRevenue } from './WeekChart';

/** What other devices sell reaches this screen only when it asks. */
const refetchInterval = 120_000;

/** How today is going, at one glance; below it what the owner should look after. */
export function DashboardPage() {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const outlet = useAppStore((state) => state.outlet?.name) ?? '—';
  const { isPhone } = useViewport();
  const today = useBusinessDate();
  const day = wibDayPeriod(today);
  const week = reportDateRange('7d');
  const shift = useQuery({
    queryKey: ['shift-aktif-dashboard', outletId],
    queryFn: () => loadOpenShift(outletId),
    enabled: outletId !== '',
  });
  const sales = useReport<TodaySales>({
    jalur: 'sales-detail',
    bentuk: 'DashboardHariIni',
    outletId,
    dari: day.from,
    sampai: day.to,
    refetchInterval,
    lokal: () => loadTodayStats(outletId, today),
    peta: (data) => {
      const { total_revenue, total_transactions, avg_order_value } = parseSalesReport(data);
      return {
        todayRevenue: total_revenue,
        todayTransactionCount: total_transactions,
        avgOrderValue: avg_order_value,
      };
    },
  });
  const days = useReport<DayRevenue[]>({
    jalur: 'sales-detail',
    bentuk: 'DashboardMingguan',
    outletId,
    dari: week.from,
    sampai: week.to,
    refetchInterval,
    lokal: () => loadWeeklyRevenue(outletId),
    peta: (data) => parseSalesReport(data).daily_sales,
  });
  const items = useReport<TopItem[]>({
    jalur: 'top-items',
    bentuk: 'DashboardTerlaris',
    outletId,
    dari: day.from,
    sampai: day.to,
    saringan: { limit: '5' },
    refetchInterval,
    lokal: () => loadTopItems(outletId, today),
    peta: parseTopItemsReport,
  });
  return (
    <Screen
      wide
      back={pathOf('home')}
      subtitle={`${outlet} · ${formatDay(today)}`}
      aside={<SyncButton withTime compact={isPhone} onlyLinked />}
    >
      {/* On a phone the two columns are one, in which what needs care comes before the charts. */}
      <div className="flex flex-col gap-3 lebar:grid lebar:grid-cols-[minmax(0,1fr)_480px] lebar:items-start lebar:gap-4">
        <div className="contents lebar:flex lebar:min-w-0 lebar:flex-col lebar:gap-3">
          <TodayFigures sales={sales} shift={shift} />
          <ReportSourceBanner hasil={sales.data} outletId={outletId} />
          <div className="order-2">
            <WeekChart days={days} today={today} />
          </div>
          <div className="order-3">
            <BestSellers items={items} />
          </div>
        </div>
        <div className="contents lebar:flex lebar:min-w-0 lebar:flex-col lebar:gap-3">
          <div className="order-1 empty:hidden">
            <DashboardAlerts outletId={outletId} />
          </div>
          <div className="order-4">
            <RecentOrders outletId={outletId} today={today} />
          </div>
        </div>
      </div>
    </Screen>
  );
}
