/*
 * Shows the tax of an outlet for a period: the total, its type and rate, the returned tax and the
 * amounts per day. The same query goes to the local calculation, the export and the returned-tax
 * block, so they speak of one range. The wrapped answer goes to those blocks and the banner, while
 * the figures and the day table read its inner data.
 */
import { QueryView } from '@/components/QueryView';
import { ReportSourceBanner } from '@/components/ReportSourceBanner';
import { formatPercent } from '@/lib/money/percent';
import { parseTaxReport } from '@/reports/central-answers';
import { localTaxReport, type TaxReport } from '@/reports/taxes';
import { DayAmounts } from './DayAmounts';
import { ReportExportButton } from './ReportExportButton';
import { ReportFigures } from './ReportFigures';
import { ReportScreen, type ReportTabProps } from './ReportScreen';
import { ReturnedTax } from './ReturnedTax';
import { useTabReport } from './use-tab-report';

/**
 * Looked up only when the rates aren't mixed. The keys are lower case and must match tax_type
 * exactly; a type without an entry is shown as plain 'Pajak'.
 */
const TYPES: Readonly<Record<string, string>> = { pb1: 'PB1', ppn: 'PPN' };

export function TaxReportTab({ head, period, outletId }: ReportTabProps) {
  const query = { outletId, ...period };
  // With mixed rates both type and rate read 'Beragam', whatever tax_type and tax_rate hold. The
  // day table expects its value under amount, so each day is copied with tax_amount put there as
  // well; without that step the table would find no value to show.
  const report = useTabReport<TaxReport>(
    { period, outletId },
    {
      jalur: 'tax-detail',
      bentuk: 'TaxTab',
      lokal: () => localTaxReport(query),
      peta: parseTaxReport,
    },
  );
  return (
    <ReportScreen head={head} action={<ReportExportButton kind="pajak" answer={report.data} query={query} />}>
      <QueryView query={report}>
        {({ data }) => (
          <>
            <ReportFigures
              main={{ label: 'Total Pajak', value: data.total_tax }}
              others={[
                { label: 'Tipe', value: data.mixed_rates ? 'Beragam' : (TYPES[data.tax_type] ?? 'Pajak') },
                { label: 'Rate', value: data.mixed_rates ? 'Beragam' : formatPercent(data.tax_rate) },
              ]}
            />
            <ReturnedTax answer={report.data} query={query} />
            <ReportSourceBanner hasil={report.data} outletId={outletId} />
            <DayAmounts
              title="Pajak per Hari"
              column="Pajak"
              days={data.daily_tax.map((day) => ({ ...day, amount: day.tax_amount }))}
            />
          </>
        )}
      </QueryView>
    </ReportScreen>
  );
}
