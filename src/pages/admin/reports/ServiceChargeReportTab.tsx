/*
 * Shows the service charge of an outlet for a period: the total, the rate and the amounts per day.
 * One query object serves both the local calculation and the export, so they cover the same range.
 * The wrapped answer goes to the banner and the export button, and its inner data to the figures
 * and the day table.
 */
import { QueryView } from '@/components/QueryView';
import { ReportSourceBanner } from '@/components/ReportSourceBanner';
import { formatPercent } from '@/lib/money/percent';
import { parseServiceChargeReport } from '@/reports/central-answers';
import { localServiceChargeReport, type ServiceChargeReport } from '@/reports/taxes';
import { DayAmounts } from './DayAmounts';
import { ReportExportButton } from './ReportExportButton';
import { ReportFigures } from './ReportFigures';
import { ReportScreen, type ReportTabProps } from './ReportScreen';
import { useTabReport } from './use-tab-report';

export function ServiceChargeReportTab({ head, period, outletId }: ReportTabProps) {
  const query = { outletId, ...period };
  // The rate is shown as a percentage only when mixed_rates is false. With several rates in the
  // period, one number would be wrong for some days, so the word 'Beragam' stands there instead.
  const report = useTabReport<ServiceChargeReport>(
    { period, outletId },
    {
      jalur: 'service',
      bentuk: 'ServiceTab',
      lokal: () => localServiceChargeReport(query),
      peta: parseServiceChargeReport,
    },
  );
  return (
    <ReportScreen
      head={head}
      action={<ReportExportButton kind="service" answer={report.data} query={query} />}
    >
      <QueryView query={report}>
        {({ data }) => (
          <>
            <ReportFigures
              main={{ label: 'Total Service Charge', value: data.total_amount }}
              others={[{ label: 'Rate', value: data.mixed_rates ? 'Beragam' : formatPercent(data.sc_rate) }]}
            />
            <ReportSourceBanner hasil={report.data} outletId={outletId} />
            <DayAmounts title="Service Charge per Hari" column="Service Charge" days={data.daily_sc} />
          </>
        )}
      </QueryView>
    </ReportScreen>
  );
}
