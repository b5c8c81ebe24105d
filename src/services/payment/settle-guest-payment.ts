import { readOutlet } from '@/db/current-outlet';
import { query } from '@/db/database';
import { readSettings } from '@/db/settings';
import { amountDue } from '@/lib/money/order-totals';
import { guestPaymentAmount, type PembayaranTamu } from '@/lib/order/guest-payment';
import { guestPaymentProof } from '@/lib/order/guest-payment-proof';
import { withDiscountsAllowed } from '@/lib/order/discount';
import type { Approval } from '@/lib/people/approval';
import { requireGuestPaymentRight } from '@/services/accounts/rights/payment';
import { notaTerpisahBill, satukanTagihan } from '@/services/bills/bill-orders';
import { holdOrder } from '@/services/bills/take-over';
import { cartTotals } from '@/services/order/bill/cart-content';
import { isHeldElsewhere } from '@/services/order/ground/order-holder';
import { resolvePaymentShift } from '@/services/order/ground/payment-shift';
import { belumLunas, getOrderOrFail } from '@/services/order/ground/order-row';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { promoteOpenOrderToPaid } from '@/services/order/pay/pay-bill';
import { PesananMenyusul } from '@/services/order/ground/refusals';
import { KeranjangNotaBasi } from '@/services/order/bill/stale-cart';
import { assessGuestPayment, PESAN_BILL_DI_KASIR } from './assess-guest-payment';
import { preparePayment } from './cek-bayar.service';
import { acceptanceStatement, claimGuestPayment } from './guest-payment-decisions';

export interface GuestSettler {
  userId: string;
  /** Whose drawer the sale belongs to. */
  shiftId: string | null;
  /** The bill in the cashier's cart, which may be opened or closed meanwhile. */
  orderInCart: () => string | null;
  /** Whoever has allowed the bill's discounts as they are now. */
  approvedBy?: Approval | null;
  /** Somebody has asked for it. By itself, no tablet takes a bill from the one that may have it open. */
  takesOver: boolean;
}

export type GuestSettlement =
  | { ok: true; orderId: string }
  /** With what the bill comes to here, where that is known. */
  | { ok: false; alasan: string; tagihan?: number };

/**
 * Pays the guest's bill with the money that he has sent. The payment is claimed only once nothing but the server
 * can refuse it: a tablet that couldn't settle it would keep it from the one that can.
 */
export async function settleBillFromGuestPayment(
  payment: PembayaranTamu,
  settler: GuestSettler,
): Promise<GuestSettlement> {
  const { userId, shiftId, orderInCart, approvedBy } = settler;
  await requireGuestPaymentRight(userId);
  const judged = await assessGuestPayment(payment, orderInCart());
  if (judged.jenis !== 'siap') return refused(judged.alasan);
  if (!shiftId) await assertMayDoWithoutShift();
  let [orderId = ''] = judged.orderIds;
  const isDivided = judged.orderIds.length > 1;
  if (isDivided) {
    // What is one order now can't be taken apart again for another tablet.
    await claimGuestPayment(payment.id, userId);
    orderId = await satukanTagihan(orderId, userId);
    if ((await notaTerpisahBill(orderId)).length > 0) {
      return refused('Sebagian nota bill ini tidak bisa disatukan. Bayar lewat layar bayar.');
    }
  }
  const order = await getOrderOrFail(orderId);
  if (!belumLunas(order.status)) return refused('Bill ini sudah tidak terbuka.');
  const outlet = await readOutlet(order.outlet_id);
  if (!outlet) return refused('Pengaturan outlet tidak ditemukan di tablet.');

  const bill = await resumeOrderToCart(orderId);
  const totals = cartTotals(bill, outlet);
  const tagihan = amountDue({ total: totals.total, deposit_amount: order.deposit_amount });
  if (tagihan !== guestPaymentAmount(payment)) {
    return refused('Tagihan di tablet tidak sama dengan uang tamu.', tagihan);
  }
  if (settler.takesOver && (await isHeldElsewhere(query, orderId))) {
    await holdOrder(orderId, 'money');
    // Its latest version has come with it.
    return settleBillFromGuestPayment(payment, settler);
  }
  const sale = {
    orderId,
    userId,
    shiftId,
    ...(approvedBy
      ? withDiscountsAllowed(bill, approvedBy)
      : { items: bill.items, orderDiscount: bill.orderDiscount }),
    totals,
    potonganDimuat: bill.potonganDimuat,
    savedBill: bill,
    loyaltyDiscountAmount: totals.loyaltyDiscountAmount,
    loyaltyMemberId: bill.loyaltyMemberId,
    delivery: { partnerId: bill.deliveryPartnerId, fee: bill.deliveryFee },
    dpLayar: order.deposit_amount,
    byGuest: true,
    payment: {
      method: 'qris',
      cashTendered: null,
      changeAmount: null,
      proofImage: guestPaymentProof(payment),
    },
  } as const;
  const decision = await preparePayment(sale);
  if (decision.keputusan === 'tolak') return refused(decision.pesan, tagihan);
  if (!isDivided) await claimGuestPayment(payment.id, userId);
  // Whoever has opened it is about to take its money.
  if (orderInCart() === orderId) return refused(PESAN_BILL_DI_KASIR);
  // An app that ends right after the payment must still know whose it was, and one that ends before it must not.
  const alongside = [acceptanceStatement(payment.id, orderId)];
  try {
    await promoteOpenOrderToPaid({ ...sale, alongside });
  } catch (error) {
    const hasChanged = error instanceof PesananMenyusul || error instanceof KeranjangNotaBasi;
    if (hasChanged) return refused('Isi bill ini baru saja berubah. Periksa tagihannya.');
    throw error;
  }
  return { ok: true, orderId };
}

async function assertMayDoWithoutShift(): Promise<void> {
  resolvePaymentShift({ settings: await readSettings(['shift_required']), shift: null }, null, null);
}

function refused(alasan: string, tagihan?: number): GuestSettlement {
  return { ok: false, alasan, tagihan };
}
