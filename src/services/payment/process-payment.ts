import { isSameName } from '@/lib/people/customer-rules';
import type { OrderTotals } from '@/lib/money/order-totals';
import { SPLIT_METHOD, type PaymentMethod } from '@/lib/money/payment-methods';
import { equalSplitNote, splitCashTotals, type PaymentPart } from '@/lib/money/split-payment';
import type { Approval } from '@/lib/people/approval';
import { createAnswers } from '@/db/answers';
import { currentMemberId } from '@/services/customers/loyalty-members';
import type { MemberBenefits } from '@/services/customers/member-benefits';
import { withEntriesOfBill } from '@/services/order/bill/bill-entries';
import { newOrderOf, type CartContent } from '@/services/order/bill/cart-content';
import type { CheckoutPayment } from '@/services/order/pay/checkout-checks';
import { assertNothingTakenOff, type ItemCancellation } from '@/services/order/bill/item-cancellation';
import { promoteOpenOrderToPaid } from '@/services/order/pay/pay-bill';
import type { PayableSale } from '@/services/order/pay/payment-check';
import type { PaymentTerms } from '@/services/order/pay/payment-terms';
import { PesananMenyusul, StokDitolak } from '@/services/order/ground/refusals';
import { leaveLaterDishes } from '@/services/bills/later-dishes';
import { holdOrder } from '@/services/bills/take-over';
import { saveOrder } from '@/services/order/pay/save-paid';
import { payFromBalance, type BalanceChoice } from './balance-payment';
import { logBonApproval } from './bon-approval';
import { preparePayment } from './cek-bayar.service';
import { saveProofPhoto } from './payment-proof';

export type PartWithProof = PaymentPart & { foto: Blob | null } & Pick<PaymentInput, 'hasCome'>;

export interface EnteredDebtor {
  /** Of the list of customers; a typed name has none. */
  customerId: string | null;
  name: string;
  phone: string;
  due: string;
}

/** How the money comes. */
export interface PaymentInput {
  method: PaymentMethod;
  /** The provider or account, where the outlet tells them apart. */
  namedId?: string | null;
  /** The owner who allowed a sale on account. */
  bonApprovedBy?: Approval | null;
  proof?: Blob | null;
  /** By phone or in a partner's app: it was never taken here, and nobody gives it back here. */
  hasCome?: boolean;
  /** In hand, when it is cash. */
  received?: number;
  parts?: readonly PartWithProof[];
  /** Whose balance pays. */
  balance?: BalanceChoice;
  /** Payments that guests have made by phone, as far as the cashier has said that they are this money. */
  guestPayments?: readonly string[];
  cancellation?: ItemCancellation;
  /** What was said of the stock before the guest paid; undefined where that is still to be asked. */
  warning?: string | null;
}

/** What the payment brings along once nothing has refused it. */
export type Agreed = Pick<PaymentInput, 'warning' | 'cancellation' | 'guestPayments' | 'bonApprovedBy'>;

/** What is paid, as the screen showed it. */
export interface ShownBill {
  cart: CartContent & { splitCount: number; loyaltyInfo: MemberBenefits | null };
  outletId: string;
  userId: string;
  /** Of whoever took the money, also when somebody else signs in before it is stored. */
  shiftId: string | null;
  totals: OrderTotals;
  deposit: number;
  tip: number;
  tippedId: string | null;
  debtor: EnteredDebtor;
  /** Still to pay, with the tip. */
  toPay: number;
}

export interface PaidOrder {
  orderId: string;
  /** Told beside the paid order; the sale itself stands. */
  warning: string | null;
}

/** All that could refuse the payment, before a code or a card is shown: afterwards the guest's money is gone. */
export async function askBeforeCharging(shown: ShownBill, input: PaymentInput): Promise<Agreed> {
  const warning = await stockWarning(await readSale(shown, input, true));
  const { cancellation, guestPayments, bonApprovedBy } = input;
  return { warning, cancellation, guestPayments, bonApprovedBy };
}

/**
 * Takes the money for a cart, a new sale's or a saved bill's. Whatever refuses it leaves everything as it was. Ends
 * when the stock has moved, too. `onStored` hears of the paid order before that; the printers and the drawer wait for it.
 */
