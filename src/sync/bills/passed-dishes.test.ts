import { beforeEach, expect, test } from 'vitest';
import { execute } from '@/db/database';
import { newId } from '@/lib/uuid';
import { portionId } from '@/lib/order/portion-id';
import { listKeptNotices } from '@/services/kitchen/kept-notices';
import { openTestDatabase } from '#test/database';
import { followPassedDishes, noteUnpaidDishes } from './passed-dishes';

const TEA = newId();
const HERE = `INSERT INTO order_items (id, order_id, name, quantity, unit_price, subtotal`;

beforeEach(async () => {
  await openTestDatabase();
  await execute(`INSERT INTO orders (id, local_order_number, order_type, status) VALUES
    ('nota', 'K1-1', 'takeaway', 'paid'), ('lain', 'K2-1', 'takeaway', 'paid')`);
});

test.each([
  ['is told of', `${HERE}) VALUES ('${TEA}', 'nota', 'Teh', 1, 5000, 5000)`, ['Menu belum masuk bill']],
  [
    'is nobody’s any more once it was called off',
    `${HERE}, cancelled, cancel_reason) VALUES ('${TEA}', 'nota', 'Teh', 1, 5000, 5000, 1, 'Habis')`,
    [],
  ],
  [
    'is nobody’s any more once it was paid elsewhere',
    `${HERE}) VALUES ('${TEA}', 'nota', 'Teh', 1, 5000, 5000),
      ('${portionId({ id: TEA, quantity: 1 }, [], 'lain')}', 'lain', 'Teh', 1, 5000, 5000)`,
    [],
  ],
])(
  'a dish that came too late for a payment, before the tablet was switched off, %s',
  async (_, meanwhile, notices) => {
    const order = { id: 'nota', status: 'paid', local_order_number: 'K1-1' };
    const dish = { id: TEA, order_id: 'nota', name: 'Teh', quantity: 1 };
    await noteUnpaidDishes({ orders: [order], order_items: [dish] });
    await execute(meanwhile);
    await followPassedDishes({});
    expect((await listKeptNotices()).map(({ judul }) => judul)).toEqual(notices);
  },
);

test.each([
  ['is told of', 'open', 1],
  ['isn’t due where the bill was called off with all that was on it', 'cancelled', 0],
])('a dish that others had ordered for a bill that was paid here %s', async (_, status, notices) => {
  await execute("UPDATE orders SET is_dirty = 1 WHERE id = 'nota'");
  const order = { id: 'nota', status, local_order_number: 'K1-1' };
  const dish = { id: TEA, order_id: 'nota', name: 'Teh', quantity: 1 };
  await followPassedDishes({ orders: [order], order_items: [dish] });
  await execute('UPDATE orders SET is_dirty = 0');
  await followPassedDishes({});
  expect(await listKeptNotices()).toHaveLength(notices);
});
