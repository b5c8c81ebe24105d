import type { AppliedDiscount } from '@/lib/order/cart-line';
import { roundRupiah } from '@/lib/money/order-totals';
import { isTargetOf, type LineDiscounts, type PromoLine } from './promo-lines';
import { automaticPromotions, type Promotion, type Voucher } from './promo-period';

/** What a promotion gives away altogether, for which the cart keeps gift lines. */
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

/** Buying some units of one thing makes units of another cheaper, or free. */
export function computeBuyXGetY(
  lines: readonly PromoLine[],
  promotions: readonly Promotion[],
  vouchers: readonly Voucher[],
  at: Date,
): PromoResult {
  const counted = lines.filter((line) => !line.satuan && !line.jual_pecahan);
  const lineDiscounts = new Map<string, AppliedDiscount>();
  const triggeredBxgy: FreeItemTrigger[] = [];
  // Shared by all promotions, so that no unit is given away twice.
  const unitsLeft = new Map(counted.map((line) => [line.line_id, line.quantity]));
  for (const promotion of mostGenerousFirst(automaticPromotions(promotions, vouchers, at))) {
    const { id, name, get_item_id } = promotion;
    const free = freeUnits(promotion, counted);
    if (!get_item_id || free === 0) continue;
    const percent = freePercent(promotion);
    let wanted = free;
    let dari_beli = 0;
    for (const line of giftCandidates(promotion, counted)) {
      const units = Math.min(wanted, unitsLeft.get(line.line_id) ?? 0);
      if (units <= 0) continue;
      wanted -= units;
      unitsLeft.set(line.line_id, (unitsLeft.get(line.line_id) ?? 0) - units);
      if (!line.added_by_promo) dari_beli += units;
      const amount = roundRupiah(((line.unit_price * percent) / 100) * units);
      const earlier = lineDiscounts.get(line.line_id);
      lineDiscounts.set(
        line.line_id,
        earlier
          ? { ...earlier, amount: earlier.amount + amount }
          : {
              source: 'promo',
              value_type: 'percent',
              value: percent,
              amount,
              label: `${name} (${percent === 100 ? 'GRATIS' : `-${percent}%`})`,
              promotion_id: id,
              voucher_id: null,
              approved_by: null,
            },
      );
    }
    if (percent === 100) {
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

function freeUnits(promotion: Promotion, lines: readonly PromoLine[]): number {
  const buy = promotion.buy_qty ?? 0;
  const get = promotion.get_qty ?? 0;
  if (buy <= 0 || get <= 0 || !(promotion.item_id || promotion.category_id)) return 0;
  const bought = lines
    .filter((line) => !line.added_by_promo && isTargetOf(promotion, line))
    .reduce((sum, { quantity }) => sum + quantity, 0);
  return Math.floor(bought / buy) * get;
}

/** First the gifts that the kitchen has made, then what the guest ordered, then the other gifts. */
function giftCandidates({ id, get_item_id }: Promotion, lines: readonly PromoLine[]): PromoLine[] {
  const turn = (line: PromoLine) => (line.added_by_promo ? (line.diproses ? 0 : 2) : 1);
  return lines
    .filter((line) => line.menu_item_id === get_item_id)
    .filter((line) => !line.added_by_promo || line.added_by_promo === id)
    .toSorted((a, b) => turn(a) - turn(b));
}