export async function processPayment(
  shown: ShownBill,
  input: PaymentInput,
  onStored?: (paid: PaidOrder) => Promise<void>,
): Promise<PaidOrder> {
  const { cart } = shown;
  // Another tablet may have opened it while the guest was paying.
  if (cart.currentOrderId) await holdOrder(cart.currentOrderId, 'money');
  const sale = await readSale(shown, input);
  const paid: PaidOrder = { orderId: sale.orderId, warning: input.warning ?? null };
  const tellStored = async () => onStored?.(paid);
  try {
    if (input.warning === undefined) paid.warning = await stockWarning(sale);
    if (!('potonganDimuat' in sale)) await saveOrder(sale, tellStored);
    else if (input.balance) await payFromBalance(sale, input.balance);
    else await promoteOpenOrderToPaid(sale, tellStored);
  } catch (failure) {
    const later = failure instanceof PesananMenyusul && (await leaveLaterDishes(cart, shown.userId));
    if (!later) throw failure;
    const told = (one: PaidOrder) => ({ ...one, warning: [later, one.warning].filter(Boolean).join(' ') });
    return told(await processPayment(shown, input, async (one) => onStored?.(told(one))));
  }
  if (input.method === 'credit' && input.bonApprovedBy) {
    const pelanggan = shown.debtor.name.trim();
    const jumlah = shown.toPay - shown.tip;
    const { orderId, userId } = sale;
    void logBonApproval({ userId, orderId, approvedBy: input.bonApprovedBy, pelanggan, jumlah });
  }
  return paid;
}

async function stockWarning(sale: PayableSale): Promise<string | null> {
  const decision = await preparePayment(sale);
  if (decision.keputusan === 'tolak') throw new StokDitolak(decision.pesan);
  return decision.keputusan === 'peringatan' ? decision.pesan : null;
}

async function readSale(shown: ShownBill, input: PaymentInput, isToCome = false) {
  const bill = { ...shown, cart: await withEntriesOfBill(shown.cart) };
  const { cart, outletId, userId } = bill;
  const { currentOrderId: billId } = cart;
  // Before any photo is stored.
  if (billId && !input.cancellation) await assertNothingTakenOff(billId, cart);
  const order = newOrderOf(cart, userId);
  const notes = [cart.notes, equalSplitNote(cart.splitCount)].filter(Boolean).join(' · ');
  const paid = await paymentTerms(bill, input);
  const payment = { ...paid.payment, isToCome };
  const terms = { ...order, ...paid, payment, notes, answers: createAnswers() };
  return billId
    ? {
        ...terms,
        orderId: billId,
        potonganDimuat: cart.potonganDimuat,
        savedBill: cart.savedBill,
        pembatalan: input.cancellation,
        guestPayments: input.guestPayments,
      }
    : { ...terms, orderId: cart.saleId, outletId };
}

async function paymentTerms(bill: ShownBill, input: PaymentInput) {
  const { cart, userId, shiftId, totals } = bill;
  const { items, orderDiscount, customerId, orderType, loyaltyInfo: member } = cart;
  const memberDiscount = totals.loyaltyDiscountAmount;
  return {
    userId,
    shiftId,
    items,
    totals,
    orderDiscount,
    customerId,
    payment: await withStoredProofs(input, bill),
    dpLayar: bill.deposit,
    loyaltyDiscountAmount: memberDiscount || null,
    loyaltyMemberId: member ? await currentMemberId(member.member) : cart.loyaltyMemberId,
    loyalty: {
      pointsBase: Math.max(0, totals.subtotal - totals.discountAmount - memberDiscount),
      // The year's one birthday discount isn't spent on a sale from which it takes nothing.
      isBirthdayClaim: member?.isBirthday === true && memberDiscount > 0,
    },
    tipAmount: bill.tip || null,
    paymentMethodId: input.namedId ?? null,
    waiterId: bill.tippedId,
    delivery: {
      partnerId: orderType === 'delivery' ? cart.deliveryPartnerId : null,
      fee: cart.deliveryFee,
    },
    receivable: input.method === 'credit' ? receivableOf(bill, input.bonApprovedBy) : null,
  } satisfies PaymentTerms;
}

function receivableOf(
  { debtor, cart }: ShownBill,
  approvedBy: Approval | null | undefined,
): PaymentTerms['receivable'] {
  const { customerId, name, phone, due } = debtor;
  const { customerName: buyer, customerPhone: buyersPhone } = cart;
  // Whoever pays for another guest can't be reached at that guest's number.
  const isBuyer = !buyer.trim() || isSameName(name, buyer);
  return {
    customerId,
    customerName: name,
    customerPhone: phone || (isBuyer ? buyersPhone : ''),
    dueDate: due || null,
    notes: '',
    approvedBy,
  };
}

/** Photos go into files first; the order keeps their paths. */
async function withStoredProofs(
  { method, proof, parts, received = 0 }: PaymentInput,
  { toPay }: ShownBill,
): Promise<CheckoutPayment> {
  const name = String(Date.now());
  if (method !== SPLIT_METHOD) {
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
