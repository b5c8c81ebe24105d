import { beforeEach, expect, test, vi } from 'vitest';
import { getFirst, query, run, runBatch } from '@/db/database';
import { serverNowIso } from '@/lib/server-clock';
import { todayWib } from '@/lib/time';
import { gabungBillSemua } from '@/services/bills/merge-bills';
import { mergeOpenOrders } from '@/services/bills/merge-orders';
import { notaUntukDisatukan } from '@/services/bills/bill-orders';
import { pisahNotaTerbuka } from '@/services/bills/split-bill';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { readOrderDeposit } from '@/services/order/ground/deposit';
import {
  findGuestsOfBill,
  findPossibleGuests,
  guestsWhoLeftStatements,
} from '@/services/order/ground/possible-guests';
import { promoteOpenOrderToPaid } from '@/services/order/pay/pay-bill';
import { cancelBill } from '@/services/order/undo/cancel-void';
import { openTestDatabase } from '#test/database';
import { reservationOf, reserveTable } from '#test/reservations';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import {
  completeReservationsOf,
  findBillOfGuests,
  giveBillToGuests,
  listBillsAt,
  listTodayTableReservations,
  noteOthersBill,
  othersWithoutBillAt,
  setReservationStatus,
} from './reservations';
import { listRoomsWithTables } from './rooms';
import { listTableBookings } from './table-bookings';
import { moveOpenOrder } from './tables.service';

const DP = 50_003;
let counter: Counter;
let tables: string[];

beforeEach(async () => {
  await openTestDatabase({ sample: true });
  await run('DELETE FROM dining_reservations');
  counter = await openCounter();
  tables = (await query<{ id: string }>('SELECT id FROM dining_tables ORDER BY table_number')).map(
    ({ id }) => id,
  );
});

test.each([0, DP])(
  'guests with a deposit of %i who were served before they were seated have one bill, and leave when it is paid',
  async (depositAmount) => {
    const bill = await serve(tables[0]!);
    const guests = await book({ depositAmount });
    const billsThere = () => listBillsAt(tables[0]!, counter.outlet.id);
    expect(await billsThere()).toMatchObject([{ id: bill, isBooked: false }]);
    await setReservationStatus(guests, 'seated', counter.owner, { tableId: tables[0], orderId: bill });
    expect(await billsThere()).toMatchObject([{ id: bill, isBooked: true }]);
    const own = async (id: string) => (await findBillOfGuests(id))?.id;
    expect([await own(guests), await own(await book())]).toEqual([bill, undefined]);
    expect(await dueOf(bill)).toBe(depositAmount);
    expect(await pay(bill)).toBe(depositAmount);
    expect(await coloursOf()).toEqual(['available', 'available']);
    expect(await dueOf(await serve(tables[0]!))).toBe(0);
  },
);

test('of two bills that two tablets have made for the same guests, one carries their deposit', async () => {
  const guests = await seat();
  const [first, second] = [await serve(tables[0]!), await serve(tables[0]!)];
  // As the other tablet has stored it.
  await run('UPDATE orders SET reservation_id = ?, deposit_amount = ? WHERE id = ?', [guests, DP, second]);
  expect([await dueOf(first), await dueOf(second)]).toEqual([DP, 0]);
  await run('UPDATE dining_reservations SET order_id = ?', [second]);
  expect([await dueOf(first), await dueOf(second)]).toEqual([0, DP]);
  expect(await pay(second)).toBe(DP);
  await run('UPDATE dining_reservations SET order_id = ?', [first]);
  expect(await pay(first)).toBe(0);
});

test('the bills that two tablets have made for the same guests can be joined where their deposit is, and the other one divided', async () => {
  const guests = await seat();
  const [first, second] = [await serve(tables[0]!), await serve(tables[0]!)];
  await run('UPDATE orders SET reservation_id = ?, deposit_amount = ? WHERE id = ?', [guests, DP, second]);
  await expect(gabungBillSemua(second, [first], counter.owner)).rejects.toThrow('punya DP');
  const divide = async (bill: string) => {
    const [line] = await query<{ id: string }>('SELECT id FROM order_items WHERE order_id = ?', [bill]);
    return pisahNotaTerbuka(bill, [{ id: line!.id, jumlah: 1 }], counter.owner);
  };
  await expect(divide(first)).rejects.toThrow('ber-DP tidak bisa dipisah');
  const { baruId } = await divide(second);
  await gabungBillSemua(first, [second, baruId], counter.owner);
  expect(await dueOf(first)).toBe(DP);
  expect(await pay(first)).toBe(DP);
});

