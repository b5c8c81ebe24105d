import { groupBy } from '@/lib/group-by';
import { unitPriceOf } from '@/lib/menu/unit-price';
import { lineAmount, sumLineNet } from '@/lib/money/order-totals';
import {
  isSavedLine,
  unitPriceWithModifiers,
  type AppliedDiscount,
  type CartLine,
} from '@/lib/order/cart-line';
import { discountOn, orderDiscountBase, orderDiscountOn, type DiscountedLine } from '@/lib/order/discount';
import { raisedLinesApart } from '@/lib/order/raised-lines';
import { computeBuyXGetY } from '@/services/customers/buy-x-get-y';
import { applyPromotions, computeOrderPromotion } from '@/services/customers/promo-engine';
import type { PromoLine } from '@/services/customers/promo-lines';
import { isEarnedFor } from '@/services/customers/units-given';
import { reconcileGifts, type GiftGrant, type GiftItem } from './gift-lines';
import { isOnMenu, type Offers } from './offers';

/** What is on a bill, and what it was saved with. */
export interface BillContent {
  items: readonly CartLine[];
  orderDiscount: AppliedDiscount | null;
}

export interface BillToPrice extends BillContent {
  /** As it was opened; a new sale was never saved. */
  saved: (BillContent & { hadiahDitarik?: readonly CartLine[] }) | null;
  priceLevelId: string | null;
  /** Promotions whose gift or discount the guest didn't want. */
  declinedFreePromos?: ReadonlySet<string>;
  /** The line ids of the bills that have become this one: together they earn what each of them didn't. */
  joined?: readonly (readonly string[])[];
}

export interface PricedBill extends BillContent {
  /** Gifts that the kitchen has made and the promotion no longer gives. */
  hadiahDitarik: readonly CartLine[];
}

/**
 * What a bill costs, and the only place that knows it. Saved portions keep what they were ordered with. New
 * ones get the prices and promotions of now, and only they bring anything new: without them nothing on the
 * bill gets cheaper or dearer, whenever it is looked at.
 */
export function priceBill(bill: BillToPrice, offers: Offers, at: Date): PricedBill {
  const saved = new Map(bill.saved?.items.map((line) => [line.line_id, line]));
  const lines = raisedLinesApart(bill.items).map((line) => withPriceOfNow(line, bill, offers));
  const isAdding =
    bill.joined !== undefined || lines.some((line) => !isSavedLine(line) && !line.added_by_promo);
  // One that has ended still knows which dishes earned its gifts.
  const promotions = isAdding
    ? offers.promotions
    : offers.promotions.map((one) => ({ ...one, is_active: 0 }));
  const billOf = new Map(bill.joined?.flatMap((ids, index) => ids.map((id) => [id, index])));
  const linesOf = (items: readonly CartLine[]) => promoLines(items, saved, offers, billOf);
  const savedLines = linesOf([...saved.values()]);
  const given = (promote: typeof applyPromotions, items: readonly CartLine[]) =>
    promote(linesOf(items), promotions, offers.vouchers, at, savedLines);

  const before = withSavedGifts(lines, saved);
  const withGifts = reconcileGifts(
    {
      items: before,
      hadiahDitarik: bill.saved?.hadiahDitarik ?? [],
      declinedFreePromos: bill.declinedFreePromos ?? new Set(),
    },
    [...given(computeBuyXGetY, before).triggeredBxgy, ...unearnedGifts(saved, promotions)],
    giftItemOf(bill, offers),
  );
  const { lineDiscounts } = given(applyPromotions, withGifts.items);
  const items = withGifts.items.map((line) => ({
    ...line,
    discount: lineDiscountOf(line, saved.get(line.line_id), lineDiscounts.get(line.line_id)),
  }));
  return {
    items,
    hadiahDitarik: withGifts.hadiahDitarik,
    // Joined bills keep the amounts that they had.
    orderDiscount: orderDiscountOf({ ...bill, items }, isAdding && !bill.joined, offers, at),
  };
}

/** Some of a bill's dishes, each as it is on the bill. The discount of the whole bill is one of what is there. */
export function partOfBill<Line extends DiscountedLine>(
  { orderDiscount }: BillContent,
  items: readonly Line[],
): { items: readonly Line[]; orderDiscount: AppliedDiscount | null } {
  return { items, orderDiscount: orderDiscount && orderDiscountOn(items, orderDiscount) };
}

type Saved = ReadonlyMap<string, CartLine>;

function withPriceOfNow(line: CartLine, { priceLevelId }: BillToPrice, offers: Offers): CartLine {
  const item = offers.items.get(line.menu_item_id);
  const variant = line.variant_id ? offers.variants.get(line.variant_id) : null;
  if (isSavedLine(line) || !item || variant === undefined) return line;
  const modifiers = line.modifiers.map((modifier) => {
    const price = offers.options.get(modifier.option_id)?.price ?? modifier.price;
    return price === modifier.price ? modifier : { ...modifier, price };
  });
  const base_unit_price = unitPriceOf(item, offers.levelPrices.get(priceLevelId ?? ''), variant);
  return {
    ...line,
    modifiers: modifiers.every((one, at) => one === line.modifiers[at]) ? line.modifiers : modifiers,
    base_unit_price,
    unit_price: unitPriceWithModifiers(base_unit_price, modifiers),
    is_taxable: item.is_taxable,
    is_service_charged: item.is_service_charged,
  };
}

