import { groupBy } from '@/lib/group-by';
import { roundRupiah } from '@/lib/money/order-totals';
import type { AppliedDiscount } from '@/lib/order/cart-line';
import type { LineDiscounts, PromoLine } from './promo-lines';
import { automaticPromotions, type Promotion, type Voucher } from './promo-period';
import {
  freePercent,
  unitsBought,
  unitsDiscount,
  unitsGiven,
  wasRunningWith,
  type GivenByLine,
  type GivenUnits,
} from './units-given';

/** What a promotion gives away altogether, for which the bill keeps gift lines. */
export interface FreeItemTrigger {
  promotion_id: string;
  menu_item_id: string;
  total_free_units: number;
  promo_name: string;
  discount_pct: number;
  /** Free units that fall on lines which the guest ordered anyway. */
  dari_beli: number;
}

export interface PromoResult {
  lineDiscounts: LineDiscounts;
  triggeredBxgy: FreeItemTrigger[];
}

/**
 * Buying some units of one thing makes units of another cheaper, or free. What a saved bill has been given
 * stays as long as the dishes that earned it aren't called off: those that were paid apart still count.
 */
export function computeBuyXGetY(
  lines: readonly PromoLine[],
  promotions: readonly Promotion[],
  vouchers: readonly Voucher[],
  at: Date,
  /** The lines of the bill as it was saved. */
  before: readonly PromoLine[] = lines.filter((line) => line.ordered),
): PromoResult {
  const [counted, saved] = [lines.filter(isByPiece), before.filter(isByPiece)];
  const lineDiscounts = new Map<string, AppliedDiscount>();
  const triggeredBxgy: FreeItemTrigger[] = [];
  // Shared by all promotions, so that no unit is given away twice.
  const unitsLeft = new Map(counted.map((line) => [line.line_id, line.quantity]));
  const running = new Set(automaticPromotions(promotions, vouchers, at));
  const sorted = mostGenerousFirst(promotions);
  const givenBefore = unitsGiven(sorted, saved);
  for (const [index, promotion] of sorted.entries()) {
    const { id, name, get_item_id } = promotion;
    const others = sorted.slice(index + 1).map((other) => givenBefore.get(other)!);
    const isRunning = running.has(promotion);
    const givenUnits = givenBefore.get(promotion)!;
    const given = sumOf([...givenUnits.values()], ({ units }) => units);
    if (!get_item_id || (!isRunning && given === 0)) continue;
    const { free, added } = earnedUnits(promotion, { lines: counted, saved, given, isRunning });
    if (free === 0) continue;
    const percent = freePercent(promotion);
    let wanted = free;
    let dari_beli = 0;
    // What stands on the bill without the promotion gets cheaper only by what has come since.
    let late = added;
    let standing = added;
    for (const candidate of giftCandidates(promotion, counted, givenUnits, isRunning)) {
      const { line, most, kept } = candidate;
      const isLate = !kept && line.ordered && line.ordered.bill === undefined;
      // What others have given of the line is theirs to keep.
      const promised = kept ? 0 : sumOf(others, (given) => given.get(line.line_id)?.units ?? 0);
      const left = Math.max(0, (unitsLeft.get(line.line_id) ?? 0) - promised);
      const units = Math.min(wanted, most, left, isLate ? late : most);
      if (kept) standing += Math.min(most, line.quantity);
      else if (!line.added_by_promo) standing += units;
      if (units <= 0) continue;
      wanted -= units;
      if (isLate) late -= units;
      if (!line.added_by_promo) dari_beli += units;
      unitsLeft.set(line.line_id, (unitsLeft.get(line.line_id) ?? 0) - units);
      const earlier = lineDiscounts.get(line.line_id);
      const discount = discountOf(promotion, candidate, units);
      lineDiscounts.set(
        line.line_id,
        earlier ? { ...earlier, amount: earlier.amount + discount.amount } : discount,
      );
    }
    if (percent === 100 || saved.some((line) => line.added_by_promo === id)) {
      triggeredBxgy.push({
        promotion_id: id,
        menu_item_id: get_item_id,
        // What was refused, or has gone to another bill, doesn't come back with the next dish.
        total_free_units: Math.min(free, standing),
        promo_name: name,
        discount_pct: percent,
        dari_beli,
      });
    }
  }
  return { lineDiscounts, triggeredBxgy };
}

