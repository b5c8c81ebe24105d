import type { AppliedDiscount } from '@/lib/order/cart-line';
import { roundRupiah } from '@/lib/money/order-totals';
import { isTargetOf, type LineDiscounts, type PromoLine } from './promo-lines';
import { automaticPromotions, wasRunningAt, type Promotion, type Voucher } from './promo-period';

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
  before: readonly PromoLine[] = [],
): PromoResult {
  const [counted, saved] = [lines.filter(isByPiece), before.filter(isByPiece)];
  const lineDiscounts = new Map<string, AppliedDiscount>();
  const triggeredBxgy: FreeItemTrigger[] = [];
  // Shared by all promotions, so that no unit is given away twice.
  const unitsLeft = new Map(counted.map((line) => [line.line_id, line.quantity]));
  const running = new Set(automaticPromotions(promotions, vouchers, at));
  for (const promotion of mostGenerousFirst(promotions)) {
    const { id, name, get_item_id } = promotion;
    const isRunning = running.has(promotion);
    const given = sumOf(saved, (line) => unitsGiven(promotion, line));
    if (!get_item_id || (!isRunning && given === 0)) continue;
    const free = freeUnits(promotion, { lines: counted, saved, given, isRunning });
    if (free === 0) continue;
    const percent = freePercent(promotion);
    let wanted = free;
    let dari_beli = 0;
    for (const [line, most, kept] of giftCandidates(promotion, counted, isRunning)) {
      const units = Math.min(wanted, most, unitsLeft.get(line.line_id) ?? 0);
      if (units <= 0) continue;
      wanted -= units;
      unitsLeft.set(line.line_id, (unitsLeft.get(line.line_id) ?? 0) - units);
      if (!line.added_by_promo) dari_beli += units;
      const amount = kept
        ? roundRupiah((kept.amount * units) / unitsGiven(promotion, line))
        : roundRupiah(((line.unit_price * percent) / 100) * units);
      const earlier = lineDiscounts.get(line.line_id);
      lineDiscounts.set(
        line.line_id,
        earlier
          ? { ...earlier, amount: earlier.amount + amount }
          : {
              ...(kept ?? {
                source: 'promo',
                value_type: 'percent',
                value: percent,
                label: `${name} (${percent === 100 ? 'GRATIS' : `-${percent}%`})`,
                promotion_id: id,
                voucher_id: null,
                approved_by: null,
              }),
              amount,
            },
      );
    }
    if (percent === 100 || saved.some((line) => line.added_by_promo === id)) {
      triggeredBxgy.push({
        promotion_id: id,
        menu_item_id: get_item_id,
        total_free_units: free,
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

/** How much of the gift is given away. */
export function freePercent({ get_discount_pct }: Promotion): number {
  return Math.min(100, Math.max(0, get_discount_pct ?? 100));
}

interface Earning {
  lines: readonly PromoLine[];
  saved: readonly PromoLine[];
  /** Units that the saved bill has been given. */
  given: number;
  isRunning: boolean;
}

function freeUnits(promotion: Promotion, { lines, saved, given, isRunning }: Earning): number {
  const buy = promotion.buy_qty ?? 0;
  const get = promotion.get_qty ?? 0;
  if (buy <= 0 || get <= 0 || !(promotion.item_id || promotion.category_id)) return given;
  const bought = (among: readonly PromoLine[]) =>
    sumOf(among, (line) =>
      !line.added_by_promo && isTargetOf(promotion, line) && earns(line) ? line.quantity : 0,
    );
  const earns = (line: PromoLine) => (line.ordered ? wasRunningAt(promotion, line.ordered.at) : isRunning);
  const paidApart = Math.max(0, Math.ceil(given / get) * buy - bought(saved));
  const earned = Math.floor((bought(lines) + paidApart) / buy) * get;
  return isRunning ? earned : Math.min(earned, given);
}

/** Whether other dishes still earn what the promotion has given for this one. Its owner may have changed it since. */
export function isEarnedFor(
  { type, get_item_id }: Promotion,
  { menu_item_id }: Pick<PromoLine, 'menu_item_id'>,
): boolean {
  return type === 'buy_x_get_y' && get_item_id === menu_item_id;
}

/** How many units of a saved line the promotion gave away, or made cheaper. */
function unitsGiven(by: Promotion, line: PromoLine): number {
  const { ordered, added_by_promo, unit_price } = line;
  const { id } = by;
  if (!ordered || !isEarnedFor(by, line)) return 0;
  if (added_by_promo) return added_by_promo === id ? ordered.quantity : 0;
  const { promotion, quantity } = ordered;
  if (promotion?.promotion_id !== id) return 0;
  const each = (unit_price * promotion.value) / 100;
  const units =
    promotion.value_type === 'percent' && each > 0 ? Math.round(promotion.amount / each) : quantity;
  return Math.min(quantity, Math.max(1, units));
}

type Candidate = [line: PromoLine, most: number, kept: AppliedDiscount | null];

/** What was given already, then what the guest ordered, then the new gifts. */
function giftCandidates(promotion: Promotion, lines: readonly PromoLine[], isRunning: boolean): Candidate[] {
  const { id, get_item_id } = promotion;
  const given = lines.flatMap((line): Candidate[] => {
    const units = unitsGiven(promotion, line);
    return units > 0 ? [[line, units, line.ordered?.promotion ?? null]] : [];
  });
  const rank = ([{ added_by_promo, diproses }]: Candidate) => (added_by_promo ? (diproses ? 0 : 2) : 1);
  const others = lines.filter((line) => line.menu_item_id === get_item_id);
  const all = (among: PromoLine[]) => among.map((line): Candidate => [line, line.quantity, null]);
  const ordered = others.filter(
    (line) => !line.added_by_promo && (!line.ordered || wasRunningAt(promotion, line.ordered.at)),
  );
  return [
    ...given.toSorted((a, b) => rank(a) - rank(b)),
    ...(isRunning ? all(ordered) : []),
    ...all(others.filter((line) => line.added_by_promo === id && !line.ordered)),
  ];
}

function isByPiece({ satuan, jual_pecahan }: PromoLine): boolean {
  return !satuan && !jual_pecahan;
}

function sumOf(lines: readonly PromoLine[], count: (line: PromoLine) => number): number {
  return lines.reduce((sum, line) => sum + count(line), 0);
}
