import { beforeEach, expect, test, vi } from 'vitest';
import { query } from '@/db/database';
import { setReservationStatus } from '@/services/floor/reservations';
import { moveOpenOrder } from '@/services/floor/tables.service';
import { useCartStore } from '@/stores/cart.store';
import { keepCart, startSale } from '#test/cashier';
import { reservationOf, reserveTable } from '#test/reservations';
import { cartOf, type Counter } from '#test/sale';
import { findSeat } from './find-seat';

let counter: Counter;
let tables: string[];

beforeEach(async () => {
  counter = await startSale([], { orderType: 'dine_in' });
  tables = (await query<{ id: string }>('SELECT id FROM dining_tables LIMIT 2')).map(({ id }) => id);
});

async function serve(tableId: string, reservationId: string | null = null): Promise<string> {
  useCartStore.getState().clearCart();
  useCartStore.setState({ items: await cartOf(1), orderType: 'dine_in', tableId, reservationId });
  return (await keepCart()).orderId;
}

test('whoever seats guests whom another tablet has just served finds their bill where that stands, and begins no second one', async () => {
  const id = await reserveTable(counter, { tableId: tables[0] });
  // As the screen still shows them.
  const guests = await reservationOf(id);
  const ask = vi.fn(() => Promise.resolve(false));
  expect(await findSeat(guests, tables[0]!, ask)).toEqual({ tableId: tables[0], hasBill: false });
  const bill = await serve(tables[0]!, id);
  expect(await findSeat(guests, tables[0]!, ask)).toEqual({ tableId: tables[0], hasBill: true });
  await moveOpenOrder(bill, tables[1]!, counter.owner);
  expect(await findSeat(guests, tables[0]!, ask)).toEqual({ tableId: tables[1], hasBill: true });
  expect(ask).not.toHaveBeenCalled();
});

test.each([true, false])(
  'a bill at the table of guests who come late is asked about: %s',
  async (isTheirs) => {
    const bill = await serve(tables[0]!);
    const guests = await reservationOf(await reserveTable(counter, { tableId: tables[0] }));
    const ask = vi.fn(() => Promise.resolve(isTheirs));
    const seat = await findSeat(guests, tables[0]!, ask);
    expect(ask).toHaveBeenCalledOnce();
    expect(seat).toEqual(isTheirs ? { tableId: tables[0], orderId: bill, hasBill: true } : null);
    if (seat) await setReservationStatus(guests.id, 'seated', counter.owner, seat);
    expect(await reservationOf(guests.id)).toMatchObject({ order_id: isTheirs ? bill : null });
  },
);
