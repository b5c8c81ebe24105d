import type { SqliteConnection, SqlValue } from '@/platform/sqlite';
import { FIRST_VALUES } from './first-values';

type Values = Partial<Record<string, SqlValue>>;

const STARTS: Partial<Record<string, Values>> = FIRST_VALUES;

/** An empty column counts as what new rows begin with, but for these. */
const COUNTS_AS: Partial<Record<string, Values>> = {
  dining_reservations: { grace_period_minutes: 0 },
  outlets: { tax_rate: 0, payment_cash: 0 },
  promotions: { buy_qty: 0, get_qty: 0 },
  // Everybody might, before there was a right for it.
  user_permissions: { can_take_order: 1, can_settle_payment: 1 },
  vouchers: { is_active: 1 },
};
/** What nobody has switched on is off, and what nobody has allowed isn't. */
const MUST_BE_SAID = /^(is_active|is_available|is_dirty|can_\w+)$/;

/** Columns with a default are never empty, as the row types promise: whoever takes over foreign rows fills them. */
export function emptyValueOf(table: string, column: string): SqlValue {
  const start = STARTS[table]?.[column] ?? null;
  if (start === null) return null;
  return COUNTS_AS[table]?.[column] ?? (MUST_BE_SAID.test(column) ? 0 : start);
}

const DONE = 'kolom_kosong_diisi_v1';

/** Rows that older versions took over with their empty columns, also those of their backups. */
export async function fillEmptyColumns(db: SqliteConnection): Promise<void> {
  const done = await db.query('SELECT 1 FROM app_settings WHERE key = ?', [DONE]);
  if (done.length > 0) return;
  const fillings = Object.entries(STARTS).map(([table, starts]) => {
    const columns = Object.keys(starts!);
    return {
      statement: `UPDATE ${table} SET ${columns.map((column) => `${column} = COALESCE(${column}, ?)`).join(', ')}
        WHERE ${columns.map((column) => `${column} IS NULL`).join(' OR ')}`,
      values: columns.map((column) => emptyValueOf(table, column)),
    };
  });
  const mark = "INSERT INTO app_settings (key, value, updated_at) VALUES (?, '1', datetime('now'))";
  await db.runSet([...fillings, { statement: mark, values: [DONE] }], false);
}
