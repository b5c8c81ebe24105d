import { tablesWith, type TablesWith } from '@/db/tables';

/** What comes when it has changed, parents first. */
export const TRANSACTION_TABLES = tablesWith('refers') as TransactionTable[];

export type TransactionTable = TablesWith<{ refers: unknown }>;

export const TRANSACTION_TABLE_SET: ReadonlySet<string> = new Set(TRANSACTION_TABLES);

export const ORDER_CHILD_TABLES = [
  'order_items',
  'order_item_modifiers',
  'order_item_components',
  'order_discounts',
] as const satisfies readonly TransactionTable[];

/** These have rules of their own; the others are written only where nothing waits to be sent. */
const WITH_OWN_RULES: readonly TransactionTable[] = [
  'shifts',
  'orders',
  ...ORDER_CHILD_TABLES,
  'customers',
  'receivables',
  'dining_reservations',
];

export const PLAIN_GUARD_TABLES: ReadonlySet<string> = new Set(
  TRANSACTION_TABLES.filter((table) => !WITH_OWN_RULES.includes(table)),
);
