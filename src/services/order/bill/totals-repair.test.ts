import { beforeEach, expect, test } from 'vitest';
import { query, run } from '@/db/database';
import { openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter } from '#test/sale';
import { saveOrder } from '@/services/order/pay/save-paid';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { repairQuarantinedOrderTotals } from './totals-repair';

beforeEach(() => openTestDatabase({ sample: true }));

const NOTHING = { dihitungUlang: 0, dibiarkan: 0 };

test('what the server refused for its money is priced anew once, but never a finished sale', async () => {
  const counter = await openCounter();
  const sale = cashSale(counter, await cartOf(1));
  const { payment: _, ...bill } = sale;
  const keep = () => saveOrderOpen({ ...bill, deliveryPartnerId: null });
  const [open, cancelled, other] = [await keep(), await keep(), await keep()];
  await saveOrder(sale);
  await run(`UPDATE orders SET total = 1, tax_amount = 7, delivery_fee = 9000, push_gagal = 3,
    push_alasan = 'verifikasi uang gagal: total'`);
  await run("UPDATE orders SET status = 'cancelled' WHERE id = ?", [cancelled.orderId]);
  await run("UPDATE orders SET push_alasan = 'meja tidak dikenal' WHERE id = ?", [other.orderId]);

  expect(await repairQuarantinedOrderTotals()).toEqual({ dihitungUlang: 2, dibiarkan: 1 });
  const repaired = { total: sale.totals.total + 9000, tax_amount: sale.totals.taxAmount, push_gagal: 0 };
  const refused = { total: 1, tax_amount: 7, push_gagal: 3 };
  expect(await query('SELECT total, tax_amount, push_gagal FROM orders ORDER BY rowid')).toEqual([
    repaired,
    repaired,
    refused,
    refused,
  ]);

  await run('UPDATE orders SET push_gagal = 3 WHERE id = ?', [open.orderId]);
  expect(await repairQuarantinedOrderTotals()).toEqual(NOTHING);
});

test('a member’s discount that is more than what was left on the bill comes down to that', async () => {
  const counter = await openCounter();
  const { payment: _, ...bill } = cashSale(counter, await cartOf(1));
  await saveOrderOpen({ ...bill, deliveryPartnerId: null });
  await run(`UPDATE orders SET loyalty_discount_amount = 9000000, push_gagal = 3,
    push_alasan = 'verifikasi uang gagal: diskon'`);
  await repairQuarantinedOrderTotals();
  expect(await query('SELECT total, loyalty_discount_amount FROM orders')).toEqual([
    { total: 0, loyalty_discount_amount: bill.totals.subtotal },
  ]);
});

test('with nothing refused, the tablet is done for good', async () => {
  expect(await repairQuarantinedOrderTotals()).toEqual(NOTHING);
  expect(await query("SELECT value FROM app_settings WHERE key = 'pulih_karantina_uang_199'")).toEqual([
    { value: '1' },
  ]);
});
