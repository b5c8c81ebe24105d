import { expect, test } from 'vitest';
import { query } from '@/db/database';
import { setReservationStatus } from '@/services/floor/reservations';
import { useCartStore } from '@/stores/cart.store';
import { keepCart, startSale } from '#test/cashier';
import { reserveTable } from '#test/reservations';
import { beginForBooked, chooseMode, chooseTable } from './choose-place';

test.each([
  ['guests who move before they order take their deposit along', 'table', true, [50_000, 0]],
  ['whoever is served in between gets nothing of it', 'table', false, [0, 50_000]],
  ['guests who take their food home take it along too', 'mode', true, [50_000, 0]],
  ['whoever buys something in between does not', 'mode', false, [0, 50_000]],
])('%s', async (_, change, isTheirs, deposits) => {
  const counter = await startSale([1], { orderType: 'dine_in', customerName: 'Ratna' });
  const tables = await query<{ id: string }>('SELECT id FROM dining_tables LIMIT 2');
  const [booked, other] = tables.map(({ id }) => id) as [string, string];
  const guests = await reserveTable(counter);
  await setReservationStatus(guests, 'seated', counter.owner, { tableId: booked });
  const { items, setTable, clearCart } = useCartStore.getState();
  setTable(booked);
  const answer = () => Promise.resolve(isTheirs);
  await (change === 'table' ? chooseTable(other, answer) : chooseMode('takeaway', answer));
  await keepCart();
  // The next guests sit down at the booked table.
  clearCart();
  useCartStore.setState({ items, orderType: 'dine_in', tableId: booked });
  await keepCart();
  expect(await query('SELECT reservation_id, deposit_amount FROM orders ORDER BY rowid')).toEqual(
    deposits.map((dp) => ({ reservation_id: dp > 0 ? guests : null, deposit_amount: dp })),
  );
});

test('what somebody else has ordered stays out of the order of guests who are shown to their table', async () => {
  await startSale([2], {});
  const guests = { id: 'reservasi', customer_name: 'Hendra' };
  const place = () => {
    const { orderType, tableId, reservationId } = useCartStore.getState();
    return [orderType, tableId, reservationId];
  };
  const answered = (yes: boolean) => () => Promise.resolve(yes);
  expect(await beginForBooked('meja', guests, answered(false))).toBe(false);
  expect(place()).toEqual(['takeaway', null, null]);
  expect(await beginForBooked('meja', guests, answered(true))).toBe(true);
  expect(place()).toEqual(['dine_in', 'meja', 'reservasi']);
  // Once it is theirs, nobody needs asking.
  expect(await beginForBooked('meja', guests, answered(false))).toBe(true);
});
