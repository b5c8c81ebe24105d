/** Profit as a share of the cost, or of the selling price. */
export type ProfitBasis = 'markup' | 'margin';

export const MARGIN_MAX_PERCENT = 99.9;

/** The selling price that earns this profit, to the nearest 100 rupiah. */
export function priceFromHpp(hpp: number, percent: number, basis: ProfitBasis): number | null {
  if (!(hpp > 0) || !isPossible(percent, basis)) return null;
  const price = basis === 'markup' ? (hpp * (100 + percent)) / 100 : (hpp * 100) / (100 - percent);
  // A price exactly between two hundreds goes up, also when its fraction came out a trace too small.
  return Math.round(price / 100 + 1e-7) * 100;
}

/** The same profit told on the other basis. */
export function equivalentProfitPercent(percent: number, basis: ProfitBasis): number | null {
  if (!isPossible(percent, basis)) return null;
  return (percent / (basis === 'markup' ? 100 + percent : 100 - percent)) * 100;
}

function isPossible(percent: number, basis: ProfitBasis): boolean {
  return percent > 0 && (basis === 'markup' || percent <= MARGIN_MAX_PERCENT);
}
