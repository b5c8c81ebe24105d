/*
 * Draws the way from money received to net profit as a list of amounts with bars on one common
 * scale. stepsOf builds the ordered steps, and for each of them leftAfter recomputes what remains
 * up to that point, which places the bar. The printed amounts come straight from the report,
 * whereas the bars of remaining money come from that running subtraction, so the order of the
 * steps matters.
 */
import type { ReactNode } from 'react';
import { Amount } from '@/components/ui/Amount';
import { Panel } from '@/components/ui/Panel';
import type { ProfitLossReport } from '@/reports/profit-loss';

interface Step {
  label: string;
  amount: number;
  /** Goes off; the others are what is left by then. */
  isOff?: boolean;
  /**
   * Marks the closing line, which is printed larger and coloured by whether it is a loss.
   */
  isResult?: boolean;
  note?: ReactNode;
}

/** Each line lies where it belongs in the money received: green remains, sand goes off. */
export function ProfitSteps({ report, taxNote }: { report: ProfitLossReport; taxNote: ReactNode }) {
  // The full width of the bars. The floor of 1 keeps the percentages below from dividing by zero
  // when nothing was received.
  const whole = Math.max(report.net_revenue, 1);
  const steps = stepsOf(report, taxNote);
  return (
    <Panel title="Laba Bersih (P&L)">
      <dl className="flex flex-col gap-3">
        {steps.map(({ label, amount, isOff, isResult, note }, index) => {
          // Includes the current step, so for a deduction this is what remains after it.
          const left = leftAfter(steps.slice(0, index + 1));
          // A deduction starts where the remaining money ends. With 100 received and 40 going off,
          // 60 is left, so the bar starts at 60 and runs 40 to the right edge. If more goes off
          // than is left, the start is held at 0.
          const start = isOff ? Math.max(0, left) : 0;
          // Held between nothing and the room to the right of the start: a negative remainder
          // draws no bar, and a deduction larger than the whole stops at the edge.
          const length = Math.max(0, Math.min(isOff ? amount : left, whole - start));
          const tone = isResult && amount < 0 ? 'text-bahaya' : isResult ? 'text-baik' : '';
          return (
            <div
              key={label}
              className={`grid grid-cols-[minmax(0,1fr)_auto] items-baseline gap-x-4 ${isOff ? 'text-label text-tinta-2' : 'font-tebal'}`}
            >
              <dt>{label}</dt>
              <dd className={tone}>
                <Amount value={isOff ? -amount : amount} size={isResult ? 'judul' : 'baris'} />
              </dd>
              <dd aria-hidden className="col-span-full mt-1 h-2 overflow-hidden rounded-tanda bg-baki">
                <div
                  className={`h-full ${isOff ? 'bg-golongan-2' : 'bg-baik'}`}
                  style={{ marginLeft: `${(start / whole) * 100}%`, width: `${(length / whole) * 100}%` }}
                />
              </dd>
              {note && <dd className="col-span-full">{note}</dd>}
            </div>
          );
        })}
      </dl>
    </Panel>
  );
}

/** What of the money received is still there. */
function leftAfter([received, ...steps]: readonly Step[]): number {
  // Starts from the first step and subtracts the ones marked isOff; subtotals are passed over, or
  // they would be counted twice. The list must not be empty, which the caller's slice from 0 to
  // index + 1 guarantees.
  return steps.reduce((left, { amount, isOff }) => (isOff ? left - amount : left), received!.amount);
}

/**
 * The first step must be the money received, since leftAfter takes its amount as the starting
 * point. Each deduction has to stand before the subtotal that already contains it. The refund line
 * is left out when it is zero, and the HPP label changes when returned goods have altered the
 * cost.
 */
function stepsOf(report: ProfitLossReport, taxNote: ReactNode): Step[] {
  return [
    { label: 'Uang Diterima Kasir (Net Revenue)', amount: report.net_revenue },
    { label: 'Pajak PPN (disetor ke negara)', amount: report.tax, isOff: true, note: taxNote },
    { label: 'Ongkos Kirim (diteruskan ke kurir)', amount: report.delivery_fee, isOff: true },
    ...(report.refund_revenue === 0
      ? []
      : [
          {
            label: 'Retur Penjualan (tanpa pajak dan ongkir)',
            amount: report.refund_revenue,
            isOff: true,
          },
        ]),
    { label: 'Pendapatan Usaha', amount: report.business_revenue },
    {
      label:
        report.refund_hpp === 0 ? 'HPP (modal produk terjual)' : 'HPP (sesudah HPP barang retur kembali)',
      amount: report.hpp,
      isOff: true,
    },
    { label: 'Laba Kotor Operasional', amount: report.net_profit },
    { label: 'Biaya Operasional (sewa, gaji, listrik…)', amount: report.operating_expense, isOff: true },
    { label: 'Laba Bersih Sesungguhnya', amount: report.net_profit_after_expense, isResult: true },
  ];
}
