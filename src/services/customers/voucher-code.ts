/*
 * Decides whether a typed code may be used at a given moment, and turns an accepted voucher into a
 * discount on the whole order. It works only on the lists and the time it is handed, so the caller
 * has to load the vouchers and promotions first.
 */
import type { AppliedDiscount } from '@/lib/order/cart-line';
import { discountWorth } from '@/lib/order/discount';
import { wibDate } from '@/lib/time';
import type { Promotion, Voucher } from './promo-period';

const REFUSALS = {
  not_found: 'Kode voucher tidak ditemukan.',
  inactive: 'Voucher dinonaktifkan.',
  not_started: 'Voucher belum berlaku.',
  expired: 'Voucher kedaluwarsa.',
  max_uses_reached: 'Voucher sudah habis dipakai.',
  promotion_missing: 'Promo terkait voucher tidak tersedia.',
  promotion_inactive: 'Promo terkait voucher tidak aktif.',
} as const;
export type VoucherRefusal = keyof typeof REFUSALS;

/**
 * Test valid first: only then does the type give access to the voucher and promotion, or else to
 * the reason.
 */
export type VoucherCheck =
  | { valid: true; voucher: Voucher; promotion: Promotion }
  | { valid: false; error: VoucherRefusal; errorMessage: string };

/** Says why a code can't be used, or gives what it is worth. */
export function validateVoucherCode(
  typed: string,
  vouchers: readonly Voucher[],
  promotions: readonly Promotion[],
  at: Date,
): VoucherCheck {
  const code = typed.trim().toUpperCase();
  // An empty entry shares its reason with an unknown code and differs only in the message.
  if (!code) return refuse('not_found', 'Kode kosong.');
  const voucher = vouchers.find((one) => one.code.toUpperCase() === code);
  if (!voucher) return refuse('not_found');
  // Validity goes by the calendar day in WIB, not by the hour.
  const refusal = refusalOf(voucher, wibDate(at));
  if (refusal) return refuse(refusal);
  const promotion = promotions.find(({ id }) => id === voucher.promotion_id);
  if (!promotion) return refuse('promotion_missing');
  return promotion.is_active ? { valid: true, voucher, promotion } : refuse('promotion_inactive');
}

/** The voucher as the discount of the whole order. */
export function voucherDiscount(promotion: Promotion, voucherId: string, base: number): AppliedDiscount {
  const { value } = promotion;
  const source = 'voucher';
  // Whatever isn't a percentage is taken as an amount of money.
  const value_type = promotion.value_type === 'percent' ? 'percent' : 'nominal';
  return {
    source,
    value_type,
    value,
    amount: discountWorth(base, { source, value_type, value }),
    label: `Voucher: ${promotion.name}`,
    promotion_id: promotion.id,
    voucher_id: voucherId,
    approved_by: null,
  };
}

/**
 * The first reason that applies wins, so a voucher that is both expired and used up is called
 * expired.
 */
function refusalOf(voucher: Voucher, today: string): VoucherRefusal | null {
  const { max_uses, used_count, valid_from, valid_to } = voucher;
  if (!voucher.is_active) return 'inactive';
  // The first ten characters are the day, so dates with and without a time compare alike, and the
  // last day still counts in full.
  if (valid_from && today < valid_from.slice(0, 10)) return 'not_started';
  if (valid_to && today > valid_to.slice(0, 10)) return 'expired';
  // Null or 0 means no limit. With max_uses 3 the voucher is refused once used_count is 3.
  return max_uses && max_uses > 0 && used_count >= max_uses ? 'max_uses_reached' : null;
}

function refuse(error: VoucherRefusal, errorMessage: string = REFUSALS[error]): VoucherCheck {
  return { valid: false, error, errorMessage };
}
