import { expect, test } from 'vitest';
import { databaseImage, openFileDatabase, openTestDatabase } from '#test/database';
import { query, run, runBatch } from '@/db/database';
import { FIRST_VALUES } from '@/db/rows';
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
} as const;
type Table = keyof typeof ROWS;
const TABLES = Object.keys(ROWS) as Table[];

const readAll = () =>
  Promise.all(
    TABLES.map((table) => query(`SELECT ${Object.keys(FIRST_VALUES[table]!).join(', ')} FROM ${table}`)),
  );

test('what the server leaves empty counts as nothing, off or not allowed, also in rows that came long ago', async () => {
  await openTestDatabase();
  const columns = await readTableColumns();
  await runBatch(
    TABLES.map((table) => {
      const empty = Object.keys(FIRST_VALUES[table]!).map((column) => [column, null]);
      return buildUpsert(columns, table, { ...Object.fromEntries(empty), ...ROWS[table] });
    }),
  );
  const came = await readAll();
  expect(came).toMatchObject([
    [{ tax_type: 'pb1', tax_rate: 0, price_mode: 'exclude', payment_cash: 0, receipt_show_tax: 1 }],
    [{ is_active: 0 }],
    [{ can_discount_order: 0, can_close_shift: 0 }],
    [{ hpp: 0, is_active: 0, is_taxable: 1, is_service_charged: 1 }],
    [{ buy_qty: 0, get_qty: 0 }],
    [{ max_uses: 1, used_count: 0, is_active: 1 }],
    [{ party_size: 2, grace_period_minutes: 0, deposit_amount: 0, status: 'confirmed' }],
  ]);
  expect(JSON.stringify(came)).not.toContain('null');

  for (const table of TABLES) {
    const emptied = Object.keys(FIRST_VALUES[table]!).map((column) => `${column} = NULL`);
    await run(`UPDATE ${table} SET ${emptied.join(', ')}`);
  }
  await run("DELETE FROM app_settings WHERE key = 'kolom_kosong_diisi_v1'");
  await openFileDatabase(databaseImage());
  expect(await readAll()).toEqual(came);
});
