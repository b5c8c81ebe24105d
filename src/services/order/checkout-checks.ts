import { type PaymentMethod, SPLIT_METHOD, checkoutMethodLabel } from '@/lib/money/payment-methods';
import type { OrderType } from '@/lib/order/order-values';
import { readOutlet } from '@/db/current-outlet';
import { getFirst } from '@/db/database';
import type { Tables } from '@/db/rows';
import { readSettings } from '@/db/settings';
import { discountAmountOf, type AppliedDiscount, type CartLine } from '@/lib/order/cart-line';
import {
  DISCOUNT_LIMIT_KEYS,
  discountLimits,
  isOverAmountLimit,
  isOverPercentLimit,
} from '@/lib/money/discount-limit';
import {
  amountDue,
  calculateOrderTotals,
  lineAmount,
  sumLineNet,
  type OrderTotals,
  type Tariff,
} from '@/lib/money/order-totals';
import { isValidQty, priceTimesQty } from '@/lib/money/quantity';
import { splitCashTotals, validateSplitPayments, type PaymentPart } from '@/lib/money/split-payment';
import { holderOf } from '@/lib/people/hak-akses';
import { todayWib } from '@/lib/time';
import { ownApproval } from '@/services/accounts/rights/approval';
import { hasPermission, muatPelakuStaf, requirePermission } from '@/services/accounts/rights/person';
import { assertItemPricesAuthoritative, isMoneyEqual } from './authoritative-prices';
import { belumLunas, getOrderOrFail, resolvePaymentShift } from './money-rules';
import { assertDeliveryPartnerRules } from './sale-rules';
import { assertCartNotStale } from './stale-cart';
import {
  PESAN_HARGA_TERKUNCI,
  assertLockedCartUnchanged,
  bacaTarifBekuNota,
  pickTariff,
  readLockedTariff,
  resolveReservationDeposit,
} from './tariff';

export const PESAN_DP_BERUBAH =
  'DP nota ini berubah sejak layar bayar dibuka. Tutup layar bayar lalu buka lagi.';
const CENT = 0.01;

export interface CheckoutPayment {
  method: PaymentMethod;
  /** Only money in hand: none for every payment without cash. */
  cashTendered: number | null;
  changeAmount: number | null;
  proofImage: string | null;
  bagian?: readonly PaymentPart[];
}

export interface CheckoutRequest {
  outletId: string;
  userId: string;
  priceLevelId: string | null;
  items: CartLine[];
  totals: OrderTotals;
  orderDiscount: AppliedDiscount | null;
  loyaltyDiscountAmount: number | null;
  tipAmount: number | null;
  deliveryFee: number;
  payment: CheckoutPayment;
  paymentMethodId: string | null;
  deposit: number;
  /** The stored bill that is being paid. */
  notaLanjutanId: string | null;
}

export interface BillMoneyRequest extends Omit<CheckoutRequest, 'deposit'> {
  shiftId: string | null;
  reservationId: string | null;
  orderType: OrderType;
  tableId: string | null;
  mitraId: string | null;
  dpLayar: number | null;
}

/** All that could refuse the payment, before any money is taken. */
export async function periksaKeuanganNota(request: BillMoneyRequest): Promise<void> {
  const bill = await billUnderPayment(request);
  assertDpUnchanged(bill.deposit, request.dpLayar);
  await resolvePaymentShift(request.shiftId, bill.outletId);
  await assertDeliveryPartnerRules({
    ...bill,
    partnerId: bill.orderType === 'delivery' ? request.mitraId : null,
    paymentMethodId: request.paymentMethodId,
    atPayment: true,
  });
  await validateCheckout({ ...request, ...bill });
}

/**
 * Proves a payment against the database. It also settles what the writers then store: the lines'
 * tax flags, and the user as approver of a large discount that he may give alone.
 */
export async function validateCheckout(request: CheckoutRequest): Promise<void> {
  const { items, orderDiscount, notaLanjutanId } = request;
  const locked = await readLockedTariff(notaLanjutanId);
  const frozen = locked ?? (await bacaTarifBekuNota(notaLanjutanId));
  const member = request.loyaltyDiscountAmount ?? 0;
  if (locked && notaLanjutanId) {
    if (discountAmountOf(orderDiscount) > 0 || member > 0 || request.deliveryFee > 0) {
      throw new Error(PESAN_HARGA_TERKUNCI);
    }
    await assertLockedCartUnchanged(notaLanjutanId, items);
  } else {
    await assertItemPricesAuthoritative(items, request.priceLevelId);
  }
  await validateVoucherAndPromotion(orderDiscount);
  assertLinesConsistent(items);
  await assertDiscountsAllowed(request, member);
  if (!isAmount(request.deliveryFee)) throw new Error('Ongkos kirim tidak valid.');

  const outlet = await readOutlet(request.outletId);
  if (!outlet) throw new Error('Konfigurasi outlet tidak ditemukan.');
  assertTariffValid(outlet);
  const enabled = enabledMethods(outlet);
  await assertMethodAllowed(request, enabled);
  const total = assertTotalsCurrent(request, pickTariff(outlet, frozen), member);
  const tip = request.tipAmount ?? 0;
  if (!isAmount(tip)) throw new Error('Nominal tip tidak valid.');
  await assertTender(request, enabled, amountDue({ total, deposit_amount: request.deposit }), tip);
}

