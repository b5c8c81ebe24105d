/*
 * Checks that kept notices about money owed to guests follow what later happens to the sales, and
 * that their wording fits how the guest paid. The first two tests store a notice, change the sales
 * in the database, run `correctNotices` and read the messages back. The last two only build
 * notices in memory and look at the text.
 */
import { beforeEach, expect, test } from 'vitest';
import { execute, runBatch } from '@/db/database';
import { formatRupiah } from '@/lib/money/money';
import { listKeptNotices, noticeStatement } from '@/services/kitchen/kept-notices';
import { openTestDatabase } from '#test/database';
import { billNotices } from './bill-notices';
import { correctNotices } from './correct-notices';
import { overpaidNotice } from './overpaid-dishes';

/**
 * The line on the other sale has an id with the same first 13 characters, the part that `DISH`
 * gives as its family.
 */
const TEA = '11111111-1111-4111-8111-111111111111';
const DISH = {
  family: TEA.slice(0, 13),
  orderId: 'nota',
  name: 'Teh',
  quantity: 2,
  worth: 10_000,
  guest: 'Ani',
  number: 'K1-1',
  method: 'cash',
  drawer: 'Sri',
};

beforeEach(async () => {
  await openTestDatabase({ sample: true });
  await execute(`INSERT INTO orders (id, local_order_number, order_type, status)
      VALUES ('nota', 'K1-1', 'takeaway', 'paid'), ('lain', 'K1-2', 'takeaway', 'paid');
    INSERT INTO order_items (id, order_id, name, quantity, unit_price, subtotal)
      VALUES ('${TEA}', 'nota', 'Teh', 2, 5000, 10000), ('${TEA.slice(0, 13)}-lain', 'lain', 'Teh', 2, 5000, 10000);`);
});

const told = async () => (await listKeptNotices()).map(({ pesan }) => pesan);

// Two teas are worth 10,000, so once one has come back, one for 5,000 is left to ask for.
test('of several portions, people are asked for those that haven’t come back yet, on either sale', async () => {
  await runBatch([noticeStatement(overpaidNotice('dua', DISH))]);
  await execute(`INSERT INTO refunds (id, order_id, outlet_id, refund_at, method, amount, created_at, jenis)
      VALUES ('retur', 'nota', 'x', '2026-01-01', 'cash', 5000, '2026-01-01', 'sebagian');
    INSERT INTO refund_items (id, refund_id, order_item_id, quantity) VALUES ('a', 'retur', '${TEA}', 1);`);
  // The second pass starts from the notice that the first one corrected, and must not take the
  // same refund off again.
  for (let time = 0; time < 2; time += 1) {
    await correctNotices();
    expect(await told()).toEqual([expect.stringMatching(`^1× Teh .* Kembalikan ${formatRupiah(5000)} `)]);
  }
  await execute("UPDATE orders SET status = 'voided' WHERE id = 'lain'");
  await correctNotices();
  expect(await told()).toEqual([]);
});

test('nobody is asked to give a discount back on a sale that was undone', async () => {
  const order = { id: 'nota', customer_name: 'Ani' };
  await runBatch(billNotices([{ kind: 'discount', order, amount: 1000 }]).map(noticeStatement));
  // Nothing has been undone yet, so the notice has to outlast this pass; otherwise the empty list
  // at the end would prove nothing.
  await correctNotices();
  expect(await told()).toHaveLength(1);
  await execute("UPDATE orders SET refunded_at = '2026-01-01' WHERE id = 'nota'");
  await correctNotices();
  expect(await told()).toEqual([]);
});

test('who had that money back before is told of with it, once it is the same money', () => {
  const line = { id: TEA, name: 'Teh', quantity: 1, unit_price: 5000 };
  const order = { id: 'nota', customer_name: 'Ani', total: 5000, subtotal: 5000, payment_method: 'qris' };
  const facts = { drawers: new Map(), byQris: new Set(), discounted: new Map() };
  // With `byQris` empty, the payment method alone decides whether `billNotices` passes on the
  // 4,000. The dish is worth 5000 × 5000 / 5000 = 5,000; at zero it would be dropped and there
  // would be no first notice.
  const tell = (payment_method: string) =>
    billNotices([{ kind: 'overpaid', line, order: { ...order, payment_method }, quantity: 1 }], {
      ...facts,
      returned: new Map([['nota', 4000]]),
    })[0]!.pesan;
  expect(tell('qris')).toContain(` ${formatRupiah(4000)} sudah kembali ke tamu di tablet ini`);
  expect(tell('cash')).not.toContain('sudah kembali');
});

test.each([
  ['cash', / dari laci Sri\. .*Retur Sebagian/],
  ['qris', / kepada Ani lewat QRIS\. .*Retur Sebagian/],
  ['credit', /Retur Sebagian di nota K1-1, supaya bonnya turun/],
  ['saldo', / ke saldonya lewat Kasir web/],
])('what was paid by %s goes back the same way', (method, text) => {
  expect(overpaidNotice('dua', { ...DISH, method }).pesan).toMatch(text);
});
