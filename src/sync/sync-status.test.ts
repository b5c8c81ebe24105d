import { QueryClient } from '@tanstack/react-query';
import { expect, test } from 'vitest';
import { OUTLET_ID } from '#test/accounts';
import { openTestDatabase, plansOf } from '#test/database';
import { runBatch } from '@/db/database';
import { insertRow } from '@/db/statements';
import { openCounter } from '#test/sale';
import { todayWib } from '@/lib/time';
import { createMaterial } from '@/services/stock/materials';
import { createPurchaseOrder } from '@/services/stock/purchases';
import { createSupplier } from '@/services/stock/suppliers';
import { countPendingPayments, unsentMoneyQuery } from './ground/pending-money';
import { salesOfApprovedStatements } from './push/approved-dishes';
import { PushPlace } from './push/push-place';
import { collectPushRecords } from './push/records';
import { listFailedPushOrders } from './push/refusals';
import { getSyncStatus } from './sync-status';

/** Tables that grow with every day of business, and their short names in questions. */
const GROWING =
  /^(SCAN|SEARCH) (orders|order_\w+|stock_mutations|cash_mutations|expenses|customers|refunds|retur|receivables|bon|receivable_payments|bayar|tolakan_baris)\b/;
const SENT_BY_ITSELF = [
  'orders',
  'stock_mutations',
  'cash_mutations',
  'expenses',
  'customers',
  'refunds',
  'receivables',
  'receivable_payments',
] as const;

test('after years, what is still to be sent is found without reading what was sent', async () => {
  await openTestDatabase();
  await runBatch([insertRow('stock_mutations', { id: 'susu', type: 'order_deduct', quantity: 1 })]);
  const plans = await plansOf(async () => {
    await getSyncStatus(OUTLET_ID);
    await countPendingPayments(OUTLET_ID);
    expect(await collectPushRecords(OUTLET_ID)).toHaveLength(1);
    const place = new PushPlace();
    place.begin();
    for (const table of SENT_BY_ITSELF) await place.next(table, 'TRUE', []);
  });
  const growing = plans.filter((line) => GROWING.test(line));
  expect(growing.length).toBeGreaterThan(10);
  // What is searched for without a condition is the first or the last.
  const found = /is_dirty|_kotor|autoindex|^SEARCH .* INDEX \w+$/;
  expect(growing.filter((line) => !found.test(line))).toEqual([]);
});

test('a tablet that joins its business after years counts what it has to send without reading it, and finds it one by one', async () => {
  await openTestDatabase();
  const counted = await plansOf(async () => {
    await getSyncStatus(OUTLET_ID);
    await countPendingPayments(OUTLET_ID);
  });
  const orders = counted.filter((line) => /^(SCAN|SEARCH) orders USING .*_kotor/.test(line));
  expect(orders.length).toBeGreaterThan(1);
  expect(orders.filter((line) => !line.includes('COVERING INDEX'))).toEqual([]);
  expect(counted).toContain('SCAN stock_mutations USING COVERING INDEX idx_stock_mutations_urut_kotor');
  const found = await plansOf(async () => {
    const place = new PushPlace();
    for (const table of ['orders', 'stock_mutations', 'audit_log'] as const) {
      place.begin();
      await place.next(table, 'TRUE', []);
    }
  });
  expect(found.filter((line) => line.includes('rowid>?') && line.includes('INDEX'))).toHaveLength(3);
  expect(found.join()).not.toMatch(/PRIMARY KEY|TEMP B-TREE/);
});

test.each([
  ['where all goods were moved in one outlet', [OUTLET_ID, OUTLET_ID], 2],
  ['where some were moved in another', ['cabang', OUTLET_ID], 1],
  ['where all were', ['cabang', 'cabang'], undefined],
])('%s, those of this outlet count', async (_, outlets, count) => {
  await openTestDatabase();
  const move = { type: 'order_deduct', quantity: 1 } as const;
  await runBatch(
    outlets.map((outlet_id, at) => insertRow('stock_mutations', { ...move, id: `${at}`, outlet_id })),
  );
  const { pendingBreakdown } = await getSyncStatus(OUTLET_ID);
  expect(pendingBreakdown.stock_mutations).toBe(count);
});

test('a tablet that joins its business after years finds what was refused without a look at all that waits', async () => {
  await openTestDatabase();
  const plans = await plansOf(async () => {
    await new QueryClient().fetchQuery(unsentMoneyQuery(OUTLET_ID));
    await listFailedPushOrders(OUTLET_ID);
    await salesOfApprovedStatements({});
  });
  const refused = plans.filter(
    (line) => /^(SCAN|SEARCH) orders USING/.test(line) && !/_kotor|autoindex/.test(line),
  );
  expect(refused).toHaveLength(4);
  expect(refused.filter((line) => !line.includes('idx_orders_push_gagal'))).toEqual([]);
});

test('a purchase that was entered here waits to be sent, and so does its supplier', async () => {
  await openTestDatabase({ sample: true });
  const { outlet, owner: createdBy } = await openCounter();
  const materialId = await createMaterial({ name: 'Gula', unit: 'gram' }, createdBy);
  const supplierId = await createSupplier({ name: 'Toko Gula' }, createdBy);
  const items = [{ materialId, quantity: 500, unitCost: 20 }];
  await createPurchaseOrder({ supplierId, purchaseDate: todayWib(), items, createdBy });
  expect((await getSyncStatus(outlet.id)).pendingBreakdown).toMatchObject({
    purchase_orders: 1,
    suppliers: 1,
  });
});