/** Vouchers and promotions by their own dates, both ends included. */
export async function validateVoucherAndPromotion(discount: AppliedDiscount | null): Promise<void> {
  if (!discount) return;
  if (discount.voucher_id) {
    const voucher = await getFirst<Tables['vouchers']>('SELECT * FROM vouchers WHERE id = ?', [
      discount.voucher_id,
    ]);
    if (!voucher) throw new Error('Voucher tidak ditemukan.');
    if (voucher.is_active !== 1) throw new Error('Voucher sudah tidak aktif.');
    if ((voucher.used_count ?? 0) >= (voucher.max_uses ?? 0))
      throw new Error('Voucher sudah habis terpakai.');
    const period = periodState(voucher.valid_from, voucher.valid_to);
    if (period === 'before') throw new Error('Voucher belum berlaku.');
    if (period === 'after') throw new Error('Voucher sudah kedaluwarsa.');
    if (voucher.promotion_id) await assertPromotionRunning(voucher.promotion_id, 'Promo induk voucher');
  }
  if (discount.promotion_id) await assertPromotionRunning(discount.promotion_id, 'Promo');
}

/**
 * The discounts of a bill that is paid later. Whoever may give a large one alone is its approver from now
 * on: the cashier who takes the money may not be allowed to.
 */
export async function withOwnApprovals(
  userId: string,
  items: readonly CartLine[],
  orderDiscount: AppliedDiscount | null,
): Promise<{ items: readonly CartLine[]; orderDiscount: AppliedDiscount | null }> {
  const isManual = orderDiscount?.source === 'manual';
  if (!isManual && !items.some(hasManualDiscount)) return { items, orderDiscount };
  const approval = await approvalRule(userId);
  return {
    items: await Promise.all(
      items.map(async (line) =>
        hasManualDiscount(line)
          ? { ...line, discount: await approval(line.discount, lineAmount(line)) }
          : line,
      ),
    ),
    orderDiscount: isManual ? await approval(orderDiscount, sumLineNet(items)) : orderDiscount,
  };
}

export function assertDpUnchanged(current: number, shown: number | null | undefined): void {
  if (shown === null || shown === undefined) return;
  if (Math.abs(Math.max(0, current) - Math.max(0, shown)) > CENT) throw new Error(PESAN_DP_BERUBAH);
}

