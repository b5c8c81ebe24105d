import { Fragment, type ReactNode } from 'react';
import { formatRupiah } from '@/lib/money/money';
import { PAYMENT_KIND_ORDER, paymentMethodLabel, type PaymentKind } from '@/lib/money/payment-methods';
import { shiftCashLines } from '@/services/cash/shift-recap';
import type { ShiftSummary } from '@/services/cash/shift-summary.service';
import { partColour } from './charts/part-colour';
import { MaskedAmount } from './MaskedAmount';
import { Panel } from './ui/Panel';

/** What a shift has sold, by the ways in which it was paid. */
export function SalesFigures({
  title,
  totalLabel,
  summary,
  children,
}: {
  title: string;
  totalLabel: string;
  summary: ShiftSummary;
  children?: ReactNode;
}) {
  const deposit = summary.deposit_terpakai_nontunai;
  const rows = PAYMENT_KIND_ORDER.filter((kind) => kind !== 'saldo' || summary.sales_saldo > 0);
  // While the cash is hidden, so is its share.
  const parts = rows.filter((kind) => summary.sales_total > 0 && summary[`sales_${kind}`] > 0);
  const colourOf = (kind: PaymentKind) => {
    const at = parts.indexOf(kind);
    return at < 0 ? undefined : partColour(at);
  };
  return (
    <Panel title={title}>
      {parts.length > 0 && (
        <div aria-hidden className="mb-3 flex h-4 gap-0.5 overflow-hidden rounded-tanda">
          {parts.map((kind) => (
            <i key={kind} style={{ flexGrow: summary[`sales_${kind}`], background: colourOf(kind) }} />
          ))}
        </div>
      )}
      <dl className="flex flex-col gap-2">
        {rows.map((kind) => (
          <Fragment key={kind}>
            <FigureRow
              label={kind === 'edc' ? 'EDC' : paymentMethodLabel(kind)}
              value={summary[`sales_${kind}`]}
              colour={colourOf(kind)}
            />
            <MethodBreakdownList breakdown={summary.rincian_metode} kind={kind} />
          </Fragment>
        ))}
        <FigureRow label={totalLabel} value={summary.sales_total} sum />
        {children}
      </dl>
      {deposit > 0 && (
        <p className="mt-3 text-label text-tinta-2">
          Termasuk DP {formatRupiah(deposit)} pada nota nontunai. DP itu diterima lebih dulu, jadi uang yang
          masuk lewat QRIS, EDC dan transfer lebih kecil sebesar itu.
        </p>
      )}
    </Panel>
  );
}

/** What came into the drawer and left it, and what should be in it now. */
export function CashFigures({
  title,
  summary,
  expectedLabel,
  showEmpty,
  children,
}: {
  title: string;
  summary: ShiftSummary;
  expectedLabel: string;
  /** Where a line that is missing would tell that it is nothing. */
  showEmpty: boolean;
  children?: ReactNode;
}) {
  const lines = shiftCashLines(summary).filter(({ opsional, nilai }) =>
    opsional ? (Number.isNaN(nilai) ? showEmpty : nilai !== 0) : true,
  );
  return (
    <Panel title={title}>
      <dl className="flex flex-col gap-2">
        {lines.map(({ label, tanda, nilai }) => (
          <FigureRow key={label} label={tanda ? `${tanda} ${label}` : label} value={nilai} />
        ))}
        <FigureRow label={expectedLabel} value={summary.expected_cash} sum />
        {children}
      </dl>
    </Panel>
  );
}

export function FigureRow({
  label,
  value,
  sum,
  colour,
}: {
  label: string;
  value: number;
  sum?: boolean;
  /** Of its part in the bar above. */
  colour?: string;
}) {
  return (
    <div className={`flex justify-between gap-4 ${sum ? 'border-t border-garis-kuat pt-2 font-tebal' : ''}`}>
      <dt className={sum ? '' : 'text-tinta-2'}>
        {colour && (
          <i aria-hidden className="mr-2 inline-block size-3 rounded-bulat" style={{ background: colour }} />
        )}
        {label}
      </dt>
      <dd>
        <MaskedAmount value={value} />
      </dd>
    </div>
  );
}

/** The named providers and accounts of one way to pay. */
export function MethodBreakdownList({
  breakdown,
  kind,
}: {
  breakdown: ShiftSummary['rincian_metode'];
  kind: PaymentKind;
}) {
  const methods = breakdown.find(({ jenis }) => jenis === kind)?.rincian ?? [];
  return methods.map(({ nama, total }) => (
    <div key={nama} className="-mt-1 flex justify-between gap-4 pl-4 text-label text-tinta-2">
      <dt className="min-w-0 wrap-anywhere">{nama}</dt>
      <dd>
        <MaskedAmount value={total} />
      </dd>
    </div>
  ));
}
