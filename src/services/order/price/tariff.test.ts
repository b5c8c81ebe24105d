/*
 * Checks which tariff an order is charged by, what a deposit locks on a bill, and which deposit an
 * order may count. The choice of tariff is tested on plain objects, the rest on a database opened
 * anew for each test. The tests of a locked bill share a setup that reserves, saves the bill under
 * a tariff of its own and resumes it, in that order, and then try to pay, alter or edit it. The
 * tests of a deposit vary the reservation, the order that holds it and the clock.
 */
import type { OrderStatus } from '@/lib/order/order-values';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { getFirst, query, run, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow, updateRow } from '@/db/statements';
import type { CartLine } from '@/lib/order/cart-line';
import { calculateOrderTotals } from '@/lib/money/order-totals';
import { todayWib } from '@/lib/time';
import { openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { promoteOpenOrderToPaid } from '@/services/order/pay/pay-bill';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { readStoredBill } from '@/services/order/ground/stored-bill';
import { updateOpenOrder } from '@/services/order/bill/update-bill';
import {
  PESAN_HARGA_TERKUNCI,
  PESAN_KUNCI_HARGA_BASI,
  PESAN_TARIF_KUNCI_BELUM_LENGKAP,
  assertLockedCartUnchanged,
  assertPriceLockAllowsEdit,
  resolveTariff,
} from './tariff';
import { resolveReservationDeposit } from '@/services/order/ground/deposit';

/**
 * Differs from the snapshot below in every field, so a result shows which of the two each value
 * came from.
 */
const outlet = {
  tax_type: 'pb1',
  tax_rate: 10,
  service_charge_rate: 5,
  price_mode: 'exclude',
  rounding_mode: 'nearest',
  rounding_to: 100,
} as const;
const snapshot = {
  tax_type_snapshot: 'ppn',
  tax_rate_snapshot: 11,
  service_charge_rate_snapshot: 0,
  price_mode_snapshot: 'include',
  rounding_mode_snapshot: null,
  rounding_to_snapshot: null,
} as const;

// The expected values are tax rate, price mode, rounding mode and rounding step. A step of 0 in
// the snapshot is kept, so zero does not count as missing. In the last case the unknown price mode
// "lain" discards the whole snapshot, including a rounding that would have been accepted by
// itself: the result is 10, exclude, nearest and 100, all from the outlet.
test.each<[string, object, unknown[]]>([
  ['keeps its own charges and takes the rounding of the outlet', {}, [11, 'include', 'nearest', 100]],
  [
    'keeps a rounding of its own',
    { rounding_mode_snapshot: 'up', rounding_to_snapshot: 0 },
    [11, 'include', 'up', 0],
  ],
  [
    'follows the outlet when its own charges make no sense',
    { price_mode_snapshot: 'lain', rounding_mode_snapshot: 'up', rounding_to_snapshot: 0 },
    [10, 'exclude', 'nearest', 100],
  ],
])('an order %s', (_, changes, expected) => {
  const tariff = resolveTariff(outlet, null, { ...snapshot, ...changes });
  expect([tariff.tax_rate, tariff.price_mode, tariff.rounding_mode, tariff.rounding_to]).toEqual(expected);
});

describe('on the database', () => {
  let counter: Counter;
  // One test below sets the clock to a fixed day. Without this the tests after it would go on
  // living on that day.
  afterEach(() => void vi.useRealTimers());
  beforeEach(async () => {
    await openTestDatabase({ sample: true });
    counter = await openCounter();
  });

  describe('a bill whose prices a deposit has locked', () => {
    let bill: string;
    let cart: CartLine[];
    beforeEach(async () => {
      await reserve('pesanan', { jenis: 'pesanan', deposit_amount: 20_000, status: 'confirmed' });
      const { payment: _, ...sale } = cashSale(counter, await cartOf(2, 1), { reservationId: 'pesanan' });
      // The tariff agreed with the order, which the bill must keep whatever the outlet charges
      // later.
      const kunciPesanan = { ...outlet, tax_rate: 12, price_mode: 'include' } as const;
      bill = (await saveOrderOpen({ ...sale, deliveryPartnerId: null, kunciPesanan })).orderId;
      // The cart is taken from the stored bill and not from the sale, so its lines are the ones
      // that the lock compares with.
      cart = (await resumeOrderToCart(bill)).items;
    });

    // Prices, taxability and the outlet's tariff all change after the bill was saved, and the bill
    // is resumed only then. Its total must still equal its subtotal, as the locked prices include
    // the tax. With the outlet's new tariff, 50 percent would come on top.
    test('is paid at the prices and the tax of then, less the deposit', async () => {
      await run('UPDATE menu_items SET base_price = base_price + 5000, is_taxable = 0');
      await run('UPDATE outlets SET tax_rate = 50, price_mode = ?', ['exclude']);
      const { kunciHarga } = await resumeOrderToCart(bill);
      const totals = calculateOrderTotals(cart, kunciHarga!);
      // The guest hands over exactly what the deposit of 20,000 leaves open, with no change. A
      // total of 50,000, for example, would leave 30,000 to pay.
      const due = totals.total - 20_000;
      const payment = { method: 'cash' as const, cashTendered: due, changeAmount: 0, proofImage: null };
      const { owner: userId, shiftId } = counter;
      const request = {
        orderId: bill,
        userId,
        shiftId,
        items: cart,
        orderDiscount: null,
        potonganDimuat: [],
      };
      await promoteOpenOrderToPaid({ ...request, totals, payment });
      expect(totals).toMatchObject({ total: totals.subtotal, taxIncluded: true });
    });

    // Builds a change that touches the first line alone, so that each refusal below can be put
    // down to one altered field.
    const first = (changes: Partial<CartLine>) => (lines: CartLine[]) => [
      { ...lines[0]!, ...changes },
      ...lines.slice(1),
    ];
    const discount = { amount: 1 } as CartLine['discount'];
    const extra = { modifier_id: 'm', option_id: 'o', option_name: 'Keju', price: 0 };
    // The cart with one line twice holds nothing but known lines, so it is caught only if repeated
    // lines are noticed too.
    test.each([
      ['a line missing', (lines: CartLine[]) => lines.slice(1)],
      ['one line twice', (lines: CartLine[]) => [lines[0]!, lines[0]!]],
      ['another quantity', first({ quantity: 3 })],
      ['another price', first({ unit_price: 1 })],
      ['another option', first({ modifiers: [extra] })],
      ['a discount', first({ discount })],
      ['a gift', first({ added_by_promo: 'promo' })],
    ])('is refused with %s', async (_, change) => {
      const stored = await readStoredBill(query, bill);
      // The untouched cart has to pass first. Otherwise a check that refused everything would
      // satisfy all the cases.
      expect(assertLockedCartUnchanged(stored, cart)).toEqual(cart);
      expect(() => assertLockedCartUnchanged(stored, change(cart))).toThrow(PESAN_HARGA_TERKUNCI);
    });

    // While the reservation stands, even saving the same cart again is refused. Once it is
    // cancelled the two checks trade places: the bill may be edited, but it can no longer be
    // settled as a locked cart, and the message for that is a different one.
    test('can be neither changed nor called off, until its order is', async () => {
      const totals = calculateOrderTotals(cart, outlet);
      const options = { userId: counter.owner, potonganDimuat: [] };
      await expect(updateOpenOrder(bill, cart, totals, null, options)).rejects.toThrow(PESAN_HARGA_TERKUNCI);
      const asOrdered = await readStoredBill(query, bill);
      expect(() => assertPriceLockAllowsEdit(asOrdered)).toThrow(PESAN_HARGA_TERKUNCI);
      await run("UPDATE dining_reservations SET status = 'cancelled' WHERE id = 'pesanan'");
      // The bill is read again because the earlier copy still describes the reservation as it was
      // before the cancellation.
      const calledOff = await readStoredBill(query, bill);
      expect(() => assertPriceLockAllowsEdit(calledOff)).not.toThrow();
      expect(() => assertLockedCartUnchanged(calledOff, cart)).toThrow(PESAN_KUNCI_HARGA_BASI);
    });

    // A single missing field is enough to hold the bill back. An ordinary order takes a missing
    // rounding from the outlet, as the first table shows, but a locked one must not be charged by
    // a guess.
    test('waits for a tariff that has not arrived', async () => {
      await runBatch([updateRow('orders', bill, { rounding_to_snapshot: null })]);
      await expect(resumeOrderToCart(bill)).rejects.toThrow(PESAN_TARIF_KUNCI_BELUM_LENGKAP);
    });
  });

  describe('a deposit', () => {
    // A function, because the counter exists only once the setup has run. The casts let a test put
    // null or a table id in place of these values.
    const request = () => ({
      reservationId: 'meja' as string | null,
      orderType: 'dine_in' as const,
      tableId: null as string | null,
      outletId: counter.outlet.id,
    });

    // The columns are the changes to the reservation, the status of the other order and the
    // deposit that counts. A null status means that no other order is stored. An order id that is
    // unknown here still claims the deposit, so the money is not counted a second time; only an
    // order known to be cancelled gives it back.
    test.each<[string, object, OrderStatus | null, number]>([
      ['counts for the first order', {}, null, 50_000],
      ['is gone with a guest who did not come', { status: 'no_show' }, null, 0],
      ['belongs to the order that has it', { order_id: 'lain' }, 'open', 0],
      ['is free again when that order was cancelled', { order_id: 'lain' }, 'cancelled', 50_000],
      ['belongs to an order that this tablet has not received', { order_id: 'tablet-lain' }, null, 0],
    ])('%s', async (_, reservation, otherStatus, dp) => {
      await reserve('meja', reservation);
      if (otherStatus) {
        const other = {
          id: 'lain',
          local_order_number: 'T1-1',
          order_type: 'dine_in' as const,
          status: otherStatus,
        };
        await runBatch([insertRow('orders', { ...other, reservation_id: 'meja', deposit_amount: 50_000 })]);
      }
      expect(await resolveReservationDeposit(request())).toMatchObject({ reservationId: 'meja', dp });
    });

    // With two reservations at one table nothing tells whose guest is ordering, so neither is
    // chosen and the deposit is 0.
    test('is found by the table, unless two of them sit there', async () => {
      const { id: tableId } = (await getFirst<{ id: string }>('SELECT id FROM dining_tables'))!;
      const atTable = { ...request(), reservationId: null, tableId };
      await reserve('meja', { table_id: tableId });
      expect(await resolveReservationDeposit(atTable)).toMatchObject({ reservationId: 'meja', dp: 50_000 });
      await reserve('meja-2', { table_id: tableId });
      expect(await resolveReservationDeposit(atTable)).toMatchObject({ reservationId: null, dp: 0 });
    });

    // The reservation is for the evening of 7 March. It is still found half an hour after
    // midnight, when the date has already changed, but no longer at ten the next morning.
    test.each([
      ['23:50', '2026-03-07', 50_000],
      ['00:30', '2026-03-08', 50_000],
      ['10:00', '2026-03-08', 0],
    ])('is found by the table through the night: at %s of %s it is %i', async (time, day, dp) => {
      // Only Date is replaced, so timers that asynchronous work may wait for keep running. The
      // offset in the string fixes the moment in WIB, whatever time zone the machine uses.
      vi.useFakeTimers({ toFake: ['Date'], now: new Date(`${day}T${time}+07:00`) });
      const { id: table_id } = (await getFirst<{ id: string }>('SELECT id FROM dining_tables'))!;
      // The date is given outright, since the default of today would follow the fixed clock and
      // move to 8 March in the later cases.
      await reserve('meja', { table_id, reservation_date: '2026-03-07' });
      const atTable = { ...request(), reservationId: null, tableId: table_id };
      expect(await resolveReservationDeposit(atTable)).toMatchObject({ dp });
    });
  });

  // Stores a reservation for today with a seated guest and a deposit of 50,000. The changes are
  // laid on last, so a test can replace any of these values.
  function reserve(id: string, changes: Partial<Tables['dining_reservations']>): Promise<void> {
    return runBatch([
      insertRow('dining_reservations', {
        id,
        outlet_id: counter.outlet.id,
        customer_name: 'Ratna',
        reservation_date: todayWib(),
        arrival_time: '18:00',
        deposit_amount: 50_000,
        status: 'seated',
        ...changes,
      }),
    ]);
  }
});
