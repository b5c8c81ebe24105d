import { expect, test } from 'vitest';
import { execute, getFirst, reopenDatabase, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { savePrinterConfig } from '@/printing/printer-configs';
import { findOpenAttendance } from '@/services/accounts/absensi.service';
import { readExpectedCash } from '@/services/cash/drawer-cash';
import { getOpenShiftOfUser } from '@/services/cash/shift.service';
import { listBillsAt } from '@/services/floor/reservations';
import { findOutsideOrdersToPrint } from '@/services/kitchen/outside-orders';
import { openOrdersOfShift } from '@/services/order/lists/open-orders';
import { saveOrder } from '@/services/order/pay/save-paid';
import { listOutstandingPostings } from '@/services/stock/postings';
import { listStockMutations } from '@/services/stock/stock-history';
import { tellKitchenOf } from '@/stores/kitchen-print.store';
import { openTestDatabase, stepsOf } from '#test/database';
import { FakePrinter, plugInPrinters } from '#test/printer/fake-bluetooth';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';

const DAYS = 1000;

test('after years, the counter, its drawer and its kitchen read no more than in the first month', async () => {
  await openTestDatabase({ sample: true });
  const counter = await openCounter();
  await runBatch([settingUpsertStatement('device_id', 'ini')]);
  plugInPrinters({ dapur: new FakePrinter() });
  for (const type of ['dapur', 'bar'] as const) await savePrinterConfig({ type, device_id: 'dapur' });
  await execute(`INSERT INTO inventory_materials (id, name, unit) VALUES ('beras', 'Beras', 'kg')`);
  // Nor does a start, which looks for what older versions have left undone.
  const work = () => workAt(counter).then(reopenDatabase);
  await execute(history(30, counter));
  const first = await stepsOf(work);
  await execute(history(DAYS, counter));
  const grown = [...(await stepsOf(work))].filter(([sql, steps]) => steps > first.get(sql)! + DAYS);
  expect(grown).toEqual([]);
});

async function workAt(counter: Counter): Promise<void> {
  const { outlet, owner, shiftId } = counter;
  const { orderId } = await saveOrder(cashSale(counter, await cartOf(1, 1)));
  await tellKitchenOf(orderId);
  expect(
    await getFirst('SELECT 1 FROM kot_tercetak WHERE order_id = ? AND qty = 1', [orderId]),
  ).not.toBeNull();
  await getOpenShiftOfUser(owner, outlet.id);
  await readExpectedCash(shiftId);
  await openOrdersOfShift(outlet.id, shiftId);
  await findOpenAttendance(outlet.id, owner);
  await listBillsAt('meja', outlet.id);
  await findOutsideOrdersToPrint(outlet.id, new Date().toISOString());
  await listOutstandingPostings(outlet.id);
  await listStockMutations({ outletId: outlet.id, type: 'spoilage' });
  await listStockMutations({ outletId: outlet.id, materialId: 'beras', limit: 20 });
}

/** So many days, yesterday the last of them, each with its drawer, sale, ticket, purchase and movement of stock. */
function history(days: number, { outlet, owner }: Counter): string {
  const each = `WITH RECURSIVE hari (n, at) AS (
    SELECT 1, strftime('%Y-%m-%dT%H:%M:%fZ', 'now', '-1 day')
    UNION ALL SELECT n + 1, strftime('%Y-%m-%dT%H:%M:%fZ', at, '-1 day') FROM hari WHERE n < ${days})`;
  const rows = {
    'shifts (id, outlet_id, user_id, opened_at, closed_at, opening_cash, status)': `'${outlet.id}', '${owner}', at, at, 0, 'closed'`,
    'cash_mutations (id, shift_id, type, amount, created_at)': `${days} || '-' || n, 'cash_out', 1, at`,
    'orders (id, local_order_number, order_type, outlet_id, status, created_at)': `'L' || ${days} || n, 'takeaway', '${outlet.id}', 'paid', at`,
    'kot_tercetak (order_item_id, tujuan, order_id, nama, qty)': `'dapur', ${days} || '-' || n, 'Nasi', 1`,
    'inventory_postings (id, order_id, outlet_id, kind, status, created_at, updated_at)': `${days} || '-' || n, '${outlet.id}', 'deduct', 'done', at, at`,
    'stock_mutations (id, outlet_id, material_id, type, quantity, created_at)': `'${outlet.id}', 'beras', 'order_deduct', -1, at`,
    'attendances (id, outlet_id, user_id, work_date, clock_in, clock_out, created_at)': `'${outlet.id}', '${owner}', date(at), at, at, at`,
    'loyalty_point_logs (id, member_id, points_delta, reason, created_at, is_dirty)': `'ani', 1, 'purchase', at, 1`,
    'purchase_orders (id, outlet_id, purchase_date, total_amount, created_at)': `'${outlet.id}', date(at), 1, at`,
    'purchase_order_items (id, purchase_order_id, material_id, quantity, unit_cost, total_cost)': `${days} || '-' || n, 'beras', 1, 1, 1`,
  };
  return Object.entries(rows)
    .map(
      ([into, values]) =>
        `${each} INSERT OR IGNORE INTO ${into} SELECT ${days} || '-' || n, ${values} FROM hari;`,
    )
    .join('\n');
}