async function billUnderPayment(request: BillMoneyRequest): Promise<{
  outletId: string;
  priceLevelId: string | null;
  orderType: OrderType;
  savedPartnerId: string | null;
  deposit: number;
}> {
  const { notaLanjutanId, outletId, priceLevelId, orderType } = request;
  if (!notaLanjutanId) {
    const { dp } = await resolveReservationDeposit(request);
    return { outletId, priceLevelId, orderType, savedPartnerId: null, deposit: dp };
  }
  const order = await getOrderOrFail(notaLanjutanId);
  if (!belumLunas(order.status)) throw new Error(`Order sudah selesai (status: ${order.status}).`);
  await assertCartNotStale(order.id, request.items);
  return {
    outletId: order.outlet_id ?? outletId,
    priceLevelId: order.price_level_id,
    orderType: order.order_type,
    savedPartnerId: order.delivery_partner_id,
    deposit: order.deposit_amount ?? 0,
  };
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

async function assertDiscountsAllowed(request: CheckoutRequest, member: number): Promise<void> {
  const { items, orderDiscount, userId } = request;
  const approval = await approvalRule(userId);
  const manual = items.filter(hasManualDiscount);
  if (manual.length > 0 && !(await hasPermission(userId, 'can_discount_item'))) {
    throw new Error('User tidak memiliki izin memberi diskon item.');
  }
  for (const line of manual) {
    const refusal = 'Diskon item memerlukan persetujuan manager.';
    line.discount = await approval(line.discount, lineAmount(line), refusal);
  }
  const afterLines = sumLineNet(items);
  if (orderDiscount?.source === 'manual') {
    if (!(await hasPermission(userId, 'can_discount_order'))) {
      throw new Error('User tidak memiliki izin memberi diskon order.');
    }
    request.orderDiscount = await approval(
      orderDiscount,
      afterLines,
      'Diskon order memerlukan persetujuan manager.',
    );
  }
  const ordered = orderDiscount?.amount ?? 0;
  if (!isAmount(ordered) || ordered > afterLines + CENT) {
    throw new Error('Diskon order melebihi nilai belanja yang tersisa.');
  }
  // A member's discount is whole rupiah, also where a percentage has left a fraction of one.
  if (!isAmount(member) || member > Math.ceil(afterLines - ordered) + CENT) {
    throw new Error('Diskon member melebihi nilai belanja yang tersisa.');
  }
}

function hasManualDiscount(line: CartLine): line is CartLine & { discount: AppliedDiscount } {
  return line.discount?.source === 'manual';
}

/** Gives the discount back with its approver. One that lacks a needed approval meets the refusal, if any. */
async function approvalRule(userId: string) {
  const limits = discountLimits(await readSettings(DISCOUNT_LIMIT_KEYS));
  const own = ownApproval(await muatPelakuStaf(userId), holderOf('can_discount_bypass_approval'));
  return async (discount: AppliedDiscount, base: number, refusal?: string): Promise<AppliedDiscount> => {
    const isOver =
      isOverPercentLimit(discount.amount, base, limits) || isOverAmountLimit(discount.amount, limits);
    if (!isOver) return discount;
    if (own) return { ...discount, approved_by: discount.approved_by || own };
    if (!refusal) return discount;
    if (!discount.approved_by) throw new Error(refusal);
    await requirePermission(discount.approved_by, 'can_discount_bypass_approval');
    return discount;
  };
}

function assertTariffValid({ tax_rate, service_charge_rate, rounding_to }: Tables['outlets']): void {
  const isRate = (rate: number | null) => isAmount(rate ?? 0) && (rate ?? 0) <= 100;
  if (!isRate(tax_rate) || !isRate(service_charge_rate) || !isAmount(rounding_to ?? 0)) {
    throw new Error('Konfigurasi pajak, service charge, atau pembulatan outlet tidak valid.');
  }
}

type EnabledMethods = Readonly<Record<string, boolean>>;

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

async function assertMethodAllowed(request: CheckoutRequest, enabled: EnabledMethods): Promise<void> {
  const { method, bagian, proofImage } = request.payment;
  if (method === SPLIT_METHOD) return;
  if (enabled[method] !== true) throw new Error('Metode pembayaran ini tidak aktif pada outlet.');
  if (bagian?.length) throw new Error('Rincian bayar campuran hanya untuk cara bayar campuran.');
  if (method === 'saldo' && (request.tipAmount ?? 0) > 0) {
    throw new Error('Tip tidak bisa dibayar dengan saldo member.');
  }
  if (['qris', 'edc', 'transfer'].includes(method) && !proofImage) {
    throw new Error('Bukti pembayaran non-tunai wajib dilampirkan.');
  }
  await assertProviderValid(request.paymentMethodId, method);
}

async function assertProviderValid(providerId: string | null, method: string): Promise<void> {
  if (!providerId) return;
  const valid = await getFirst(
    'SELECT 1 FROM payment_methods WHERE id = ? AND is_active = 1 AND settlement_type = ?',
    [providerId, method],
  );
  if (!valid) throw new Error('Penyedia pembayaran tidak valid atau tidak sesuai jenis pembayaran.');
}

/** Compares what the screen showed with a fresh calculation, and gives the total back. */
function assertTotalsCurrent(request: CheckoutRequest, tariff: Tariff, member: number): number {
  const { items, totals, orderDiscount } = request;
  const amount = discountAmountOf(orderDiscount);
  const fresh = calculateOrderTotals(items, tariff, [{ amount }], member);
  const total = fresh.total + request.deliveryFee;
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

async function assertTender(
  request: CheckoutRequest,
  enabled: EnabledMethods,
  bill: number,
  tip: number,
): Promise<void> {
  const { method, cashTendered, changeAmount } = request.payment;
  if (method === SPLIT_METHOD) {
    await validateSplitTender(request, enabled, bill, tip);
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

async function validateSplitTender(
  { payment, deposit, paymentMethodId }: CheckoutRequest,
  enabled: EnabledMethods,
  bill: number,
  tip: number,
): Promise<void> {
  const parts = payment.bagian ?? [];
  const refusal = validateSplitPayments(parts, bill, tip, deposit);
  if (refusal) throw new Error(refusal);
  if (paymentMethodId) throw new Error('Penyedia pembayaran dipilih per bagian pada bayar campuran.');
  for (const part of parts) {
    const label = checkoutMethodLabel(part.metode);
    if (enabled[part.metode] !== true) throw new Error(`Cara bayar ${label} tidak aktif pada outlet.`);
    if (part.metode !== 'cash' && !part.bukti) {
      throw new Error(`Foto bukti bagian ${part.urutan} (${label}) wajib dilampirkan.`);
    }
    await assertProviderValid(part.payment_method_id, part.metode);
  }
  const cash = splitCashTotals(parts);
  const matches =
    isMoneyEqual(payment.cashTendered ?? 0, cash.diterima) &&
    isMoneyEqual(payment.changeAmount ?? 0, cash.kembalian);
  if (!matches) throw new Error('Perhitungan kembalian tidak valid.');
}

async function assertPromotionRunning(id: string, name: string): Promise<void> {
  const promotion = await getFirst<Tables['promotions']>('SELECT * FROM promotions WHERE id = ?', [id]);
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
