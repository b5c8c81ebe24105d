import { isSameName } from '@/lib/people/customer-rules';
import type { OrderTotals } from '@/lib/money/order-totals';
import { splitCashTotals, type PaymentPart } from '@/lib/money/split-payment';
import type { Approval } from '@/lib/people/approval';
import { newId } from '@/lib/uuid';
import type { CheckoutPayment } from '@/services/order/checkout-checks';
import type { ItemCancellation } from '@/services/order/item-cancellation';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { priceLevelApprover, type Cart } from '@/stores/cart.store';
import type { ReducedLine } from '@/pages/kasir/counter/CancelSavedItemsDialog';

export type PaymentKind = 'cash' | 'qris' | 'edc' | 'transfer' | 'credit';
export type PartWithProof = PaymentPart & { foto: Blob | null };

export interface Debtor {
  /** Of the list of customers; a typed name has none. */
  customerId: string | null;
  name: string;
  phone: string;
  due: string;
}

/** How the money comes. */
export interface PaymentInput {
  method: PaymentKind | 'split';
  /** The provider or account, where the outlet tells them apart. */
  namedId?: string | null;
  /** The owner who allowed a sale on account. */
  bonApprovedBy?: Approval | null;
  proof?: Blob | null;
  parts?: readonly PartWithProof[];
  cancellation?: ItemCancellation;
}

/** What is paid, as the screen showed it. */
export interface PayableBill {
  cart: Cart;
  outletId: string;
  userId: string;
  totals: OrderTotals;
  memberBase: number;
  deposit: number;
  tip: number;
  tippedId: string | null;
  deliveryFee: number;
  debtor: Debtor;
  /** Still to pay, with the tip. */
  toPay: number;
  received: number;
}

export interface PaidOrder {
  orderId: string;
  warning: string | null;
}

/** The stock doesn't allow the sale now. Nothing is wrong with the payment itself. */
export class StokDitolak extends Error {
  override readonly name = 'StokDitolak';
}

/** Stores the cart as a paid order, and empties it; or gives the saved lines whose removal needs a reason. */
export async function storePayment(
  bill: PayableBill,
  input: PaymentInput,
): Promise<PaidOrder | { reduced: readonly ReducedLine[] }> {
  const { cart, outletId, userId, totals, deliveryFee, debtor } = bill;
  const { items, orderType, tableId, currentOrderId } = cart;
  // Of whoever took the money, also when somebody else signs in before it is stored.
  const shiftId = useActiveShiftStore.getState().activeShift?.id ?? null;
  const orders = await import('@/services/order/order.service');
  if (currentOrderId && !input.cancellation) {
    const reduced = await orders.barangTersimpanYangDikurangi(currentOrderId, items);
    if (reduced.length > 0) return { reduced };
  }
  // Before the stock is claimed: a tablet without a code can't store the sale.
  const deviceCode = await orders.getDeviceCodeUntukOrder();
  const orderId = currentOrderId ?? newId();
  const common = {
    outletId,
    userId,
    shiftId,
    items,
    totals,
    orderDiscount: cart.orderDiscount,
    loyaltyDiscountAmount: totals.loyaltyDiscountAmount || null,
    loyaltyMemberId: cart.loyaltyInfo?.member.id ?? null,
    loyalty: cart.loyaltyInfo && {
      pointsBase: Math.max(0, bill.memberBase - totals.loyaltyDiscountAmount),
      isBirthdayClaim: cart.loyaltyInfo.isBirthday,
    },
    tipAmount: bill.tip || null,
    paymentMethodId: input.namedId ?? null,
    waiterId: bill.tippedId,
    payment: await withStoredProofs(input, bill),
    dpLayar: bill.deposit,
    customerId: cart.customerId,
    customerName: cart.customerName,
    customerPhone: cart.customerPhone,
    customerAddress: cart.customerAddress,
    notes: cart.notes,
    delivery: orderType === 'delivery' ? { partnerId: cart.deliveryPartnerId, fee: deliveryFee } : null,
    receivable: input.method === 'credit' ? receivableOf(debtor, cart) : null,
  };
  const sale = {
    reservationId: cart.reservationId,
    orderType,
    tableId,
    priceLevelId: cart.priceLevelId,
    priceLevelApprovedBy: priceLevelApprover(cart, userId),
    memberHarga: cart.memberHarga,
  };
  const { preparePayment } = await import('@/services/payment/cek-bayar.service');
  // Loaded before the sale is stored: nothing after that may make it look failed.
  const { logBonApproval } = await import('@/services/payment/bon-approval');
  const decision = await preparePayment({
    ...common,
    ...sale,
    items: [...items],
    deliveryFee,
    mitraId: common.delivery?.partnerId ?? null,
    orderId,
    notaLanjutanId: currentOrderId,
  });
  if (decision.keputusan === 'tolak') throw new StokDitolak(decision.pesan);
  if (currentOrderId) {
    const { sesuaikanMejaNota } = await import('@/services/floor/tables.service');
    await sesuaikanMejaNota(currentOrderId, orderType, tableId, userId);
    await orders.promoteOpenOrderToPaid({
      ...common,
      orderId,
      potonganDimuat: cart.potonganDimuat,
      pembatalan: input.cancellation,
    });
  } else {
    await orders.saveOrder({ ...common, ...sale, orderId, deviceCode });
  }
  if (input.method === 'credit' && input.bonApprovedBy) {
    const pelanggan = debtor.name.trim();
    const jumlah = bill.toPay - bill.tip;
    void logBonApproval({ userId, orderId, approvedBy: input.bonApprovedBy, pelanggan, jumlah });
  }
  cart.clearCart();
  return { orderId, warning: decision.keputusan === 'peringatan' ? decision.pesan : null };
}

function receivableOf(
  { customerId, name, phone, due }: Debtor,
  { customerName: buyer, customerPhone: buyersPhone }: Cart,
) {
  // Whoever pays for another guest can't be reached at that guest's number.
  const isBuyer = !buyer.trim() || isSameName(name, buyer);
  return {
    customerId,
    customerName: name,
    customerPhone: phone || (isBuyer ? buyersPhone : ''),
    dueDate: due || null,
    notes: '',
  };
}

/** Photos go into files first; the order keeps their paths. */
async function withStoredProofs(
  { method, proof, parts }: PaymentInput,
  { received, toPay }: PayableBill,
): Promise<CheckoutPayment> {
  const { saveProofPhoto } = await import('@/services/payment/payment-proof');
  const name = String(Date.now());
  if (method !== 'split') {
    const isCash = method === 'cash';
    return {
      method,
      cashTendered: isCash ? received : null,
      changeAmount: isCash ? received - toPay : null,
      proofImage: proof ? await saveProofPhoto(name, proof) : null,
    };
  }
  const bagian: PaymentPart[] = [];
  for (const { foto, ...part } of parts ?? []) {
    bagian.push({ ...part, bukti: foto ? await saveProofPhoto(`${name}-${part.urutan}`, foto) : null });
  }
  const cash = splitCashTotals(bagian);
  return {
    method,
    cashTendered: cash.diterima,
    changeAmount: cash.kembalian,
    proofImage: bagian.find(({ bukti }) => bukti)?.bukti ?? null,
    bagian,
  };
}
