import { readFile, writeFile } from 'node:fs/promises';
import type { SqliteConnection } from '@/platform/sqlite';
import { growTestDatabase } from '#test/database';

const ROWS = 'src/db/rows.ts';
const WRITTEN = '// Written by `npm run rows` from the migrations. Change those, not this file.\n';
/** Apart from the rows, which the first screen needs. */
const FIRST_VALUES = 'src/db/first-values.ts';
/** Columns that hold one of a few values, or the id of whoever agreed, and the type that says so. */
const NARROW_TYPES: Readonly<Record<string, string>> = {
  'users.role': 'Role',
  'orders.status': 'OrderStatus',
  'orders.order_type': 'OrderType',
  'orders.payment_method': 'PaymentMethod',
  'order_items.status': 'OrderItemStatus',
  'order_payments.metode': 'SplitPartKind',
  'shifts.status': "'open' | 'closed'",
  'audit_log.approved_by': 'Approval',
  'expenses.approved_by': 'Approval',
  'order_discounts.approved_by': 'Approval',
  'orders.batal_disetujui_oleh': 'Approval',
  'refunds.approved_by': 'Approval',
  'printer_configs.type': 'PrinterRole',
  'printer_configs.label_bahasa': 'LabelLanguage',
  'category_printer_map.printer_type': 'CategoryPrinter',
  'kot_tercetak.tujuan': 'KitchenDestination',
  'cash_mutations.type': 'CashDirection',
  'arena_kupon_lokal.status': "'baru' | 'terkirim' | 'ditolak'",
  'dining_reservations.deposit_method': 'DebtPaymentMethod',
  'dining_reservations.dp_disetujui_oleh': 'Approval',
  'dining_reservations.dp_nasib': 'DepositFate',
  'dining_reservations.jenis': 'ReservationKind',
  'dining_reservations.price_mode_snapshot': 'PriceMode',
  'dining_reservations.rounding_mode_snapshot': 'RoundingMode',
  'dining_reservations.status': 'ReservationStatus',
  'dining_reservations.tax_type_snapshot': 'TaxType',
  'dining_tables.bentuk': "'kotak' | 'bulat'",
  'dining_tables.status': 'TableStatus',
  'expenses.payment_source': "'cash' | 'bank' | 'other'",
  'expenses.recurring_period': "'monthly'",
  'inventory_postings.kind': "'deduct' | 'reversal'",
  'inventory_postings.status': "'pending' | 'done' | 'failed'",
  'loyalty_programs.tier_basis': 'TierBasis',
  'menu_items.hpp_mode': "'manual' | 'resep'",
  'menu_items.jenis_item': 'ItemKind',
  'modifier_options.hpp_mode': "'manual' | 'resep'",
  'order_discounts.type': "'discount_item' | 'discount_order' | 'voucher'",
  'order_discounts.value_type': "'percent' | 'nominal'",
  'orders.price_mode_snapshot': 'PriceMode',
  'orders.rounding_mode_snapshot': 'RoundingMode',
  'orders.tax_type_snapshot': 'TaxType',
  'outlets.price_mode': 'PriceMode',
  'outlets.qris_mode': "'static' | 'dynamic'",
  'outlets.rounding_mode': 'RoundingMode',
  'outlets.tax_type': 'TaxType',
  'payment_methods.settlement_type': 'SettlementType',
  'promotions.type': 'PromotionType',
  'promotions.value_type': "'percent' | 'nominal'",
  'receivable_payments.method': 'DebtPaymentMethod',
  'receivables.status': "'open' | 'settled'",
  'refunds.jenis': "'penuh' | 'sebagian'",
  'refunds.method': 'PaymentKind',
  'stock_mutations.type': 'StockMovementType',
  'supplier_payments.method': 'DebtPaymentMethod',
  'sync_log.status': "'success' | 'error' | 'rejected'",
  'usulan_tertunda.status': "'menunggu' | 'ditolak'",
};
const IMPORTS = `import type { CashDirection } from '@/lib/cash/cash-kinds';
import type { DepositFate, ReservationKind, ReservationStatus } from '@/lib/floor/reservation';
import type { TableStatus } from '@/lib/floor/table-status';
import type { ItemKind } from '@/lib/menu/item-kind';
import type { DebtPaymentMethod } from '@/lib/money/debt-payment';
import type { PriceMode, RoundingMode, TaxType } from '@/lib/money/order-totals';
import type { PaymentKind, PaymentMethod, SettlementType } from '@/lib/money/payment-methods';
import type { SplitPartKind } from '@/lib/money/split-payment';
import type { OrderItemStatus, OrderStatus, OrderType } from '@/lib/order/order-values';
import type { PromotionType } from '@/lib/order/promotion-type';
import type { Approval } from '@/lib/people/approval';
import type { Role } from '@/lib/people/hak-akses';
import type { TierBasis } from '@/lib/people/loyalty-rules';
import type {
  CategoryPrinter,
  KitchenDestination,
  LabelLanguage,
  PrinterRole,
} from '@/lib/printer-roles';
import type { StockMovementType } from '@/lib/stock/movement-type';
`;
/** The builders of `db/statements` set these by themselves. */
const MARKS = ['is_dirty', 'updated_at'];
const SCHEMA = 'src/db/finished-schema.sql';

