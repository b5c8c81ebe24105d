import type { AppliedDiscount, CartLine } from '@/lib/order/cart-line';
import type { OrderType } from '@/lib/order/order-values';
import type { OrderTotals } from '@/lib/money/order-totals';
import type { Answers } from '@/db/answers';
import type { Query } from '@/db/database';
import type { Approval } from '@/lib/people/approval';
import { assertMayGiveCredit, assertMayTakePayment } from '@/services/accounts/rights/payment';
import { readPointFacts, type PointFacts } from '@/services/customers/loyalty-points';
import { assertDpUnchanged, validateCheckout, type CheckoutPayment } from './checkout-checks';
import type { BillContent } from '@/services/order/price/price-bill';
import { resolvePaymentShift } from '@/services/order/ground/payment-shift';
import {
  readSale,
  type SaleFacts,
  type SaleSettings,
  type SaleSubject,
} from '@/services/order/ground/sale-facts';
import { assertDeliveryPartnerRules } from '@/services/order/price/sale-rules';
import type { StoredBill } from '@/services/order/ground/stored-bill';

/** Another tablet may have given it since the member was looked up. */
const PESAN_ULANG_TAHUN_DIPAKAI =
  'Diskon ulang tahun member ini sudah dipakai. Lepas membernya, lalu cek lagi supaya diskonnya benar.';

/** What a payment brings, of a new sale and of a saved bill alike. */
export interface PaymentTerms {
  userId: string;
  shiftId: string | null;
  payment: CheckoutPayment;
  items: readonly CartLine[];
  /** As the checkout showed them; the total includes the delivery fee. */
  totals: OrderTotals;
  orderDiscount: AppliedDiscount | null;
  /** What the checkout showed as paid beforehand. */
  dpLayar?: number | null;
  loyaltyDiscountAmount?: number | null;
  tipAmount?: number | null;
  paymentMethodId?: string | null;
  waiterId?: string | null;
  loyaltyMemberId?: string | null;
  loyalty?: LoyaltyCredit | null;
  delivery?: { partnerId: string | null; fee: number } | null;
  receivable?: ReceivableRequest | null;
  customerId?: string | null;
  /** What the checks before the payment have read serves the payment, too. */
  answers?: Answers;
}

export interface LoyaltyCredit {
  /** The amount that earns points. */
  pointsBase: number;
  isBirthdayClaim: boolean;
}

export interface ReceivableRequest {
  customerId: string | null;
  customerName: string;
  customerPhone: string;
  /** YYYY-MM-DD. */
  dueDate: string | null;
  notes: string;
  /** The owner who allowed it. */
  approvedBy?: Approval | null;
}

export interface PaymentFacts extends SaleFacts {
  /** Of the member who earns points with it. */
  points: PointFacts | null;
}

export async function readPayment(
  read: Query,
  terms: PaymentTerms,
  sale: Omit<SaleSubject, 'items' | 'orderDiscount' | 'customers'> & { orderId: string },
): Promise<PaymentFacts> {
  const { items, orderDiscount, loyaltyMemberId: memberId } = terms;
  const { orderId, outletId } = sale;
  const customers = [terms.customerId, terms.receivable?.customerId];
  const people = [...sale.people, terms.receivable?.approvedBy];
  const [facts, points] = await Promise.all([
    readSale(read, { ...sale, items, orderDiscount, customers, people }),
    memberId && terms.loyalty ? readPointFacts(read, { memberId, orderId, outletId: outletId ?? '' }) : null,
  ]);
  return { ...facts, points };
}

/** The order as it is being paid. */
export interface PaidAs {
  outletId: string;
  orderType: OrderType;
  priceLevelId: string | null;
  partnerId: string | null;
  savedPartnerId?: string | null;
  deposit: number;
}

/** All that could refuse the payment of a new sale or a saved bill. Gives the cart as it is to be stored. */
export function judgePayment(
  facts: PaymentFacts,
  bill: StoredBill | null,
  terms: PaymentTerms,
  order: PaidAs,
): BillContent & { shiftId: string | null } {
  const { settings, outlet, person } = facts;
  assertDeviceTakesPayments(settings);
  assertMayTakePayment(person(terms.userId));
  if (terms.payment.method === 'credit') {
    assertMayGiveCredit(outlet, [person(terms.userId), person(terms.receivable?.approvedBy)]);
  }
  const shiftId = resolvePaymentShift(facts, terms.shiftId, order.outletId);
  assertDpUnchanged(order.deposit, terms.dpLayar);
  if (terms.loyalty?.isBirthdayClaim && facts.points?.hasClaimed) throw new Error(PESAN_ULANG_TAHUN_DIPAKAI);
  assertDeliveryPartnerRules(facts, {
    ...order,
    partnerId: order.orderType === 'delivery' ? order.partnerId : null,
    paymentMethodId: terms.paymentMethodId,
    atPayment: true,
  });
  const cart = validateCheckout(facts, bill, {
    userId: terms.userId,
    items: terms.items,
    totals: terms.totals,
    orderDiscount: terms.orderDiscount,
    loyaltyDiscountAmount: terms.loyaltyDiscountAmount ?? 0,
    tipAmount: terms.tipAmount ?? 0,
    deliveryFee: terms.delivery?.fee ?? 0,
    payment: terms.payment,
    paymentMethodId: terms.paymentMethodId ?? null,
    deposit: order.deposit,
  });
  return { ...cart, shiftId };
}

const STATION_NAMES: Readonly<Record<string, string>> = { bar: 'Bar', dapur: 'Dapur' };

/** The central server takes no payments from the screens of a bar or kitchen. */
export function assertDeviceTakesPayments({ device_kind, device_id }: SaleSettings): void {
  const station = STATION_NAMES[device_kind ?? ''];
  if (!device_id || !station) return;
  throw new Error(
    `Perangkat ini terdaftar sebagai ${station}, dan pusat tidak menerima pembayaran dari perangkat ${station}. Pembayaran di sini tidak akan tercatat. Terima pembayarannya di perangkat Kasir atau Pelayan.`,
  );
}
