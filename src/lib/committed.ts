/**
 * What has just been stored, for whoever has to follow it: printers, the drawer, the sync, coupons. Operations
 * tell it once, after their commit; nobody who listens can hold them up or make them fail.
 */
export type CommittedChange = OrderChange | CashChange;

export interface OrderChange {
  kind: OrderChangeKind;
  orderId: string;
  userId: string;
  /** Rupiah that went into the drawer with this change; less than 0 when it came out. */
  cash?: number;
  /** The other bill, where two are concerned: the one divided off, or the one that took the dishes. */
  otherOrderId?: string;
}

export type OrderChangeKind =
  /** Kept as an open bill, for the first time or with changes. */
  | 'saved'
  | 'paid'
  /** Never paid: the whole bill is called off. */
  | 'cancelled'
  /** Paid, and undone as a whole. */
  | 'voided'
  | 'refunded'
  | 'moved'
  | 'divided'
  | 'merged';

/** Money in the drawer that belongs to no order. */
export interface CashChange {
  kind: 'cash';
  userId: string;
  cash: number;
}

type Listener = (change: CommittedChange) => void;

const listeners = new Set<Listener>();

export function committed(change: CommittedChange): void {
  for (const listener of listeners) {
    try {
      listener(change);
    } catch (error) {
      console.error('[simpan] yang menyusul sebuah perubahan gagal', error);
    }
  }
}

/** Returns the way to stop listening. */
export function onCommitted(listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
