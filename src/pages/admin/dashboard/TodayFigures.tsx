import type { ReactNode } from 'react';
import { QueryView, type Reading } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { formatRupiah } from '@/lib/money/money';
import type { ReportAnswer } from '@/reports/report-source';
import type { OpenShift, TodayStats } from '@/reports/today';

export type TodaySales = Omit<TodayStats, 'activeShift'>;

/** Today's amount is the largest thing on the screen, and always at the same place. */
export function TodayFigures({
  sales,
  shift,
}: {
  sales: Reading<ReportAnswer<TodaySales> | undefined>;
  shift: Reading<OpenShift | null | undefined>;
}) {
  return (
    <QueryView query={[sales, shift]} loading={<FigureCard />}>
      {([{ data }, open]) => <FigureCard sales={data} shift={open} />}
    </QueryView>
  );
}

function FigureCard({ sales, shift }: { sales?: TodaySales; shift?: OpenShift | null }) {
  return (
    <dl
      aria-busy={!sales}
      className="grid grid-cols-2 gap-x-3 gap-y-2 rounded-kartu bg-kertas p-4 tegak:flex tegak:flex-wrap tegak:*:grow tegak:gap-5"
    >
      <div className="max-tegak:col-span-2">
        <dt className="text-label text-tinta-2">Penjualan Hari Ini</dt>
        <dd className="min-h-14 text-uang-besar font-tebal">
          {sales ? <Amount value={sales.todayRevenue} size="besar" /> : '—'}
        </dd>
      </div>
      <Figure label="Jumlah Transaksi">
        {sales ? sales.todayTransactionCount.toLocaleString('id-ID') : '—'}
      </Figure>
      <Figure label="Rata-rata Transaksi">
        {sales ? <Amount value={sales.avgOrderValue} size="judul" /> : '—'}
      </Figure>
      <Figure
        label="Shift Aktif"
        note={shift ? `Modal: ${formatRupiah(shift.openingCash)}` : 'Buka shift untuk mulai'}
      >
        {shift?.cashierName ?? 'Tidak ada'}
      </Figure>
    </dl>
  );
}

function Figure({ label, note, children }: { label: string; note?: string; children: ReactNode }) {
  return (
    <div className={note ? 'min-w-0 max-tegak:col-span-2' : ''}>
      <dt className="text-label text-tinta-2">{label}</dt>
      <dd className="flex flex-wrap items-baseline gap-x-3 text-judul font-tebal tegak:block">
        {children}
        {note && <span className="block text-kecil font-biasa text-tinta-2">{note}</span>}
      </dd>
    </div>
  );
}
