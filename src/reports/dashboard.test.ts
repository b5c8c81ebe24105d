import { beforeEach, expect, test, vi } from 'vitest';
import { run, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { insertRow } from '@/db/statements';
import { wibDayPeriod } from '@/lib/report-period';
import * as backupKeys from '@/services/device/backup-keys';
import { openTestDatabase } from '#test/database';
import { openCounter, type Counter } from '#test/sale';
import { collectDashboardAlerts } from './alerts';
import { loadTopItems, loadWeeklyRevenue } from './dashboard';
import { kitchenPerformanceReport } from './kitchen';
import { loadTodayStats } from './today';

const NOW = new Date('2026-05-20T12:00:00.000Z');
const TODAY = '2026-05-20';
let counter: Counter;

beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
  vi.spyOn(backupKeys, 'hasBackupPassword').mockResolvedValue(true);
  await run('UPDATE shifts SET opened_at = ?', ['2026-05-20T07:10:00.000Z']);
});

/** A paid order of these lines: what each was called, how much of it, in what unit, for how much. */
async function sold(id: string, discount: number, lines: [string, number, string | null, number][]) {
  const created_at = NOW.toISOString();
  await runBatch([
    insertRow('orders', {
      id,
      local_order_number: id,
      outlet_id: counter.outlet.id,
      order_type: 'takeaway',
      status: 'paid',
      discount_amount: discount,
      total: lines.reduce((sum, [, , , subtotal]) => sum + subtotal, -discount),
      created_at,
    }),
    ...lines.map(([name, quantity, satuan, subtotal], index) =>
      insertRow('order_items', {
        id: `${id}-${index}`,
        order_id: id,
        name,
        quantity,
        satuan,
        unit_price: subtotal / quantity,
        subtotal,
        created_at,
      }),
    ),
    insertRow('order_discounts', {
      id,
      order_id: id,
      type: 'discount_order',
      value_type: 'nominal',
      value: discount,
      amount: discount,
    }),
  ]);
}

test('today’s best sellers bear their share of the discount, each unit by itself', async () => {
  await sold('a', 10_000, [
    ['Beras', 500, 'gram', 60_000],
    ['Kopi', 3, null, 40_000],
  ]);
  await sold('b', 0, [['Beras', 2, 'kg', 30_000]]);
  expect(await loadTopItems(counter.outlet.id, TODAY)).toMatchObject([
    { name: 'Beras', satuan: 'gram', qty: 500, revenue: 54_000 },
    { name: 'Kopi', satuan: null, qty: 3, revenue: 36_000 },
    { name: 'Beras', satuan: 'kg', qty: 2, revenue: 30_000 },
  ]);
  expect(await loadTodayStats(counter.outlet.id, TODAY)).toMatchObject({
    todayRevenue: 120_000,
    avgOrderValue: 60_000,
    activeShift: { shiftId: counter.shiftId, openingCash: 100_000 },
  });
  vi.useFakeTimers({ toFake: ['Date'], now: NOW });
  expect(await loadWeeklyRevenue(counter.outlet.id)).toEqual([{ date: TODAY, revenue: 120_000 }]);
  vi.useRealTimers();
});

test('the kitchen’s minutes run from when a dish was sent, and exactly the limit isn’t slow', async () => {
  await sold('a', 0, [
    ['Soto', 1, null, 1],
    ['Soto', 1, null, 1],
    ['Es', 1, null, 1],
  ]);
  await run("UPDATE orders SET created_at = '2026-05-20T11:00:00.000Z'");
  const ready = (id: string, time: string) =>
    run('UPDATE order_items SET ready_at = ? WHERE id = ?', [time, id]);
  await ready('a-0', '2026-05-20T12:15:00.000Z');
  await ready('a-1', '2026-05-20T12:15:30.000Z');
  const query = { outletId: counter.outlet.id, ...wibDayPeriod(TODAY) };
  expect(await kitchenPerformanceReport(query)).toEqual({
    items: [
      {
        menu_item_id: null,
        name: 'Soto',
        served_count: 2,
        avg_minutes: 15.3,
        max_minutes: 15.5,
        slow_count: 1,
      },
    ],
    total_items: 2,
    avg_minutes: 15.3,
    slow_count: 1,
    unfinished_count: 1,
  });
});

test('the owner is told what to look after, and nothing when all is well', async () => {
  const { id } = counter.outlet;
  const settings = { mode: 'online', last_backup_date: '2026-05-18' };
  await runBatch(Object.entries(settings).map(([key, value]) => settingUpsertStatement(key, value)));
  const lastSyncAt = '2026-05-20T09:30:00.000Z';
  const sync = () => Promise.resolve({ lastSyncAt, pendingBreakdown: {} });
  expect(await collectDashboardAlerts(id, counter.owner, sync, NOW)).toEqual([]);

  await runBatch([
    insertRow('inventory_materials', { id: 'beras', name: 'Beras', unit: 'kg', min_stock: 5 }),
    insertRow('outlet_stocks', { id: 'beras', outlet_id: id, material_id: 'beras', quantity: 5 }),
    insertRow('shifts', {
      id: 'kemarin',
      outlet_id: id,
      opened_at: '2026-05-19T01:00:00.000Z',
      status: 'closed',
    }),
    insertRow('orders', {
      id: 'sisa',
      local_order_number: 'sisa',
      outlet_id: id,
      shift_id: 'kemarin',
      order_type: 'takeaway',
      status: 'open',
      total: 45_000,
    }),
  ]);
  const later = new Date('2026-05-21T02:10:00.000Z');
  const pendingBreakdown = { orders: 2, shifts: 1, stock_mutations: 4, customers: 9 };
  const unsent = vi.fn(() => Promise.resolve({ lastSyncAt, pendingBreakdown }));
  const messages = async () =>
    (await collectDashboardAlerts(id, counter.owner, unsent, later)).map(({ message }) => message);
  expect(await messages()).toEqual([
    '1 bahan baku di bawah stok minimum',
    expect.stringMatching(/^Shift belum ditutup lebih dari 12 jam \(sejak 20\/05\/2026 /),
    '1 pesanan dari shift sebelumnya belum dibayar, senilai Rp 45.000',
    'Belum sync 17 jam lalu. Ada 7 transaksi pending.',
  ]);
  const wayToShift = async (userId: string) =>
    (await collectDashboardAlerts(id, userId, sync, later)).find(({ type }) => type === 'shift_overdue')!
      .linkPath;
  expect(await wayToShift(counter.owner)).toBe('/shift/close');
  expect(await wayToShift('atasan lain')).toBe(`/shift/summary/${counter.shiftId}`);
  await run("UPDATE app_settings SET value = 'offline' WHERE key = 'mode'");
  await run("DELETE FROM app_settings WHERE key = 'last_backup_date'");
  unsent.mockClear();
  expect((await messages()).slice(3)).toEqual([
    'Belum backup sejak belum pernah. Segera backup untuk keamanan data.',
  ]);
  vi.mocked(backupKeys.hasBackupPassword).mockResolvedValue(false);
  expect((await messages()).slice(3)).toEqual([
    'Backup tidak berjalan karena sandi cadangan belum disetel. Owner perlu menyetelnya.',
  ]);
  expect(unsent).not.toHaveBeenCalled();
});