function mostGenerousFirst(promotions: readonly Promotion[]): Promotion[] {
  return promotions
    .filter(({ type }) => type === 'buy_x_get_y')
    .toSorted((a, b) => freePercent(b) - freePercent(a) || (a.id < b.id ? -1 : 1));
}

interface Earning {
  lines: readonly PromoLine[];
  saved: readonly PromoLine[];
  /** Units that the saved bill has been given. */
  given: number;
  isRunning: boolean;
}

/** How many units are free, and how many of them only by what has come to the saved bill. */
function earnedUnits(
  promotion: Promotion,
  { lines, saved, given, isRunning }: Earning,
): { free: number; added: number } {
  const buy = promotion.buy_qty;
  const get = promotion.get_qty;
  if (buy <= 0 || get <= 0 || !(promotion.item_id || promotion.category_id)) return { free: given, added: 0 };
  const bought = (among: readonly PromoLine[]) => unitsBought(promotion, among, isRunning);
  const earned = (units: number) => Math.floor(units / buy) * get;
  const paidApart = Math.max(0, Math.ceil(given / get) * buy - bought(saved));
  const free = earned(bought(lines) + paidApart);
  if (!isRunning) return { free: Math.min(free, given), added: 0 };
  const ordered = lines.filter((line) => line.ordered);
  const joined = groupBy(
    ordered.filter((line) => line.ordered?.bill !== undefined),
    (line) => line.ordered?.bill,
  );
  const before =
    joined.size > 0
      ? sumOf([...joined.values()], (bill) => earned(bought(bill)))
      : earned(bought(ordered) + paidApart);
  return { free, added: Math.max(0, free - before) };
}

interface Candidate {
  line: PromoLine;
  most: number;
  /** What the saved bill has been given of it. */
  kept?: GivenUnits;
}

/** What was given already, then what the guest ordered, then the new gifts. */
function giftCandidates(
  promotion: Promotion,
  lines: readonly PromoLine[],
  givenUnits: GivenByLine,
  isRunning: boolean,
): Candidate[] {
  const { id, get_item_id } = promotion;
  const given = lines.flatMap((line): Candidate[] => {
    const kept = givenUnits.get(line.line_id);
    return kept ? [{ line, most: kept.units, kept }] : [];
  });
  const rank = ({ line: { added_by_promo, diproses } }: Candidate) =>
    added_by_promo ? (diproses ? 0 : 2) : 1;
  const others = lines.filter((line) => line.menu_item_id === get_item_id);
  const all = (among: PromoLine[]) => among.map((line): Candidate => ({ line, most: line.quantity }));
  const ordered = others.filter(
    (line) => !line.added_by_promo && (!line.ordered || wasRunningWith(promotion, line.ordered)),
  );
  return [
    ...given.toSorted((a, b) => rank(a) - rank(b)),
    ...(isRunning ? all(ordered) : []),
    ...all(others.filter((line) => line.added_by_promo === id && !line.ordered)),
  ];
}

function discountOf(promotion: Promotion, { line, most, kept }: Candidate, units: number): AppliedDiscount {
  if (!kept?.discount) return unitsDiscount(promotion, line.unit_price, units);
  return { ...kept.discount, amount: roundRupiah((kept.discount.amount * units) / most) };
}

function isByPiece({ satuan, jual_pecahan }: PromoLine): boolean {
  return !satuan && !jual_pecahan;
}

function sumOf<One>(among: readonly One[], count: (one: One) => number): number {
  return among.reduce((sum, one) => sum + count(one), 0);
}
