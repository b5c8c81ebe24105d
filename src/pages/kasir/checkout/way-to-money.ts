import { messageOf } from '@/lib/message-of';
import { SPLIT_METHOD } from '@/lib/money/payment-methods';
import type { GuestMoneyWay } from '@/lib/order/guest-payment';
import type { Approval, WithApproval } from '@/lib/people/approval';
import { hearNewsFirst } from '@/services/central/hear-news';
import type { ItemCancellation } from '@/services/order/bill/item-cancellation';
import { PerluPembatalanBarang, type CancelledLine } from '@/services/order/ground/refusals';
import { paidInParts } from '@/services/payment/paid-in-parts';
import { guestMoneyAdvice, readGuestMoney, type GuestMoney } from '@/services/payment/guest-money';
import {
  askBeforeCharging,
  type Agreed,
  type PaymentInput,
  type ShownBill,
} from '@/services/payment/process-payment';
import { whileStoringCart } from '@/stores/cart-storing';
import { useCartStore, type Cart } from '@/stores/cart.store';
import { hearGuestPayments } from '@/stores/guest-payments';
import { useBayarTamuStore } from '@/stores/guest-payments.store';
import { hasUnsavedChanges } from '@/stores/unsaved-changes';
import { createBillWatch, type BillDoubt } from './bill-watch';
import { isChargedTwice, type Charge } from './charged-twice';
import { BillIsOver, refusedAfterPayment } from './refused-after-payment';

/** The bill with its amounts, as the cashier saw it when tapping. */
export type BillOnScreen = Omit<ShownBill, 'cart'>;

/** How the bill is about to be charged. */
interface Charging {
  by: Charge;
  namedId: string | null;
  bill: BillOnScreen;
  /** What has come from guests' phones may be one part of the payment, or all of it. */
  mayMix: boolean;
  mayTakeQris: boolean;
  /** The payments that the cashier has said to be this very money. */
  counted: readonly string[];
}

/** What people are asked before guests are charged for what has come from their phones. */
export interface GuestMoneyQuestion {
  /** What has come, and what is left of the bill or goes back. */
  text: string;
  wayOn: GuestMoneyWay | null;
  by: Charge;
  toPay: number;
  left: number;
}

/**
 * Whoever stands at the till, for what only they can say. Null is no answer: they went back, or the next question has
 * come.
 */
export interface Till {
  /** They haven't left the checkout. */
  isThere: () => boolean;
  tell: (message: string) => void;
  /** What has changed of the bill is on the screen, to be looked at before any money is taken. */
  showChanges: () => void;
  answerDoubt: (doubt: BillDoubt & { is: 'news' }) => Promise<{ reason: string | null } | 'again' | null>;
  answerGuestMoney: (question: GuestMoneyQuestion) => Promise<'wayOn' | 'charge' | null>;
  sayWhyTakenOff: (lines: readonly CancelledLine[]) => Promise<ItemCancellation | null>;
  /** An owner allows a sale on account, where the outlet wants that. */
  allowDebt: () => Promise<{ bonApprovedBy: Approval | null } | null>;
  withApproval: WithApproval;
}

/** Nothing speaks against the payment: the guest may be asked for the money. */
export interface Charged {
  by: Charge | GuestMoneyWay;
  /** What has come already, where it pays the bill or a part of it. */
  money?: GuestMoney;
  /** It may be that very money. */
  isFromPhone: boolean;
  agreed: Agreed;
}

/**
 * The way to the money, the same whatever a bill is paid by: what others have done to it, what has come from phones, and
 * what people have to allow. Only then is the guest asked for money, and whatever comes after that is stored.
 */