test('an order from a phone is that of the guests at its table once somebody says so', async () => {
  const guests = await seat();
  const order = await serve(tables[1]!);
  await run('UPDATE orders SET table_id = ?, asal_pusat = 1', [tables[0]!]);
  const place = { orderType: 'dine_in', tableId: tables[0]!, outletId: counter.outlet.id } as const;
  const ask = () => findPossibleGuests({ ...place, orderId: order, reservationId: null });
  expect(await ask()).toEqual([{ id: guests, customer_name: 'Dewi', deposit_amount: DP }]);
  await giveBillToGuests(guests, order, counter.owner);
  expect([await dueOf(order), await ask()]).toEqual([DP, []]);
});

test('guests whom others have joined are still asked about their deposit', async () => {
  const order = await serve(tables[1]!);
  await run('UPDATE orders SET table_id = ?', [tables[0]!]);
  const guests = await seat();
  await seat({ tableId: tables[1], depositAmount: 0 });
  await mergeOpenOrders(order, [await serve(tables[1]!)]);
  expect(await findGuestsOfBill(order)).toMatchObject([{ id: guests }]);
  await giveBillToGuests(guests, order, counter.owner);
  expect([await dueOf(order), await findGuestsOfBill(order)]).toEqual([DP, []]);
});

test('who has paid all of a bill by phone keeps the deposit, and the next guests are asked', async () => {
  const guests = await seat();
  const order = await serve(tables[0]!);
  expect(await pay(order, { byGuest: true, dpLayar: 0 })).toBe(0);
  expect((await reservationOf(guests)).status).toBe('completed');
  const next = await serve(tables[0]!);
  expect(await dueOf(next)).toBe(0);
  const place = { orderType: 'dine_in', tableId: tables[0]!, outletId: counter.outlet.id } as const;
  expect(await findPossibleGuests({ ...place, orderId: next, reservationId: null })).toHaveLength(1);
  await pay(next);
  // Whoever is seated there with a deposit of their own comes first.
  await seat({ customerName: 'Hadi', depositAmount: 100_000 });
  expect(await dueOf(await serve(tables[0]!))).toBe(100_000);
});

test('the plan, the day’s list and the bookings of a table say the same of guests whose order is called off, and who then sit down anew', async () => {
  const guests = await seat();
  const shown = async () => {
    const [listed] = await listTodayTableReservations(counter.outlet.id);
    const booked = await listTableBookings(counter.outlet.id, todayWib());
    return [listed!.bill, ...(await coloursOf()), booked.length];
  };
  expect(await shown()).toEqual(['none', 'occupied', 'available', 1]);
  const bill = await serve(tables[0]!);
  expect(await shown()).toEqual(['open', 'occupied', 'available', 1]);
  await cancelBill([bill], { userId: counter.owner, approvedBy: null, reason: 'Salah input' });
  expect(await shown()).toEqual(['undone', 'available', 'available', 0]);
  await setReservationStatus(guests, 'seated', counter.owner, { tableId: tables[1] });
  expect(await shown()).toEqual(['none', 'available', 'occupied', 1]);
  // Whoever sits there with a deposit isn't asked about it.
  const next = await serve(tables[1]!);
  expect([await dueOf(next), await findGuestsOfBill(next)]).toEqual([DP, []]);
});

test.each([
  ['whose order was called off', true],
  ['who have sat down elsewhere', false],
])('guests %s are asked about by their name at another table', async (_, isCalledOff) => {
  const guests = await seat();
  if (isCalledOff) {
    const request = { userId: counter.owner, approvedBy: null, reason: 'Salah input' };
    await cancelBill([await serve(tables[0]!)], request);
  }
  const [bill, others] = [await serve(tables[1]!), await serve(tables[1]!)];
  await run("UPDATE orders SET customer_name = 'dewi ' WHERE id = ?", [bill]);
  const asked = async (id: string) => (await findGuestsOfBill(id)).map((one) => one.id);
  expect([await asked(bill), await asked(others)]).toEqual([[guests], []]);
  await giveBillToGuests(guests, bill, counter.owner);
  expect([await dueOf(bill), await asked(bill)]).toEqual([DP, []]);
});

test('guests who have changed places with others before they ordered are asked about by their name', async () => {
  const others = await seat();
  const guests = await seat({ customerName: 'Hadi', tableId: tables[1], depositAmount: 90_000 });
  const bill = await serve(tables[0]!, null, 'Hadi');
  expect(await dueOf(bill)).toBe(0);
  expect(await findGuestsOfBill(bill)).toMatchObject([{ id: guests }, { id: others }]);
  await giveBillToGuests(guests, bill, counter.owner);
  expect(await dueOf(bill)).toBe(90_000);
});

