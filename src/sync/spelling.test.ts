import { afterEach, expect, test } from 'vitest';
import { query, run } from '@/db/database';
import { calculateOrderTotals } from '@/lib/money/order-totals';
import { todayWib } from '@/lib/time';
import { clockIn, findOpenAttendance } from '@/services/accounts/absensi.service';
import { recordExpense, sumExpenses } from '@/services/cash/expense.service';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { OUTLET_ID } from '#test/accounts';
import { openConnectedTablet } from '#test/central-server/connected';
import type { Habits } from '#test/central-server/habits';
import type { CentralServer } from '#test/central-server/server';
import { cartOf, cashSale, openCounter } from '#test/sale';
import { sinkronSedangBerjalan, syncNow } from './sync.service';

let server: CentralServer;
afterEach(async () => {
  await server.close();
  await expect.poll(sinkronSedangBerjalan).toBe(false);
});

test.each<Partial<Habits>>([
  { saysTrueAndFalse: true, writesTimes: 'with its zone', writesDays: 'as its own midnight' },
  { writesAmountsAsText: true, writesTimes: 'without zone', writesDays: 'as midnight' },
  { leavesTextsEmpty: true, writesTimes: 'to the microsecond', stampsRows: true, stampsExactly: true },
])(
  'a server that writes in its own way changes no sum, hides nobody and is sent nothing twice: %o',
  async (habits) => {
    server = await openConnectedTablet();
    const { records } = server.business.sync;
    Object.assign(server.business.habits, habits);
    const counter = await openCounter();
    const [refused, kept, added] = await cartOf(1, 2, 1);
    const { payment: _, ...bill } = cashSale(counter, [refused!, kept!]);
    const { orderId } = await saveOrderOpen({ ...bill, deliveryPartnerId: null });
    await clockIn(OUTLET_ID, counter.seller);
    await recordExpense({
      outletId: OUTLET_ID,
      userId: counter.owner,
      shiftId: null,
      categoryId: null,
      description: 'Es batu',
      amount: 15_000,
      expenseDate: todayWib(),
      paymentSource: 'bank',
      isRecurring: false,
      notes: null,
    });
    await sync();

    // The kitchen has run out of it, and the guests order something else at another tablet.
    const [line] = records.under('order_items', orderId).filter(({ data }) => data.name === refused!.name);
    records.change('order_items', line!.data.id, { cancelled: 1, cancel_reason: 'Habis' });
    const { menu_item_id, name, unit_price } = added!;
    const dish = { menu_item_id, name, unit_price, quantity: 1, subtotal: unit_price };
    records.store('order_items', { ...line!.data, ...dish, id: crypto.randomUUID(), cancelled: 0 });
    records.change('orders', orderId, { updated_at: new Date(Date.now() + 60_000).toISOString() });
    await run("UPDATE orders SET notes = 'Tanpa es', is_dirty = 1 WHERE id = ?", [orderId]);
    await sync();

    const { total } = calculateOrderTotals([kept!, added!], counter.outlet, [], 0);
    expect(await query('SELECT total, is_dirty FROM orders')).toEqual([{ total, is_dirty: 0 }]);
    expect(records.find('orders', orderId)!.data.total).toBe(total);
    expect(await sumExpenses(OUTLET_ID, todayWib(), todayWib())).toBe(15_000);
    expect(await findOpenAttendance(OUTLET_ID, counter.seller)).not.toBeNull();
    const pushes = () => server.calls.filter(({ path }) => path.endsWith('/push')).length;
    const sent = pushes();
    records.change('orders', orderId, {});
    await sync();
    expect(pushes()).toBe(sent);
  },
);

async function sync(): Promise<void> {
  for (let run = 0; run < 3; run += 1) await syncNow(true);
}
