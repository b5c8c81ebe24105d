/*
 * Sets the chosen period beside the one before it: four figures with their growth, and a chart of
 * the two revenues. The report brings both sets of figures and the labels of both spans. One list
 * of keys drives the cards, and each key is read from the current and the previous set alike, so
 * the values compared in a card are of the same kind.
 */
import type { ReactNode } from 'react';
import { ChartPanel, lazyChart } from '@/components/charts/Chart';
import { Amount } from '@/components/ui/Amount';
import { formatRupiah } from '@/lib/money/money';
import { formatDay } from '@/lib/time';
import { useTabReport } from '@/pages/admin/reports/use-tab-report';
import { parsePeriodCompareReport } from '@/reports/central-answers';
import { localPeriodCompare, type PeriodCompare, type PeriodFigures } from '@/reports/period-compare';
import { Analysis, type AnalysisProps } from './Analysis';

const AmountChart = lazyChart(() => import('@/components/charts/AmountChart'));

/**
 * The order here is the order of the cards. "as const" keeps the keys literal, so they can index
 * the figures, while "satisfies" rejects a key that PeriodFigures lacks.
 */
const FIGURES = [
  ['revenue', 'Pendapatan'],
  ['transaction_count', 'Transaksi'],
  ['avg_order', 'Rata-rata Order'],
  ['total_discount', 'Total Diskon'],
] as const satisfies readonly (readonly [keyof PeriodFigures, string])[];

/** Whether business is better than in as many days before. */
export function PeriodikTab({ outletId, period }: AnalysisProps) {
  const report = useTabReport<PeriodCompare>(
    { outletId, period },
    {
      jalur: 'periodic',
      bentuk: 'PeriodikTab',
      lokal: () => localPeriodCompare({ outletId, ...period }),
      peta: parsePeriodCompareReport,
    },
  );
  // No test for emptiness is passed, so a period without sales is still compared with the one
  // before it.
  return (
    <Analysis
      report={report}
      outletId={outletId}
      figures={({ periodLabel, previousLabel }) => (
        <p className="text-label text-tinta-2">
          Sebelumnya {daysOf(previousLabel)}, periode ini {daysOf(periodLabel)}
        </p>
      )}
    >
      {({ current, previous }) => (
        <>
          <dl className="grid grid-cols-2 gap-3">
            {FIGURES.map(([key, label]) => {
              // The number of transactions is the one figure that is not money, so it is printed
              // as a plain number, without the size. The current value is shown large and the
              // previous one small.
              const show = (value: number, size: 'judul' | 'baris'): ReactNode =>
                key === 'transaction_count' ? (
                  value.toLocaleString('id-ID')
                ) : (
                  <Amount value={value} size={size} />
                );
              return (
                <div key={key} className="min-w-0 rounded-kartu bg-kertas p-4 max-tegak:p-3">
                  <dt className="text-label text-tinta-2">{label}</dt>
                  <dd className="text-judul font-tebal">{show(current[key], 'judul')}</dd>
                  <dd className="flex flex-wrap justify-between gap-x-2 text-label text-tinta-2">
                    <span>{show(previous[key], 'baris')}</span>
                    <GrowthBadge current={current[key]} previous={previous[key]} />
                  </dd>
                </div>
              );
            })}
          </dl>
          <ChartPanel
            title="Perbandingan Pendapatan"
            summary={[
              `Sebelumnya: ${formatRupiah(previous.revenue)}`,
              `Periode Ini: ${formatRupiah(current.revenue)}`,
            ]}
            tall={false}
          >
            <AmountChart
              points={[
                { label: 'Sebelumnya', value: previous.revenue },
                { label: 'Periode Ini', value: current.revenue },
              ]}
            />
          </ChartPanel>
        </>
      )}
    </Analysis>
  );
}

/**
 * Gives the change as a share of the previous value: 120 after 100 is "▲ 20.0%", and 75 after 100
 * is "▼ 25.0%". The arrow carries the sign, so the number itself is printed without one.
 */
function GrowthBadge({ current, previous }: { current: number; previous: number }) {
  // Dividing by zero has to be kept out of the formula below: 0 after 0 would give NaN. That case
  // shows a dash, and any other value after 0 counts as endless growth.
  if (previous === 0) return current === 0 ? '—' : <b className="text-baik">+∞%</b>;
  // No change at all counts as not falling, and shows as "▲ 0.0%".
  const change = ((current - previous) / previous) * 100;
  return (
    <b className={`whitespace-nowrap ${change >= 0 ? 'text-baik' : 'text-bahaya'}`}>
      {change >= 0 ? '▲' : '▼'} {Math.abs(change).toFixed(1)}%
    </b>
  );
}

function daysOf(label: string): string {
  // Only the days inside the label are rewritten; the words or signs between them stay. The "g"
  // flag is required, as replaceAll throws on a pattern without it.
  return label.replaceAll(/\d{4}-\d{2}-\d{2}/g, formatDay);
}