test('expected guests who sit elsewhere, and whom nobody has seated, are asked about by their name', async () => {
  const guests = await book({ customerName: 'Ratih', arrivalTime: '00:00' });
  await book({ customerName: 'Ratih', arrivalTime: '00:00', depositAmount: 0 });
  const bill = await serve(tables[1]!, null, 'Ratih');
  expect(await findGuestsOfBill(bill)).toMatchObject([{ id: guests }]);
  expect(await findGuestsOfBill(await serve(tables[2]!, null, 'Hadi'))).toEqual([]);
  await giveBillToGuests(guests, bill, counter.owner);
  expect([await dueOf(bill), await pay(bill)]).toEqual([DP, DP]);
  expect(await findGuestsOfBill(await serve(tables[1]!, null, 'Ratih'))).toEqual([]);
});

test('whoever has lunch where they are booked for the evening isn’t asked about that deposit yet', async () => {
  await book({ customerName: 'Ratih', reservationDate: '2026-05-02', arrivalTime: '19:00' });
  const asked = async (clock: string) => {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(`2026-05-02T${clock}+07:00`) });
    const place = { orderType: 'dine_in', tableId: tables[1]!, outletId: counter.outlet.id } as const;
    const bill = { ...place, orderId: null, reservationId: null, customerName: 'ratih' };
    return (await findPossibleGuests(bill)).length;
  };
  expect([await asked('12:30'), await asked('18:10'), await asked('20:30')]).toEqual([0, 1, 1]);
  vi.useRealTimers();
});

test('who has sat down at a table is in the way of others until they have a bill or have left', async () => {
  const first = await seat({ customerName: 'Sari' });
  const next = await book();
  const others = async (id: string) =>
    (await othersWithoutBillAt(tables[0]!, id, counter.outlet.id)).map(({ customer_name }) => customer_name);
  expect([await others(next), await others(first)]).toEqual([['Sari'], []]);
  const bill = await serve(tables[0]!);
  expect([await others(next), await listBillsAt(tables[0]!, counter.outlet.id)]).toMatchObject([
    [],
    [{ isBooked: true }],
  ]);
  await pay(bill);
  expect([await others(next), await listBillsAt(tables[0]!, counter.outlet.id)]).toEqual([[], []]);
});

test('guests without a deposit can join others or move, and leave both tables free', async () => {
  const guests = await seat({ depositAmount: 0 });
  const bill = await serve(tables[0]!);
  await moveOpenOrder(bill, tables[1]!, counter.owner);
  expect(await coloursOf()).toEqual(['available', 'occupied']);
  const friends = await serve(tables[1]!);
  await mergeOpenOrders(friends, [bill]);
  expect((await reservationOf(guests)).order_id).toBe(friends);
  await pay(friends);
  expect(await coloursOf()).toEqual(['available', 'available']);
  expect((await reservationOf(guests)).status).toBe('completed');
});

test('guests who were served and moved here before this tablet heard of them are asked about where they sit now', async () => {
  const known = await serve(tables[0]!);
  await run('UPDATE orders SET is_dirty = 0, synced_at = created_at');
  await moveOpenOrder(known, tables[1]!, counter.owner);
  const [bill, paid] = [await serve(tables[0]!), await serve(tables[0]!)];
  const guests = await book();
  for (const moved of [bill, paid]) await moveOpenOrder(moved, tables[1]!, counter.owner);
  // As another tablet has noted it, while the first of them ordered.
  await run(
    "UPDATE dining_reservations SET status = 'seated', updated_at = (SELECT created_at FROM orders WHERE id = ?)",
    [bill],
  );
  const hear = async () => runBatch(await guestsWhoLeftStatements(query));
  await hear();
  const place = { orderType: 'dine_in', tableId: tables[1]!, outletId: counter.outlet.id } as const;
  const ask = (orderId: string) => findPossibleGuests({ ...place, orderId, reservationId: null });
  expect([await ask(known), await ask(bill)]).toMatchObject([[], [{ id: guests }]]);
  expect((await reservationOf(guests)).status).toBe('seated');
  await pay(paid);
  await hear();
  expect(await reservationOf(guests)).toMatchObject({ status: 'completed', order_id: paid });
});

test('guests whom another tablet has moved, and whose money it has taken, have left', async () => {
  const guests = await seat({ depositAmount: 0 });
  const order = await serve(tables[1]!);
  await run('UPDATE orders SET table_id = ?', [tables[0]!]);
  // As a sync brings it.
  await run("UPDATE orders SET table_id = ?, status = 'paid'", [tables[1]!]);
  await runBatch(await guestsWhoLeftStatements(query));
  expect(await reservationOf(guests)).toMatchObject({ status: 'completed', order_id: order });
  expect(await coloursOf()).toEqual(['available', 'available']);
});

