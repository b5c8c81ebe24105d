/*
 * Checks that two ways of filling empty columns agree. Rows whose defaulted columns all come as
 * null go in through buildUpsert and are compared with fixed values. Then the same columns are
 * emptied in the stored rows and the database is opened again from its image, which has to give
 * the same result.
 */
import { expect, test } from 'vitest';
import { databaseImage, openFileDatabase, openTestDatabase } from '#test/database';
import { query, run, runBatch } from '@/db/database';
import { readTableColumns } from '@/db/table-columns';
import { buildUpsert } from './upsert';

const ROWS = {
  outlets: { id: 'a', name: 'Kedai' },
  users: { id: 'a', name: 'Sari', role: 'cashier' },
  user_permissions: { user_id: 'a' },
  menu_items: { id: 'a', name: 'Kopi', base_price: 10_000 },
  promotions: { id: 'a', name: 'Hemat', type: 'buy_x_get_y', value_type: 'percent', value: 0 },
  vouchers: { id: 'a', code: 'HEMAT' },
  dining_reservations: {
    id: 'a',
    customer_name: 'Budi',
    reservation_date: '2026-12-29',
    arrival_time: '19:00',
  },
  orders: { id: 'a', local_order_number: 'K1-1', order_type: 'takeaway' },
} as const;
type Table = keyof typeof ROWS;
const TABLES = Object.keys(ROWS) as Table[];

/** Those with a default. */
const filledColumns = async (table: Table, where = 'TRUE') => {
  // SQLite gives a default as SQL text, so DEFAULT NULL reads 'NULL' and no default reads as null:
  // COALESCE leaves out both.
  const columns = await query<{ name: string }>(
    `SELECT name FROM pragma_table_info(?) WHERE COALESCE(dflt_value, 'NULL') <> 'NULL' AND ${where}`,
    [table],
  );
  return columns.map(({ name }) => name);
};
const readAll = () =>
  Promise.all(
    TABLES.map(async (table) => query(`SELECT ${(await filledColumns(table)).join(', ')} FROM ${table}`)),
  );

test('what the server leaves empty counts as nothing, off or not allowed, also in rows that came long ago', async () => {
  await openTestDatabase();
  const columns = await readTableColumns();
  for (const table of TABLES) {
    // ROWS is spread after these nulls, so its own values win.
    const empty = (await filledColumns(table)).map((column) => [column, null]);
    await runBatch([buildUpsert(columns, table, { ...Object.fromEntries(empty), ...ROWS[table] })]);
  }
  const came = await readAll();
  // The results follow the order of the keys in ROWS.
  expect(came).toMatchObject([
    [{ tax_type: 'pb1', tax_rate: 0, price_mode: 'exclude', payment_cash: 0, receipt_show_tax: 1 }],
    [{ is_active: 0 }],
    [{ can_discount_order: 0, can_close_shift: 0, can_take_order: 1 }],
    [{ hpp: 0, is_active: 0, is_taxable: 1, is_service_charged: 1 }],
    [{ buy_qty: 0, get_qty: 0 }],
    [{ max_uses: 1, used_count: 0, is_active: 1 }],
    [{ party_size: 2, grace_period_minutes: 0, deposit_amount: 0, status: 'confirmed' }],
    [{ dp_saldo: 0 }],
  ]);
  // toMatchObject passes over columns that aren't named above; this covers them.
  expect(JSON.stringify(came)).not.toContain('null');

  for (const table of TABLES) {
    // A NOT NULL column would refuse the update.
    const emptied = (await filledColumns(table, '"notnull" = 0')).map((column) => `${column} = NULL`);
    await run(`UPDATE ${table} SET ${emptied.join(', ')}`);
  }
  // Has to go before the image is taken, so that the columns count as not yet filled when it
  // opens.
  await run("DELETE FROM app_settings WHERE key = 'kolom_kosong_diisi_v1'");
  await openFileDatabase(databaseImage());
  expect(await readAll()).toEqual(came);
});
