import { beforeEach, expect, test } from 'vitest';
import { execute, query } from '@/db/database';
import { portionId } from '@/lib/order/portion-id';
import { newId } from '@/lib/uuid';
import { loadPulledColumns } from '@/sync/ground/pulled-columns';
import type { PulledRow, PulledTables } from '@/sync/ground/statement';
import { landBeforeNextChange, openTestDatabase } from '#test/database';
import { joinPulledBills } from './join-pulled-bills';
import { findPulledBills } from './pulled-bills';

const RICE = newId();
const EARLY = '2026-03-07T05:00:00.000Z';
const LATE = '2026-03-07T05:01:00.000Z';
const MERGED = 'Digabung ke nota K1-2';

const bill = {
  id: 'nota',
  local_order_number: 'K1-1',
  order_type: 'takeaway',
  status: 'open',
  notes: 'Cepat',
  updated_at: LATE,
};
const dish = (id: string): PulledRow => ({
  id,
  order_id: 'nota',
  name: 'Menu',
  quantity: 1,
  unit_price: 20_000,
  subtotal: 20_000,
  status: 'pending',
  cancelled: 0,
});

beforeEach(async () => {
  await openTestDatabase();
  await execute(`
    INSERT INTO orders (id, local_order_number, order_type, status, updated_at)
      VALUES ('nota', 'K1-1', 'takeaway', 'open', '${EARLY}'), ('lain', 'K1-2', 'takeaway', 'open', '${EARLY}');
    INSERT INTO order_items (id, order_id, name, quantity, unit_price, subtotal, synced_at)
      VALUES ('${RICE}', 'nota', 'Nasi', 1, 20000, 20000, '${EARLY}');`);
});

async function join(pulled: PulledTables): Promise<void> {
  const bills = await findPulledBills(pulled, new Set());
  expect(await joinPulledBills({ ...bills, leftOut: {} }, pulled, await loadPulledColumns())).toEqual([]);
}

test('a dish that is called off while the server’s copy of its bill is joined stays so', async () => {
  landBeforeNextChange(
    `UPDATE order_items SET cancelled = 1, cancel_reason = 'Menu habis' WHERE id = '${RICE}'`,
  );
  await join({ orders: [bill], order_items: [dish(RICE)] });
  expect(
    await query(`SELECT orders.notes, cancelled FROM order_items AS baris JOIN orders ON orders.id = order_id
    WHERE baris.id = '${RICE}'`),
  ).toEqual([{ notes: 'Cepat', cancelled: 1 }]);
});

test('what is given on a bill while another tablet joins it to the next is given there', async () => {
  await execute(`INSERT INTO order_discounts (id, order_id, type, value_type, value, amount)
    VALUES ('${newId()}', 'nota', 'discount_order', 'nominal', 1000, 1000)`);
  const gone = { ...bill, status: 'cancelled', void_reason: MERGED };
  const next = { ...bill, id: 'lain', local_order_number: 'K1-2' };
  const rice = dish(RICE);
  await join({
    orders: [gone, next],
    order_items: [
      { ...rice, cancelled: 1, cancel_reason: MERGED },
      { ...rice, id: portionId(rice, [], 'lain'), order_id: 'lain' },
    ],
  });
  expect(await query('SELECT order_id, amount FROM order_discounts')).toEqual([
    { order_id: 'lain', amount: 1000 },
  ]);
});
