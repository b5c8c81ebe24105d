/*
 * Checks a promotion as the owner entered it and throws the first objection, in Indonesian, as an
 * error. The name comes first, then either the gift or the value depending on the type, then
 * dates, hours and weekdays. Each check returns a message or null, so they can be chained and none
 * runs after a refusal.
 */
import type { PromotionType } from '@/lib/order/promotion-type';
import type { Promotion } from './promo-period';

type Texts =
  | 'get_item_id'
  | 'category_id'
  | 'item_id'
  | 'active_from'
  | 'active_to'
  | 'active_hours_start'
  | 'active_hours_end'
  | 'active_days';

/**
 * The optional columns may be null or left out, and both count as not filled in.
 */
export interface PromotionInput extends Partial<Pick<Promotion, Texts | 'get_discount_pct'>> {
  name: string;
  type: PromotionType;
  value_type: 'percent' | 'nominal';
  value: number;
  buy_qty?: number;
  get_qty?: number;
  is_active?: boolean;
}

const SAME_ITEM_REFUSAL =
  'Untuk barang pemicu dan hadiah yang sama, jumlah gratis harus lebih kecil dari jumlah beli: hadiahnya diambil dari porsi yang dibeli, jadi beli 1 gratis 1 membuat setiap porsi gratis. Untuk "beli 1 gratis 1" (sepasang bayar satu) isi beli 2 gratis 1.';

/** Throws what the owner must put right first. */
export function validatePromotion(promotion: PromotionInput): void {
  const refusal =
    (promotion.name.trim() ? null : 'Nama promo wajib diisi.') ??
    (promotion.type === 'buy_x_get_y' ? giftRefusal(promotion) : valueRefusal(promotion)) ??
    dateRefusal(promotion) ??
    hoursRefusal(promotion) ??
    daysRefusal(promotion);
  if (refusal) throw new Error(refusal);
}

/**
 * The finite check is needed for NaN, which would slip past every comparison.
 */
function valueRefusal({ value, value_type }: PromotionInput): string | null {
  if (!Number.isFinite(value) || value <= 0) return 'Nilai promo harus angka lebih dari nol.';
  if (value_type === 'percent') return value > 100 ? 'Diskon persen tidak boleh lebih dari 100%.' : null;
  return value > 1_000_000_000 ? 'Nilai potongan tidak masuk akal.' : null;
}

function giftRefusal(promotion: PromotionInput): string | null {
  // The defaults make a missing quantity fail as 0; a null fails as well, because it is not an
  // integer.
  const { buy_qty = 0, get_qty = 0, get_discount_pct: percent } = promotion;
  if (!isPositiveWhole(buy_qty)) return 'Jumlah "beli" harus bilangan bulat lebih dari nol.';
  if (!isPositiveWhole(get_qty)) return 'Jumlah "gratis" harus bilangan bulat lebih dari nol.';
  const gift = idOf(promotion.get_item_id);
  const bought = idOf(promotion.item_id);
  if (!gift) return 'Promo beli-dapat wajib menentukan barang hadiahnya.';
  if (!bought && !idOf(promotion.category_id)) {
    return 'Promo beli-dapat wajib menentukan produk atau kategori pemicunya.';
  }
  // Buying 2 and getting 2 of the same item is refused, 2 and 1 is accepted. The check applies
  // only when the bought item is named, not when a category triggers the gift.
  if (bought === gift && get_qty >= buy_qty) return SAME_ITEM_REFUSAL;
  const isPercent = percent === null || percent === undefined || (percent >= 0 && percent <= 100);
  return isPercent ? null : 'Diskon barang hadiah harus antara 0–100%.';
}

function dateRefusal({ active_from, active_to }: PromotionInput): string | null {
  const [from, to] = [active_from?.slice(0, 10), active_to?.slice(0, 10)];
  // Only the first ten characters count, so a full timestamp passes. That fixed form also lets the
  // dates be compared as text.
  if ([from, to].some((date) => date && !/^\d{4}-\d{2}-\d{2}$/.test(date))) {
    return 'Format tanggal promo harus YYYY-MM-DD.';
  }
  return from && to && from > to ? 'Tanggal mulai promo melewati tanggal berakhirnya.' : null;
}

/**
 * A start later than the end is accepted, as in 22:00 to 02:00, because a window may cross
 * midnight. The leading zero is required here.
 */
function hoursRefusal({ active_hours_start: start, active_hours_end: end }: PromotionInput): string | null {
  if ([start, end].some((time) => time && !/^([01]\d|2[0-3]):[0-5]\d$/.test(time))) {
    return 'Format jam promo harus HH:MM (24 jam).';
  }
  return Boolean(start) === Boolean(end) ? null : 'Jam mulai dan jam selesai promo harus diisi bersamaan.';
}

/**
 * Empty parts are allowed, so no text at all passes and means every day.
 */
function daysRefusal({ active_days }: PromotionInput): string | null {
  const days = (active_days ?? '').split(',').map((day) => day.trim());
  return days.every((day) => /^[0-6]?$/.test(day)) ? null : 'Hari promo harus angka 0–6 (0 = Minggu).';
}

function isPositiveWhole(quantity: number): boolean {
  return Number.isInteger(quantity) && quantity > 0;
}

/**
 * Ids are trimmed and lowercased for these checks only, so 'KOPI' and 'kopi' count as the same
 * item and a blank one as missing.
 */
function idOf(id: string | null | undefined): string {
  return id?.trim().toLowerCase() ?? '';
}
