import { expect, test } from 'vitest';
import { OUTLET_ID } from '#test/accounts';
import { openTestDatabase, plansOf } from '#test/database';
import { countPendingPayments } from './push/pending-money';
import { getSyncStatus } from './sync-status';

/** Tables that grow with every day of business, and their short names in questions. */
const GROWING =
  /^(SCAN|SEARCH) (orders|order_\w+|stock_mutations|cash_mutations|expenses|customers|refunds|retur|receivables|bon|receivable_payments|bayar)\b/;

test('after years, what is still to be sent is found without reading what was sent', async () => {
  await openTestDatabase();
  const plans = await plansOf(async () => {
    await getSyncStatus(OUTLET_ID);
    await countPendingPayments(OUTLET_ID);
  });
  const growing = plans.filter((line) => GROWING.test(line));
  expect(growing.length).toBeGreaterThan(10);
  expect(growing.filter((line) => !/is_dirty|_kotor|autoindex/.test(line))).toEqual([]);
});
