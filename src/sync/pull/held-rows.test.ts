import { afterEach, expect, test, vi } from 'vitest';
import { OUTLET_ID } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { query } from '@/db/database';
import { applyPullAnswer } from './apply';
import { PullCursor } from './cursor';
import type { PulledRow } from './statement';

afterEach(() => vi.useRealTimers());

test('what came while its order could not be stored comes in once the order has', async () => {
  await openTestDatabase();
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-23T03:00:00Z') });
  const order = { id: 'nota', outlet_id: OUTLET_ID, order_type: 'dine_in', status: 'paid', total: 50_000 };
  const refund = (id: string, amount: number) => ({
    id,
    order_id: 'nota',
    outlet_id: OUTLET_ID,
    jenis: 'sebagian',
    method: 'cash',
    amount,
    refund_at: '2026-12-23T02:00:00Z',
    created_at: '2026-12-23T02:00:00Z',
  });
  const stored = async () => [
    ...(await query('SELECT id FROM orders')),
    ...(await query('SELECT id FROM refunds ORDER BY id')),
  ];

  await pull({ orders: [{ ...order, order_type: null }], refunds: [refund('a', 5000)] });
  await pull({ refunds: [refund('b', 7000)] });
  expect(await stored()).toEqual([]);

  vi.setSystemTime(new Date('2026-12-23T04:00:00Z'));
  await pull({ orders: [order] });
  expect(await stored()).toEqual([{ id: 'nota' }, { id: 'a' }, { id: 'b' }]);
  expect(await query('SELECT unit FROM tarikan_tertunda')).toEqual([]);
});

async function pull(tables: Record<string, PulledRow[]>): Promise<void> {
  const outlet = { id: OUTLET_ID, name: 'Pusat' };
  const answer = { ...tables, outlet, server_time: new Date().toISOString() };
  await applyPullAnswer(OUTLET_ID, answer, await PullCursor.read());
}
