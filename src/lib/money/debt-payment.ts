import type { PaymentKind } from './payment-methods';

/** How debts are paid, in the order in which it is offered. Only cash touches the drawer. */
export const DEBT_PAYMENT_METHODS = [
  'cash',
  'qris',
  'edc',
  'transfer',
] as const satisfies readonly PaymentKind[];
export type DebtPaymentMethod = (typeof DEBT_PAYMENT_METHODS)[number];

export const DEBT_PAYMENT_METHOD_LABELS = {
  cash: 'Tunai',
  qris: 'QRIS',
  edc: 'EDC',
  transfer: 'Transfer',
} as const satisfies Record<DebtPaymentMethod, string>;
