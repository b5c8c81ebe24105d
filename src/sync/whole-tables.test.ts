import { expect, test } from 'vitest';
import { OUTLET_ID } from '#test/accounts';
import { openConnectedTablet } from '#test/central-server/connected';
import { stepsOf } from '#test/database';
import { cartOf, cashSale, openCounter } from '#test/sale';
import { execute } from '@/db/database';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { promoteOpenOrderToPaid } from '@/services/order/pay/pay-bill';
import { saveOrder } from '@/services/order/pay/save-paid';
import { sinkronSedangBerjalan, syncNow } from './sync.service';

const ROWS = 3000;

test('after years, neither a payment nor an answer of the server has all orders, lines or movements read', async () => {
  const server = await openConnectedTablet();
  const counter = await openCounter();
  await syncNow(true);
  await fillYears();
  const [item] = await cartOf(1);
  const { payment: _, ...bill } = cashSale(counter, await cartOf(1, 2), { customerName: 'Ratna' });
  const { orderId } = await saveOrderOpen({ ...bill, deliveryPartnerId: null });
  const { records } = server.business.sync;
  const bring = (id: string, status: string) => {
    const created_at = new Date().toISOString();
    const price = { unit_price: 1000, quantity: 1, subtotal: 1000 };
    const order = { id, outlet_id: OUTLET_ID, status, order_type: 'takeaway', total: 1000, created_at };
    records.store('orders', { ...order, local_order_number: `K2-${id}`, updated_at: created_at });
    const line = { id, order_id: id, menu_item_id: item!.menu_item_id, name: 'Kopi', ...price, created_at };
    records.store('order_items', line);
  };

  const steps = await stepsOf(async () => {
    await saveOrder(cashSale(counter, await cartOf(1, 2)));
    await syncNow(true);
    bring('lunas', 'paid');
    await syncNow(true);
    bring('terbuka', 'open');
    await syncNow(true);
    const { items, potonganDimuat } = await resumeOrderToCart(orderId);
    await promoteOpenOrderToPaid({ ...cashSale(counter, items), orderId, potonganDimuat });
    await syncNow(true);
  });
  expect(steps.size).toBeGreaterThan(100);
  expect([...steps].filter(([, taken]) => taken >= ROWS)).toEqual([]);
  await server.close();
  await expect.poll(sinkronSedangBerjalan).toBe(false);
});

async function fillYears(): Promise<void> {
  const each = `WITH RECURSIVE urutan (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM urutan WHERE n < ${ROWS})`;
  const time = `strftime('%Y-%m-%dT%H:%M:%fZ', 'now', '-' || (30 * 24 * 60 + n * 30) || ' minutes')`;
  const fill = (table: string, columns: string, values: string) =>
    `${each} INSERT INTO ${table} (id, is_dirty, ${columns}) SELECT 'lama-' || n, 0, ${values} FROM urutan;`;
  const outlet = `'${OUTLET_ID}'`;
  await execute(
    [
      fill(
        'orders',
        'outlet_id, local_order_number, order_type, status, total, created_at, updated_at',
        `${outlet}, 'T1-20250101-' || n, 'takeaway', 'paid', 1000, ${time}, ${time}`,
      ),
      fill(
        'order_items',
        'order_id, menu_item_id, name, unit_price, quantity, subtotal, status, created_at, synced_at',
        `'lama-' || n, (SELECT id FROM menu_items WHERE is_bundle = 0), 'Kopi', 1000, 1, 1000, 'served', ${time}, ${time}`,
      ),
      fill(
        'order_discounts',
        'order_id, type, value_type, value, amount, synced_at',
        `'lama-' || n, 'discount_order', 'amount', 1, 1, ${time}`,
      ),
      fill(
        'stock_mutations',
        'outlet_id, material_id, type, quantity, reference_id, created_at, synced_at',
        `${outlet}, (SELECT id FROM inventory_materials), 'order_deduct', -1, 'lama-' || n, ${time}, ${time}`,
      ),
      fill('cash_mutations', 'type, amount, created_at, synced_at', `'in', 1, ${time}, ${time}`),
      fill(
        'receivables',
        'outlet_id, order_id, customer_name, amount, paid_amount, status, created_at',
        `${outlet}, 'lama-' || n, 'Ratna', 1000, 1000, 'settled', ${time}`,
      ),
      fill('receivable_payments', 'receivable_id, amount, paid_at', `'lama-' || n, 1000, ${time}`),
    ].join(''),
  );
}
