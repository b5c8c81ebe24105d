import { expect, test } from 'vitest';
import { saveOrder } from '@/services/order/pay/save-paid';
import { openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter } from '#test/sale';
import { shiftSummaryExportRows } from './shift-recap';
import { getShiftSummary } from './shift-summary.service';

test('an exported shift names each sum once, as a plain number', async () => {
  await openTestDatabase({ sample: true });
  const counter = await openCounter(50_000);
  const sale = cashSale(counter, await cartOf(2));
  await saveOrder(sale);
  const rows = shiftSummaryExportRows(await getShiftSummary(counter.shiftId));
  expect(new Set(rows.map(({ metric }) => metric)).size).toBe(rows.length);
  expect(Object.fromEntries(rows.map(({ metric, value }) => [metric, value]))).toMatchObject({
    Shift: 'Pagi',
    'Modal Awal': 50_000,
    'Sales Cash': sale.totals.total,
    'Sales QRIS': 0,
    'Expected Cash': 50_000 + sale.totals.total,
    'Actual Cash': '',
    'Jumlah Transaksi': 1,
  });
});
