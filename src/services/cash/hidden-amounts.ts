import type { ShiftSummary } from './shift-summary.service';

/**
 * The summary for whoever still counts the drawer: every figure that could tell what should be in it is not
 * a number. What isn't there can't show through, neither on the screen nor in what the browser holds.
 */
export function hideDrawerAmounts(summary: ShiftSummary): ShiftSummary {
  const hidden = Number.NaN;
  return {
    ...summary,
    sales_cash: hidden,
    sales_total: hidden,
    cash_in_total: hidden,
    cash_out_total: hidden,
    tips_cash: hidden,
    deposit_terpakai: hidden,
    deposit_terpakai_nontunai: hidden,
    expected_cash_hitung_ulang: hidden,
    expected_cash: hidden,
    rincian_metode: summary.rincian_metode.map((kind) =>
      kind.jenis === 'cash'
        ? { ...kind, total: hidden, rincian: kind.rincian.map((method) => ({ ...method, total: hidden })) }
        : kind,
    ),
    cash_mutations: summary.cash_mutations.map((movement) => ({ ...movement, amount: hidden })),
  };
}
