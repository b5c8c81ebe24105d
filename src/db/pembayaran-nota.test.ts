/*
 * Checks how split payments pulled from the server become rows of `order_payments`, and how
 * reports then add up money by kind and provider. Orders are written with their parts as JSON
 * text, `isiBagianTarikan` copies these, and the breakdown or the order's parts are read back.
 * Every test starts on a newly opened database.
 */
import { beforeEach, expect, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import { query, run, runBatch } from './database';
import { isiBagianTarikan, paymentBreakdown, readOrderPayments } from './pembayaran-nota';
import type { Tables } from './rows';
import { insertRow } from './statements';

beforeEach(() => openTestDatabase());

test('money is told by kind and provider, that of split orders by their parts', async () => {
  await runBatch(
    ['GoPay', 'OVO'].map((name) =>
      insertRow('payment_methods', { id: name, name, settlement_type: 'qris', is_active: 1 }),
    ),
  );
  await orders(
    { id: 'tunai', payment_method: 'cash', total: 100_000 },
    { id: 'gopay', payment_method: 'qris', total: 20_000, payment_method_id: 'GoPay' },
    { id: 'ovo', payment_method: 'qris', total: 30_000, payment_method_id: 'OVO' },
    { id: 'polos', payment_method: 'qris', total: 90_000 },
    { id: 'lama', payment_method: null, total: 5000 },
    { id: 'campur', payment_method: 'split', total: 126_000, pembayaran: pulled('cash', 'qris') },
  );
  // Has to come before the breakdown, which takes a split order's money from its copied parts:
  // without them the 126 000 of `campur` would be missing.
  await isiBagianTarikan();
  const breakdown = await paymentBreakdown('total > ?', [0]);
  // Cash is 100 000 + 50 000; QRIS is 20 000 + 30 000 + 90 000 + 76 000. The order without a
  // method falls under Lainnya.
  expect(breakdown.map(({ label, total, nota }) => [label, total, nota])).toEqual([
    ['Cash', 150_000, 2],
    ['QRIS', 216_000, 4],
    ['Lainnya', 5000, 1],
  ]);
  // The nameless rest, 90 000 + 76 000, stands last although it is the largest.
  expect(breakdown[1]!.rincian.map(({ nama, total }) => [nama, total])).toEqual([
    ['OVO', 30_000],
    ['GoPay', 20_000],
    ['QRIS tanpa nama', 166_000],
  ]);
});

test('pulled parts are copied once, and of a broken order none', async () => {
  await orders(
    { id: 'rusak', payment_method: 'split', total: 1, pembayaran: '{' },
    { id: 'campur', payment_method: 'split', total: 126_000, pembayaran: pulled('cash', 'credit', 'qris') },
  );
  // Of three parts the credit one is no kind that a split may hold, so two are copied. The second
  // run finds them there and copies none.
  expect([await isiBagianTarikan(), await isiBagianTarikan()]).toEqual([2, 0]);
  expect(await readOrderPayments('campur')).toMatchObject([
    { metode: 'cash', jumlah: 50_000, diterima: 60_000, kembalian: 10_000 },
    { metode: 'qris', jumlah: 76_000, diterima: 0, kembalian: 0 },
  ]);
  expect(await query('SELECT DISTINCT order_id FROM order_payments')).toEqual([{ order_id: 'campur' }]);
});

test('when the server’s payment takes the place of the one here, so do its parts', async () => {
  await orders(
    { id: 'pusat', payment_method: 'split', total: 126_000, pembayaran: pulled('cash', 'qris') },
    { id: 'sendiri', payment_method: 'split', total: 1, pembayaran: pulled('qris') },
  );
  await runBatch(
    ['pusat', 'sendiri'].map((order_id) =>
      insertRow('order_payments', { id: `lama-${order_id}`, order_id, urutan: 1, metode: 'edc', jumlah: 1 }),
    ),
  );
  // For an order that isn't dirty, a stored part counts only if the pulled text names its id.
  // `lama-pusat` isn't in it and gives way, while the other order keeps its own part.
  await run("UPDATE orders SET is_dirty = 0 WHERE id = 'pusat'");
  await isiBagianTarikan();
  const ids = async (id: string) => (await readOrderPayments(id)).map((part) => part.id);
  expect([await ids('pusat'), await ids('sendiri')]).toEqual([['cash', 'qris'], ['lama-sendiri']]);
});

/**
 * Parts in the shape the server sends, numbered from 1; the kind serves as the id. Only cash
 * carries money received and change.
 */
function pulled(...kinds: string[]): string {
  const amounts: Record<string, number> = { cash: 50_000, qris: 76_000, credit: 1 };
  const change = { cash: { diterima: 60_000, kembalian: 10_000 } } as Record<string, object>;
  return JSON.stringify(
    kinds.map((metode, index) => ({
      id: metode,
      urutan: index + 1,
      metode,
      jumlah: amounts[metode],
      ...change[metode],
    })),
  );
}

/**
 * A row's own fields come last and so override these defaults.
 */
function orders(...rows: Partial<Tables['orders']>[]): Promise<void> {
  return runBatch(
    rows.map((row) =>
      insertRow('orders', { local_order_number: row.id, order_type: 'takeaway', status: 'paid', ...row }),
    ),
  );
}
