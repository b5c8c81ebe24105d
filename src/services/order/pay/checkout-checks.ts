import {
  type PaymentKind,
  type PaymentMethod,
  SPLIT_METHOD,
  checkoutMethodLabel,
} from '@/lib/money/payment-methods';
import { query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { messageOf } from '@/lib/message-of';
import { discountAmountOf, type AppliedDiscount, type CartLine } from '@/lib/order/cart-line';
import {
  amountDue,
  calculateOrderTotals,
  sumLineNet,
  type OrderTotals,
  type Tariff,
} from '@/lib/money/order-totals';
import { isValidQty, priceTimesQty } from '@/lib/money/quantity';
import { splitCashTotals, validateSplitPayments, type PaymentPart } from '@/lib/money/split-payment';
import { todayWib } from '@/lib/time';
import { assertItemPricesAuthoritative, isMoneyEqual } from '@/services/order/price/authoritative-prices';
import { withApprovals } from '@/services/order/price/discount-approvals';
import { billEntries } from '@/services/order/bill/bill-entries';
import { billContent } from '@/services/order/ground/bill-content';
import type { BillContent } from '@/services/order/price/price-bill';
import { readDiscountSources, type SaleFacts } from '@/services/order/ground/sale-facts';
import { findUnchangedSavedLines, type StoredBill } from '@/services/order/ground/stored-bill';
import {
  PESAN_HARGA_TERKUNCI,
  assertLockedCartUnchanged,
  bacaTarifBekuNota,
  readLockedTariff,
  pickTariff,
} from '@/services/order/price/tariff';

export const PESAN_DP_BERUBAH =
  'DP nota ini berubah sejak layar bayar dibuka. Tutup layar bayar lalu buka lagi.';
export const PESAN_TIP_BON = 'Tip tidak bisa masuk bon. Kosongkan tipnya, atau terima tunai terpisah.';
const CENT = 0.01;

export interface CheckoutPayment {
  method: PaymentMethod;
  /** Only money in hand: none for every payment without cash. */
  cashTendered: number | null;
  changeAmount: number | null;
  proofImage: string | null;
  bagian?: readonly PaymentPart[];
  /** It is still to come: neither its proof nor its parts are known. */
  isToCome?: boolean;
}

export interface CheckoutRequest {
  userId: string;
  items: readonly CartLine[];
  /** As the screen showed them; the total includes the delivery fee. */
  totals: OrderTotals;
  orderDiscount: AppliedDiscount | null;
  loyaltyDiscountAmount: number;
  tipAmount: number;
  deliveryFee: number;
  payment: CheckoutPayment;
  paymentMethodId: string | null;
  deposit: number;
}

/** Proves a payment against the facts; the bill is the stored one that is being paid. Gives the cart as it is to be stored. */
export function validateCheckout(
  facts: SaleFacts,
  bill: StoredBill | null,
  request: CheckoutRequest,
): BillContent {
  const { loyaltyDiscountAmount: member, tipAmount: tip, deliveryFee } = request;
  const locked = bill && readLockedTariff(bill.order);
  const stored = bill && billEntries(bill.order);
  const isChanged = member > (stored?.memberDiscount ?? 0) || deliveryFee > (stored?.deliveryFee ?? 0);
  if (locked && (discountAmountOf(request.orderDiscount) > 0 || isChanged)) {
    throw new Error(PESAN_HARGA_TERKUNCI);
  }
  const items =
    bill && locked
      ? assertLockedCartUnchanged(bill, request.items)
      : assertItemPricesAuthoritative(
          request.items,
          facts.menu,
          findUnchangedSavedLines(request.items, bill),
        );
  validateVoucherAndPromotion(facts, request.orderDiscount, bill && billContent(bill).orderDiscount);
  assertLinesConsistent(items);
  const cart = withApprovals(facts, bill, { ...request, items, isPaid: true });
  assertDiscountsFit({ ...request, ...cart });
  if (!isAmount(deliveryFee)) throw new Error('Ongkos kirim tidak valid.');

  const { outlet } = facts;
  if (!outlet) throw new Error('Konfigurasi outlet tidak ditemukan.');
  assertTariffValid(outlet);
  const enabled = enabledMethods(outlet);
  assertMethodAllowed(facts, request, enabled);
  const tariff = pickTariff(outlet, locked ?? (bill && bacaTarifBekuNota(bill.order, outlet)));
  const total = assertTotalsCurrent({ ...request, ...cart }, tariff);
  if (!isAmount(tip)) throw new Error('Nominal tip tidak valid.');
  if (!request.payment.isToCome) {
    assertTender(facts, request, enabled, amountDue({ total, deposit_amount: request.deposit }));
  }
  return cart;
}

/**
 * Vouchers and promotions by their own dates, both ends included. What the bill was saved with stays after its
 * end, but a voucher pays no more bills than it has uses, and none once it was switched off.
 */
export function validateVoucherAndPromotion(
  { vouchers, promotions }: Pick<SaleFacts, 'vouchers' | 'promotions'>,
  discount: AppliedDiscount | null,
  saved: AppliedDiscount | null = null,
): void {
  const isSaved =
    saved?.promotion_id === discount?.promotion_id && saved?.voucher_id === discount?.voucher_id;
  const assertRunning = (id: string, name: string) => assertPromotionRunning(promotions.get(id), name);
  if (discount?.voucher_id) {
    const voucher = vouchers.get(discount.voucher_id);
    if (!voucher) throw new Error('Voucher tidak ditemukan.');
    if (voucher.is_active !== 1) throw new Error('Voucher sudah tidak aktif.');
    if (voucher.used_count >= voucher.max_uses) {
      throw new Error('Voucher sudah habis terpakai.');
    }
    if (isSaved) return;
    const period = periodState(voucher.valid_from, voucher.valid_to);
    if (period === 'before') throw new Error('Voucher belum berlaku.');
    if (period === 'after') throw new Error('Voucher sudah kedaluwarsa.');
    if (voucher.promotion_id) assertRunning(voucher.promotion_id, 'Promo induk voucher');
  }
  if (discount?.promotion_id && !isSaved) assertRunning(discount.promotion_id, 'Promo');
}

/** Why a bill's voucher or promotion takes nothing off it any more; null as long as it does. */
export async function whyDiscountIsOver({
  orderDiscount,
  savedBill,
}: Pick<BillContent, 'orderDiscount'> & { savedBill: BillContent | null }): Promise<string | null> {
  const sources = await readDiscountSources(query, orderDiscount);
  try {
    validateVoucherAndPromotion(sources, orderDiscount, savedBill?.orderDiscount);
    return null;
  } catch (refusal) {
    return messageOf(refusal);
  }
}

export function assertDpUnchanged(current: number, shown: number | null | undefined): void {
  if (shown === null || shown === undefined) return;
  if (Math.abs(Math.max(0, current) - Math.max(0, shown)) > CENT) throw new Error(PESAN_DP_BERUBAH);
}

function assertLinesConsistent(items: readonly CartLine[]): void {
  const valid = items.every((line) => isAmount(line.unit_price) && isValidQty(line.quantity, line.satuan));
  if (!valid) throw new Error('Item transaksi memiliki harga atau kuantitas yang tidak valid.');
  for (const line of items) {
    if (![line.base_unit_price, ...line.modifiers.map(({ price }) => price)].every(isAmount)) {
      throw new Error(`Harga dasar atau modifier ${line.name} tidak valid.`);
    }
    const composed = line.modifiers.reduce((sum, { price }) => sum + price, line.base_unit_price);
    if (!isMoneyEqual(line.unit_price, composed)) {
      throw new Error(`Komposisi harga ${line.name} tidak konsisten dengan variant/modifier.`);
    }
    const discount = line.discount?.amount ?? 0;
    if (!isAmount(discount) || discount > priceTimesQty(line.unit_price, line.quantity) + CENT) {
      throw new Error(`Diskon item ${line.name} melebihi nilai barang.`);
    }
  }
}

function assertDiscountsFit({
  items,
  orderDiscount,
  loyaltyDiscountAmount: member,
}: Pick<CheckoutRequest, 'items' | 'orderDiscount' | 'loyaltyDiscountAmount'>): void {
  const afterLines = sumLineNet(items);
  const ordered = orderDiscount?.amount ?? 0;
  if (!isAmount(ordered) || ordered > afterLines + CENT) {
    throw new Error('Diskon order melebihi nilai belanja yang tersisa.');
  }
  // A member's discount is whole rupiah, also where a percentage has left a fraction of one.
  if (!isAmount(member) || member > Math.ceil(afterLines - ordered) + CENT) {
    throw new Error('Diskon member melebihi nilai belanja yang tersisa.');
  }
}

function assertTariffValid({ tax_rate, service_charge_rate, rounding_to }: Tables['outlets']): void {
  const isRate = (rate: number | null) => isAmount(rate ?? 0) && (rate ?? 0) <= 100;
  if (!isRate(tax_rate) || !isRate(service_charge_rate) || !isAmount(rounding_to)) {
    throw new Error('Konfigurasi pajak, service charge, atau pembulatan outlet tidak valid.');
  }
}

type EnabledMethods = Readonly<Record<PaymentKind, boolean>>;

function enabledMethods(outlet: Tables['outlets']): EnabledMethods {
  return {
    cash: outlet.payment_cash === 1,
    qris: outlet.payment_qris === 1,
    edc: outlet.payment_edc === 1,
    transfer: outlet.payment_transfer === 1,
    credit: outlet.payment_credit === 1,
    saldo: true,
  };
}

function assertMethodAllowed(
  facts: SaleFacts,
  { payment, tipAmount, paymentMethodId }: CheckoutRequest,
  enabled: EnabledMethods,
): void {
  const { method, bagian, proofImage, isToCome } = payment;
  if (method === SPLIT_METHOD) return;
  if (enabled[method] !== true) throw new Error('Metode pembayaran ini tidak aktif pada outlet.');
  if (bagian?.length) throw new Error('Rincian bayar campuran hanya untuk cara bayar campuran.');
  if (tipAmount > 0 && method === 'saldo') throw new Error('Tip tidak bisa dibayar dengan saldo member.');
  if (tipAmount > 0 && method === 'credit') throw new Error(PESAN_TIP_BON);
  if (!['cash', 'credit', 'saldo'].includes(method) && !proofImage && !isToCome) {
    throw new Error('Bukti pembayaran non-tunai wajib dilampirkan.');
  }
  assertProviderValid(facts, paymentMethodId, method);
}

function assertProviderValid({ providers }: SaleFacts, providerId: string | null, method: string): void {
  const isValid = providers.some(
    ({ id, settlement_type }) => id === providerId && settlement_type === method,
  );
  if (providerId && !isValid) {
    throw new Error('Penyedia pembayaran tidak valid atau tidak sesuai jenis pembayaran.');
  }
}

/** Compares what the screen showed with a fresh calculation, and gives the total back. */
function assertTotalsCurrent(
  { items, totals, orderDiscount, loyaltyDiscountAmount, deliveryFee }: CheckoutRequest,
  tariff: Tariff,
): number {
  const amount = discountAmountOf(orderDiscount);
  const fresh = calculateOrderTotals(items, tariff, [{ amount }], loyaltyDiscountAmount);
  const total = fresh.total + deliveryFee;
  const compared = [
    ['subtotal', fresh.subtotal, totals.subtotal],
    ['diskon', fresh.discountAmount, totals.discountAmount],
    ['diskon member', fresh.loyaltyDiscountAmount, totals.loyaltyDiscountAmount],
    ['service charge', fresh.serviceChargeAmount, totals.serviceChargeAmount],
    ['pajak', fresh.taxAmount, totals.taxAmount],
    ['pembulatan', fresh.roundingAmount, totals.roundingAmount],
    ['total', total, totals.total],
  ] as const;
  const changed = compared.find(([, now, shown]) => !isMoneyEqual(now, shown));
  if (changed) throw new Error(`Perhitungan ${changed[0]} berubah. Muat ulang checkout sebelum membayar.`);
  return total;
}

function assertTender(
  facts: SaleFacts,
  request: CheckoutRequest,
  enabled: EnabledMethods,
  bill: number,
): void {
  const { method, cashTendered, changeAmount } = request.payment;
  const tip = request.tipAmount;
  if (method === SPLIT_METHOD) {
    validateSplitTender(facts, request, enabled, bill);
  } else if (method !== 'cash') {
    if (cashTendered !== null || changeAmount !== null) {
      throw new Error('Pembayaran non-tunai tidak boleh memiliki uang diterima/kembalian tunai.');
    }
  } else {
    if (!isFiniteNumber(cashTendered) || cashTendered + CENT < bill + tip) {
      throw new Error('Uang tunai yang diterima belum cukup.');
    }
    if (!isFiniteNumber(changeAmount) || !isMoneyEqual(changeAmount, cashTendered - bill - tip)) {
      throw new Error('Perhitungan kembalian tidak valid.');
    }
  }
}

function validateSplitTender(
  facts: SaleFacts,
  { payment, deposit, tipAmount, paymentMethodId }: CheckoutRequest,
  enabled: EnabledMethods,
  bill: number,
): void {
  const parts = payment.bagian ?? [];
  const refusal = validateSplitPayments(parts, bill, tipAmount, deposit);
  if (refusal) throw new Error(refusal);
  if (paymentMethodId) throw new Error('Penyedia pembayaran dipilih per bagian pada bayar campuran.');
  for (const part of parts) {
    const label = checkoutMethodLabel(part.metode);
    if (enabled[part.metode] !== true) throw new Error(`Cara bayar ${label} tidak aktif pada outlet.`);
    if (part.metode !== 'cash' && !part.bukti) {
      throw new Error(`Foto bukti bagian ${part.urutan} (${label}) wajib dilampirkan.`);
    }
    assertProviderValid(facts, part.payment_method_id, part.metode);
  }
  const cash = splitCashTotals(parts);
  const matches =
    isMoneyEqual(payment.cashTendered ?? 0, cash.diterima) &&
    isMoneyEqual(payment.changeAmount ?? 0, cash.kembalian);
  if (!matches) throw new Error('Perhitungan kembalian tidak valid.');
}

function assertPromotionRunning(promotion: Tables['promotions'] | undefined, name: string): void {
  if (!promotion) throw new Error(`${name} tidak ditemukan.`);
  if (promotion.is_active !== 1) throw new Error(`${name} sudah tidak aktif.`);
  const period = periodState(promotion.active_from, promotion.active_to);
  if (period === 'before') throw new Error(`${name} belum berlaku.`);
  if (period === 'after') throw new Error(`${name} sudah berakhir.`);
}

function periodState(from: string | null, to: string | null): 'before' | 'running' | 'after' {
  const today = todayWib();
  if (from && from.slice(0, 10) > today) return 'before';
  return to && to.slice(0, 10) < today ? 'after' : 'running';
}

function isAmount(value: number): boolean {
  return Number.isFinite(value) && value >= 0;
}

function isFiniteNumber(value: number | null): value is number {
  return value !== null && Number.isFinite(value);
}