export function createWayToMoney() {
  const watch = createBillWatch();
  /** What the cashier knows better. */
  const overruled = new Set<string>();

  /** 1. The others' news, the server's answer, then the bill is this tablet's. */
  const hearNews = async (till: Till): Promise<boolean> => {
    const { savedBill, orderDiscount, loyaltyInfo } = useCartStore.getState();
    const isSameBill = () => till.isThere() && useCartStore.getState().savedBill === savedBill;
    if (!savedBill) {
      // What may be given once only may just have been given at another tablet.
      if (orderDiscount?.voucher_id || loyaltyInfo?.isBirthday) await hearNewsFirst();
      return isSameBill();
    }
    const [doubt] = await Promise.all([watch.hear(savedBill.orderId), hearGuestPayments()]);
    if (!isSameBill()) return false;
    if (doubt?.is === 'refusal') till.tell(doubt.why);
    if (doubt?.is === 'refusal') return false;
    if (doubt) {
      const answer = await till.answerDoubt(doubt);
      if (answer === 'again') return hearNews(till);
      if (!answer || doubt.isOver) return false;
      watch.accept(doubt.news, answer.reason);
    }
    const changed = await watch.readChanges();
    if (!isSameBill()) return false;
    if (typeof changed === 'string') till.tell(changed);
    else if (changed) {
      useCartStore.getState().takeNews(changed);
      till.showChanges();
    }
    return changed === null;
  };

  /** 2. Nobody pays again what has come from a phone. */
  const countGuestMoney = async (
    { by, bill: { toPay }, mayMix, mayTakeQris, counted }: Charging,
    till: Till,
  ): Promise<Omit<Charged, 'agreed'> | null> => {
    const charged = { by, isFromPhone: false };
    const { currentOrderId: orderId } = useCartStore.getState();
    const { daftar } = useBayarTamuStore.getState();
    if (!orderId || daftar.length === 0) return charged;
    const money = await readGuestMoney(orderId, daftar);
    if (!money) return charged;
    const { text, wayOn, left } = adviceOn(money, { toPay, mayMix, mayTakeQris });
    if (wayOn === 'campuran' && by === 'campuran') return { by, money, isFromPhone: true };
    if (!isChargedTwice(money, toPay, by, wayOn, counted)) return { by, isFromPhone: wayOn === 'qris' };
    if (overruled.has(text)) return charged;
    const answer = await till.answerGuestMoney({ text, wayOn, by, toPay, left });
    if (answer === 'wayOn' && wayOn) {
      // A card settles the bill as it is saved.
      const isUnsaved = wayOn === 'kartu' && hasUnsavedChanges(useCartStore.getState());
      return { by: isUnsaved ? 'qris' : wayOn, money, isFromPhone: true };
    }
    if (answer === 'charge') overruled.add(text);
    return answer && charged;
  };

  /** Guests have paid parts of it: only a bill that is over stops that. */
  const isStillDue = async (till: Till): Promise<boolean> => {
    const { savedBill } = useCartStore.getState();
    if (!savedBill) return true;
    const heard = watch.hear(savedBill.orderId);
    // Whoever goes on meanwhile begins the next sale once this one is paid: its first dish would close what tells the change.
    await whileStoringCart(() => heard);
    const doubt = await heard;
    if (doubt?.is !== 'news' || doubt.news.jenis !== 'final') return true;
    const answer = await till.answerDoubt(doubt);
    if (!till.isThere()) throw new BillIsOver(doubt.news);
    if (!answer || answer === 'again' || doubt.isOver) return false;
    watch.accept(doubt.news, answer.reason);
    return true;
  };

  /** 3. Rights, PINs, why dishes were taken off, and the stock. */
  const agree = async (
    bill: BillOnScreen,
    input: PaymentInput,
    till: Till,
    paid?: Cart,
  ): Promise<Agreed | null> => {
    const allowed = input.method === 'credit' ? await till.allowDebt() : {};
    const ask = (given: PaymentInput) => askBeforeCharging(withCart(bill, paid), given);
    return allowed && answering(till, { ...input, ...allowed }, ask);
  };

  const agreeOn = async (
    { by, money }: Omit<Charged, 'agreed'>,
    { bill, namedId, counted }: Charging,
    till: Till,
  ): Promise<Agreed | null> => {
    // Cash is in hand: what refuses it is asked as it is stored. A guest's card has checks of its own.
    if (by === 'cash' || by === 'kartu') return {};
    const method = by === 'campuran' || by === 'bagi-rata' ? SPLIT_METHOD : by;
    const guestPayments = money?.payments.map(({ id }) => id) ?? (by === 'qris' ? counted : []);
    const isNamed = !money && method !== SPLIT_METHOD;
    return agree(bill, { method, namedId: isNamed ? namedId : null, guestPayments }, till);
  };

  return {
    watch,
    /** All that may refuse the payment, before the guest is asked for it. Null where something does, or nobody answers. */
    charge: async (charging: Charging, till: Till): Promise<Charged | null> => {
      try {
        const charged = (await hearNews(till)) ? await countGuestMoney(charging, till) : null;
        const agreed = charged && (await agreeOn(charged, charging, till));
        if (!agreed) assertStillThere(till);
        return agreed && { ...charged, agreed };
      } catch (failure) {
        till.tell(messageOf(failure));
        return null;
      }
    },

    /**
     * Stores the payment. Whoever has paid by then is asked nothing any more: `agreed` is what was said before. Null where
     * a first attempt was refused; then everything is asked anew, with the money there. Tells whether it is paid.
     */
    pay: async (
      bill: BillOnScreen,
      { agreed, ...input }: PaymentInput & { agreed: Agreed | null },
      till: Till,
      store: (shown: ShownBill, input: PaymentInput) => Promise<boolean>,
    ): Promise<boolean> => {
      const paid = useCartStore.getState();
      const storeNow = (given: PaymentInput) =>
        store(withCart(bill, paid), given.parts ? { ...given, ...paidInParts(given.parts) } : given);
      const payNow = async () => {
        if (input.method === 'cash') return (await answering(till, input, storeNow)) ?? false;
        if ((input.parts || !agreed) && !(await isStillDue(till))) return false;
        const said = agreed ?? (await agree(bill, input, till, paid));
        return said !== null && (await storeNow({ ...input, ...said }));
      };
      try {
        const isPaid = await payNow();
        if (!isPaid) assertStillThere(till);
        return isPaid;
      } catch (failure) {
        const hasPaid = Boolean(input.proof ?? input.parts);
        till.tell(
          hasPaid
            ? await refusedAfterPayment(failure, watch, withCart(bill, paid), input)
            : messageOf(failure),
        );
        return false;
      }
    },
  };
}

