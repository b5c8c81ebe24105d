/** Every way to pay, in the order of lists and sums, and what it is called on each occasion. */
const METHODS = {
  cash: { label: 'Tunai', atCheckout: 'Tunai', inSummary: 'Cash' },
  qris: { label: 'QRIS', atCheckout: 'QRIS', inSummary: 'QRIS' },
  edc: { label: 'EDC/Kartu', atCheckout: 'Kartu (EDC)', inSummary: 'EDC' },
  transfer: { label: 'Transfer', atCheckout: 'Transfer', inSummary: 'Transfer' },
  credit: { label: 'Bon / Piutang', atCheckout: 'Bon (Piutang)', inSummary: 'Bon / Piutang' },
  saldo: { label: 'Saldo Member', atCheckout: 'Saldo Member', inSummary: 'Saldo member' },
} as const;

/** How money comes in. */
export type PaymentKind = keyof typeof METHODS;
/** One order settled by several payments carries this instead of a kind. */
export const SPLIT_METHOD = 'split';
export type PaymentMethod = PaymentKind | typeof SPLIT_METHOD;

/** Whether money lies in the drawer is accounting, not a choice: people only add names below these. */
export const SETTLEMENT_TYPES = [
  'cash',
  'qris',
  'edc',
  'transfer',
  'credit',
] as const satisfies readonly PaymentKind[];
export type SettlementType = (typeof SETTLEMENT_TYPES)[number];

export const PAYMENT_KIND_ORDER = Object.keys(METHODS) as readonly PaymentKind[];

export function isPaymentKind(kind: unknown): kind is PaymentKind {
  return typeof kind === 'string' && Object.hasOwn(METHODS, kind);
}

/** On an order and wherever one reads about it. */
export function paymentMethodLabel(method: string | null | undefined): string {
  if (method === SPLIT_METHOD) return 'Campuran';
  return isPaymentKind(method) ? METHODS[method].label : method || '-';
}

/** Where named methods are filed below their kind. */
export function settlementTypeLabel(kind: PaymentKind): string {
  return kind === 'edc' ? 'EDC / Kartu' : METHODS[kind].label;
}

/** On the buttons with which one pays, and on the parts of a divided payment. */
export function checkoutMethodLabel(method: string): string {
  return isPaymentKind(method) ? METHODS[method].atCheckout : method;
}

/** In sums of money. */
export function paymentKindLabel(kind: string): string {
  return isPaymentKind(kind) ? METHODS[kind].inSummary : 'Lainnya';
}
