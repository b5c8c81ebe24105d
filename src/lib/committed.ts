import type { CashEventReason } from './cash/laci-uang';
import { createListeners } from './listeners';
import type { PaymentMethod } from './money/payment-methods';

/**
 * What has just been stored, for whoever has to follow it: printers, the drawer, the sync, coupons. Operations
 * tell it once, after their commit; nobody who listens can hold them up or make them fail.
 */
export type CommittedChange = BillChange | OrderPaid | MoneyReturned | CashChange | ReservationChange;

interface OrderChange {
  orderId: string;
  userId: string;
}

/** An order that nobody has paid yet. */
export interface BillChange extends OrderChange {
  /** `saved`: kept for the first time, or with changes. `cancelled`: called off as a whole. */
  kind: 'saved' | 'cancelled' | 'moved' | 'divided' | 'merged';
  /** The other bill, where two are concerned: the one divided off, or the one that took the dishes. */
  otherOrderId?: string;
  /** Where only some dishes went to the other bill: the one that they were on. */
  dishesFrom?: string;
}

export interface OrderPaid extends OrderChange, MovedMoney {
  kind: 'paid';
  /** The guest has paid by phone: nobody stands at the checkout for it. */
  byGuest?: boolean;
  /** Made by phone, through a provider, and counted at the checkout as this money. */
  guestPayments?: readonly string[];
}

export interface MoneyReturned extends OrderChange, MovedMoney {
  /** `returned`: some of its goods came back; the rest stays sold. */
  kind: 'voided' | 'refunded' | 'returned';
}

export interface MovedMoney {
  outletId: string;
  /** Whose drawer the cash goes through. */
  shiftId: string | null;
  /** Every way that the money took, without the tip; what is on account or comes from a balance too. */
  money: readonly { method: PaymentMethod; amount: number }[];
}

/** Money that came or went without an order being paid or undone. */
export interface CashChange extends MovedMoney {
  kind: 'cash';
  userId: string;
  reason: Exclude<CashEventReason, 'bayar_tunai' | 'refund_tunai'>;
  /** What the drawer's log says of it: "Biaya: es batu". */
  note: string;
}

/** A table or dishes booked, changed or called off, without cash. */
export interface ReservationChange {
  kind: 'reservation';
  reservationId: string;
  userId: string;
}

const listeners = createListeners<CommittedChange>('[simpan] yang menyusul sebuah perubahan gagal');

export const committed = listeners.tell;
/** Returns the way to stop listening. */
export const onCommitted = listeners.add;