/** An open question ends with its screen. Whoever has gone on to the next one would take the bill for paid. */
function assertStillThere(till: Till): void {
  if (!till.isThere()) throw new Error('Layar bayar ditutup saat bill masih diperiksa.');
}

/** Whoever leaves empties the cart: what their guests have paid for is still `paid`. */
function withCart(bill: BillOnScreen, paid = useCartStore.getState()): ShownBill {
  const cart = useCartStore.getState();
  return { ...bill, cart: cart.saleId === paid.saleId ? cart : paid };
}

/** What is left of the bill or goes back once the guests' payments are counted, and how the checkout goes on. */
export function adviceOn(
  money: GuestMoney,
  { toPay, mayMix, mayTakeQris }: { toPay: number; mayMix: boolean; mayTakeQris: boolean },
) {
  const { wayOn, ...advice } = guestMoneyAdvice(money, toPay, mayMix);
  return { ...advice, wayOn: wayOn === 'qris' && !mayTakeQris ? null : wayOn };
}

/** What wants a superior's PIN, or a reason for dishes that were taken off, is repeated with it. */
async function answering<Result>(
  till: Till,
  input: PaymentInput,
  act: (input: PaymentInput) => Promise<Result>,
): Promise<Result | null> {
  try {
    return await till.withApproval((approvedBy) => {
      if (approvedBy) useCartStore.getState().approveDiscounts(approvedBy);
      return act(input);
    });
  } catch (failure) {
    if (!(failure instanceof PerluPembatalanBarang)) throw failure;
    const cancellation = await till.sayWhyTakenOff(failure.barang);
    return cancellation && answering(till, { ...input, cancellation }, act);
  }
}