function promoLines(
  items: readonly CartLine[],
  saved: Saved,
  offers: Offers,
  billOf: ReadonlyMap<string, number> = new Map(),
): PromoLine[] {
  const given = promotionsByOrder(saved);
  return items.map((line) => {
    const item = offers.items.get(line.menu_item_id);
    // A gift that comes back is given anew.
    const before = line.dipulihkan ? undefined : (saved.get(line.line_id) ?? line);
    const { discount, jumlah_tersimpan: quantity, ordered_at: at = '' } = before ?? {};
    const promotion = discount?.source === 'promo' ? discount : null;
    return {
      ...line,
      category_id: item?.category_id ?? null,
      jual_pecahan: item?.jual_pecahan === 1,
      isOwn: item?.isOwn,
      ...(quantity === undefined
        ? {}
        : { ordered: { at, quantity, promotion, along: given.get(at), bill: billOf.get(line.line_id) } }),
    };
  });
}

/** What has given something with each of the orders that are on the bill, by their time. */
function promotionsByOrder(saved: Saved): ReadonlyMap<string, ReadonlySet<string>> {
  const orders = groupBy([...saved.values()], ({ ordered_at = '' }) => ordered_at);
  const given = ({ added_by_promo, discount }: CartLine) => added_by_promo ?? discount?.promotion_id ?? [];
  return new Map([...orders].map(([at, lines]) => [at, new Set(lines.flatMap(given))]));
}

/** The gifts of the saved bill are judged as it had them, whatever became of them in the meantime. */
function withSavedGifts(lines: readonly CartLine[], saved: Saved): CartLine[] {
  const isSavedGift = (line: CartLine) => line.added_by_promo !== null && isSavedLine(line);
  const present = new Set(lines.map((line) => line.line_id));
  return [
    ...lines.flatMap((line) => (isSavedGift(line) ? (saved.get(line.line_id) ?? []) : line)),
    ...[...saved.values()].filter((line) => isSavedGift(line) && !present.has(line.line_id)),
  ];
}

/** Gifts of which nobody knows any more what has earned them. */
function unearnedGifts(saved: Saved, promotions: Offers['promotions']): GiftGrant[] {
  return [...saved.values()].flatMap((line): GiftGrant[] => {
    const { added_by_promo: promotion_id, menu_item_id, quantity } = line;
    if (!promotion_id || promotions.some((one) => one.id === promotion_id && isEarnedFor(one, line)))
      return [];
    return [{ promotion_id, menu_item_id, total_free_units: quantity, dari_beli: 0 }];
  });
}

function giftItemOf({ priceLevelId }: BillToPrice, { items, levelPrices }: Offers): GiftItem {
  return (itemId) => {
    const item = items.get(itemId);
    if (!item || !isOnMenu(item) || item.jual_pecahan === 1) return null;
    return {
      name: item.name,
      // At the price of the bill's level, which payment asks of every line.
      unit_price: unitPriceOf(item, levelPrices.get(priceLevelId ?? '')),
      is_taxable: item.is_taxable,
      is_service_charged: item.is_service_charged,
    };
  };
}

/** What staff gave wins over a promotion. */
function lineDiscountOf(
  line: CartLine,
  saved: CartLine | undefined,
  promotion: AppliedDiscount | undefined,
): AppliedDiscount | null {
  const { discount } = line;
  if (!discount || discount.source === 'promo') return promotion ?? null;
  const isAsSaved = saved?.quantity === line.quantity && isSameGift(saved.discount, discount);
  // Somebody may have allowed it since.
  return isAsSaved ? { ...discount, amount: saved.discount!.amount } : discountOn(lineAmount(line), discount);
}

/** One of the whole bill, also of what has come later. What staff gave by hand or by voucher stays. */
function orderDiscountOf(
  { items, orderDiscount: current, saved, declinedFreePromos: declined }: BillToPrice,
  isAdding: boolean,
  offers: Offers,
  at: Date,
): AppliedDiscount | null {
  const onBill = (discount: AppliedDiscount) => {
    const isAsSaved =
      saved &&
      isSameGift(saved.orderDiscount, discount) &&
      sumLineNet(items) === sumLineNet(saved.items) &&
      orderDiscountBase(items, discount) === orderDiscountBase(saved.items, discount);
    return isAsSaved
      ? { ...discount, amount: saved.orderDiscount!.amount }
      : orderDiscountOn(items, discount);
  };
  if (current && current.source !== 'promo') return onBill(current);
  const isWanted = ({ promotion_id }: Pick<AppliedDiscount, 'promotion_id'>) =>
    !declined?.has(promotion_id ?? '');
  const before = saved?.orderDiscount;
  const kept = before?.source === 'promo' && isWanted(before) ? onBill(before) : null;
  const promotions = offers.promotions.filter(({ id }) => !declined?.has(id));
  const onLines = new Map(
    items.flatMap(({ line_id, discount }) =>
      discount && discount.source !== 'manual' ? [[line_id, discount]] : [],
    ),
  );
  const found = isAdding
    ? computeOrderPromotion(promoLines(items, new Map(), offers), onLines, promotions, offers.vouchers, at)
    : null;
  const best =
    found && orderDiscountOn(items, { ...found, source: 'promo', voucher_id: null, approved_by: null });
  if (best && best.amount > (kept?.amount ?? 0)) return best;
  return kept?.amount ? kept : null;
}

function isSameGift(one: AppliedDiscount | null, other: AppliedDiscount): boolean {
  return one?.source === other.source && one.value_type === other.value_type && one.value === other.value;
}
