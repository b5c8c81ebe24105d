import { getFirst, query, runBatch, type BatchStatement } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow } from '@/db/statements';
import { readAuditPage } from '@/reports/audit-log';
import { HISTORY_LIMIT, listOrderHistory } from '@/services/order/lists/order-history';
import { saveOrder } from '@/services/order/pay/save-paid';
import { openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter } from '#test/sale';
import { at, note } from './tell';

const SALES = 60;
const READS = 20;
const ORDERS = 100_000;

/** What a sale costs beside its bare SQL, with an empty history and with a long one. */
export async function benchSale(): Promise<void> {
  await openTestDatabase({ sample: true });
  const counter = await openCounter();
  const lines = (await cartOf(1, 1, 1, 1, 1)).flatMap((line) =>
    Array.from({ length: 5 }, () => ({ ...line, line_id: crypto.randomUUID() })),
  );
  const sell = () => saveOrder(cashSale(counter, lines));
  await sell();
  const bareSell = async () => runBatch(await bareSale());
  const [sale, bare] = await medians(SALES, sell, bareSell);
  await fillHistory(counter.outlet.id);
  const [later, bareLater] = await medians(SALES, sell, bareSell);
  const range = { from: '2025-01-01', to: '2099-12-31' };
  const read = { outletId: counter.outlet.id, ...range };
  const [history, bareHistory] = await medians(
    READS,
    () => listOrderHistory({ ...read, status: '', search: '', ownerId: null }),
    () => query('SELECT * FROM orders ORDER BY created_at DESC LIMIT ?', [HISTORY_LIMIT]),
  );
  const [log, bareLog] = await medians(
    READS,
    () =>
      readAuditPage({ ...read, fromIso: range.from, toIso: range.to, viewerId: counter.owner, page: 100 }),
    () => query('SELECT * FROM audit_log ORDER BY created_at DESC LIMIT 50 OFFSET 5000'),
  );
  for (const [what, ms, bareMs] of [
    [`sale of ${lines.length} lines`, sale, bare],
    [`the same after ${ORDERS} orders`, later, bareLater],
    ['list of past orders', history, bareHistory],
    ['page 100 of the audit log', log, bareLog],
  ] as const) {
    note(what, ms);
    const times = `${ms.toFixed(2).padStart(6)} ms  bare SQL ${bareMs.toFixed(2).padStart(6)} ms`;
    console.info(`${what.padEnd(30)} ${times}  ${(ms / bareMs).toFixed(2)} ×`);
  }
}

/** The rows of the last sale, copied under new ids. */
async function bareSale(): Promise<BatchStatement[]> {
  const order = (await getFirst<Tables['orders']>('SELECT * FROM orders ORDER BY rowid DESC LIMIT 1'))!;
  const items = await query<Tables['order_items']>('SELECT * FROM order_items WHERE order_id = ?', [
    order.id,
  ]);
  const id = crypto.randomUUID();
  return [
    insertRow('orders', { ...order, id, local_order_number: `B-${id}` }),
    ...items.map((item) => insertRow('order_items', { ...item, id: crypto.randomUUID(), order_id: id })),
  ];
}

function fillHistory(outletId: string): Promise<void> {
  const each = `WITH RECURSIVE urutan (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM urutan WHERE n < ${ORDERS})`;
  const time = `strftime('%Y-%m-%dT%H:%M:%fZ', '2025-01-01', '+' || n || ' minutes')`;
  return runBatch([
    {
      statement: `${each}
        INSERT INTO orders (id, local_order_number, outlet_id, order_type, total, status, created_at, is_dirty)
        SELECT 'lama-' || n, 'T1-20250101-' || n, ?, 'takeaway', 10000, 'paid', ${time}, 0 FROM urutan`,
      values: [outletId],
    },
    {
      statement: `${each} INSERT INTO audit_log (id, action, category, target_id, created_at)
        SELECT 'lama-' || n, 'order_created', 'order', 'lama-' || n, ${time} FROM urutan`,
    },
  ]);
}

/** In turn, so that both meet the same moments of a busy machine. */
async function medians(
  times: number,
  ...tasks: [() => Promise<unknown>, () => Promise<unknown>]
): Promise<[number, number]> {
  const taken: [number[], number[]] = [[], []];
  for (let turn = 0; turn < times; turn += 1) {
    for (const [place, task] of tasks.entries()) {
      const start = performance.now();
      await task();
      taken[place]!.push(performance.now() - start);
    }
  }
  return [at(taken[0], 0.5), at(taken[1], 0.5)];
}