test('seated guests whom another tablet has moved have nothing to do with who left that table before', async () => {
  const guests = await seat();
  await pay(await serve(tables[1]!));
  // As a sync brings it.
  await run('UPDATE dining_reservations SET table_id = ?, updated_at = ?', [tables[1]!, serverNowIso()]);
  await runBatch(await guestsWhoLeftStatements(query));
  expect(await reservationOf(guests)).toMatchObject({ status: 'seated', order_id: null });
});

test('an order for others at the table of seated guests leaves them their deposit, also where it is divided', async () => {
  const guests = await seat();
  const others = await serve(tables[0]!, null, '', [guests]);
  expect([await dueOf(others), await findGuestsOfBill(others)]).toEqual([0, []]);
  const [line] = await query<{ id: string }>('SELECT id FROM order_items WHERE order_id = ?', [others]);
  const { baruId: part } = await pisahNotaTerbuka(others, [{ id: line!.id, jumlah: 1 }], counter.owner);
  expect(await findGuestsOfBill(part)).toEqual([]);
  // They order more, and somebody says only then whose it isn't.
  const more = await serve(tables[0]!);
  expect(await findGuestsOfBill(more)).toMatchObject([{ id: guests }]);
  await noteOthersBill(more, [guests]);
  expect(await findGuestsOfBill(more)).toEqual([]);
  for (const bill of [others, part, more]) expect(await pay(bill)).toBe(0);
  await runBatch(await guestsWhoLeftStatements(query));
  expect(await reservationOf(guests)).toMatchObject({ status: 'seated', order_id: null });
});

test('the bill of those who sat there before frees nothing', async () => {
  const strangers = await serve(tables[0]!);
  const guests = await seat({ depositAmount: 0 });
  await pay(strangers);
  expect((await reservationOf(guests)).status).toBe('seated');
  expect(await coloursOf()).toEqual(['occupied', 'available']);
});

test('what guests order beside the bill with their deposit joins that', async () => {
  await seat();
  const [bill, more] = [await serve(tables[0]!), await serve(tables[0]!)];
  await run("UPDATE orders SET tagihan_tamu_id = 'tamu'");
  expect((await notaUntukDisatukan(more)).map(({ id }) => id)).toEqual([bill, more]);
});

const book = (changes: Parameters<typeof reserveTable>[1] = {}) =>
  reserveTable(counter, { tableId: tables[0], depositAmount: DP, ...changes });

async function seat(changes: Parameters<typeof reserveTable>[1] = {}): Promise<string> {
  const guests = await book(changes);
  await setReservationStatus(guests, 'seated', counter.owner);
  return guests;
}

async function serve(
  tableId: string,
  reservationId: string | null = null,
  customerName = '',
  strangersTo: readonly string[] = [],
): Promise<string> {
  const place = { orderType: 'dine_in', tableId, reservationId, strangersTo, customerName } as const;
  const { payment: _, ...sale } = cashSale(counter, await cartOf(9, 9), place);
  return (await saveOrderOpen({ ...sale, deliveryPartnerId: null })).orderId;
}

const dueOf = async (orderId: string) => (await readOrderDeposit(orderId)).dp;

/** With what is shown as due. Gives the deposit that was taken off. */
async function pay(orderId: string, changes: { byGuest?: boolean; dpLayar?: number } = {}): Promise<number> {
  const { items, potonganDimuat } = await resumeOrderToCart(orderId);
  const sale = cashSale(counter, items);
  const dpLayar = changes.dpLayar ?? (await dueOf(orderId));
  const payment = {
    method: 'cash',
    cashTendered: sale.totals.total - dpLayar,
    changeAmount: 0,
    proofImage: null,
  } as const;
  await promoteOpenOrderToPaid({ ...sale, orderId, potonganDimuat, ...changes, dpLayar, payment });
  await completeReservationsOf(orderId, counter.owner);
  const stored = await getFirst<{ dp: number }>('SELECT deposit_amount AS dp FROM orders WHERE id = ?', [
    orderId,
  ]);
  return stored!.dp;
}

async function coloursOf(): Promise<string[]> {
  const rooms = await listRoomsWithTables(counter.outlet.id);
  const all = new Map(rooms.flatMap(({ meja }) => meja.map(({ id, status }) => [id, status])));
  return [all.get(tables[0]!)!, all.get(tables[1]!)!];
}