/**
 * Writes what follows from the migrations: the row types, and the finished schema that a new
 * database starts with. With --check it only compares them.
 */
export default async function generateRows(): Promise<void> {
  const db = await growTestDatabase();
  const { rows, firstValues } = await rowTypes(db);
  for (const [file, text] of [
    [ROWS, rows],
    [FIRST_VALUES, firstValues],
    [SCHEMA, await finishedSchema(db)],
  ] as const) {
    if (!process.argv.includes('--check')) await writeFile(file, text);
    else if (text !== (await readFile(file, 'utf8'))) {
      console.error(`${file} is older than the migrations: run "npm run rows".`);
      process.exitCode = 1;
    }
  }
}

async function rowTypes(db: SqliteConnection): Promise<{ rows: string; firstValues: string }> {
  const tables = await db.query(
    `SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite_%' ORDER BY name`,
  );
  const sent: string[] = [];
  const filled: string[] = [];
  let text = WRITTEN;
  text += `${IMPORTS}\n`;
  text += 'export interface Tables {\n';
  for (const { name } of tables) {
    const columns = await db.query(
      `SELECT name, type, "notnull" OR pk AS isNeeded, NULLIF(dflt_value, 'NULL') AS start FROM pragma_table_info(?)`,
      [name!],
    );
    text += `  ${String(name)}: {\n`;
    for (const column of columns) {
      const plain = column.type === 'TEXT' ? 'string' : 'number';
      const type = NARROW_TYPES[`${String(name)}.${String(column.name)}`] ?? plain;
      text += `    ${String(column.name)}: ${type}${column.isNeeded || column.start !== null ? '' : ' | null'};\n`;
    }
    text += '  };\n';
    // But for times: a row's own is known to whoever has made it.
    const starts = columns.filter(({ start }) => start !== null && !String(start).includes('('));
    if (starts.length > 0) {
      const values = starts.map(({ name: column, start }) => `${String(column)}: ${String(start)}`);
      filled.push(`  ${String(name)}: { ${values.join(', ')} },\n`);
    }
    const marks = columns
      .map(({ name: column }) => String(column))
      .filter((column) => MARKS.includes(column));
    if (marks.includes('is_dirty')) {
      sent.push(`  ${String(name)}: [${marks.map((mark) => `'${mark}'`).join(', ')}],\n`);
    }
  }
  text += `}\n\n/** What the central server hears of, and the columns that tell the next push of a change. */\n`;
  text += `export const SENT_TABLES: { readonly [Table in keyof Tables]?: readonly string[] } = {\n`;
  text += `${sent.join('')}};\n`;
  const firstValues = `${WRITTEN}import type { Tables } from './rows';

/** What new rows begin with. \`empty-columns\` sees to it that nothing of it is ever empty. */
export const FIRST_VALUES: { readonly [Table in keyof Tables]?: Partial<Tables[Table]> } = {
${filled.join('')}};
`;
  return { rows: text, firstValues };
}

/** Tables in the order in which they were created, so that references find their parents; then the first settings. */
async function finishedSchema(db: SqliteConnection): Promise<string> {
  const parts = await db.query('SELECT sql FROM sqlite_schema WHERE sql IS NOT NULL ORDER BY rowid');
  const settings = await db.query(
    `SELECT format('INSERT INTO app_settings VALUES (%Q, %Q, datetime(''now''))', key, value) AS sql FROM app_settings`,
  );
  const statements = [...parts, ...settings].map(({ sql }) => `${String(sql)};\n`).join('');
  return `-- Written by \`npm run rows\` from the migrations. Change those, not this file.\n${statements}`;
}
