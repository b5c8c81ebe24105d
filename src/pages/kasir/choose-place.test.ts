import { expect, test, vi } from 'vitest';
import type { Question } from '@/components/use-question';
import { query } from '@/db/database';
import { setReservationStatus } from '@/services/floor/reservations';
import { useCartStore } from '@/stores/cart.store';
import { keepCart, startSale } from '#test/cashier';
import { reserveTable } from '#test/reservations';
import { cartOf } from '#test/sale';
import { beginAtTable, beginForBooked, chooseMode, chooseTable } from './choose-place';
import { findWhoseBill } from './whose-bill';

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

test.each([true, false])(
  'guests who are shown to another table before they order are asked about: %s',
  async (isTheirs) => {
    const counter = await startSale([], { orderType: 'dine_in' });
    const tables = await query<{ id: string }>('SELECT id FROM dining_tables LIMIT 2');
    const [booked, other] = tables.map(({ id }) => id) as [string, string];
    const id = await reserveTable(counter);
    await setReservationStatus(id, 'seated', counter.owner, { tableId: booked });
    const ask = vi.fn<(question: Question) => Promise<boolean>>(() => Promise.resolve(isTheirs));
    await beginForBooked(booked, { id, customer_name: 'Dewi' }, ask);
    await beginAtTable(other, ask);
    expect(ask.mock.calls.map(([{ title }]) => title)).toEqual(['Masih pesanan Dewi?']);
    expect(useCartStore.getState()).toMatchObject({ tableId: other, reservationId: isTheirs ? id : null });
    const [guests] = await query('SELECT table_id FROM dining_reservations WHERE id = ?', [id]);
    expect(guests).toEqual({ table_id: isTheirs ? other : booked });
  },
);

test('others at the table of booked guests get nothing of their deposit, and nobody is asked about it again', async () => {
  const counter = await startSale([], { orderType: 'dine_in' });
  const [table] = await query<{ id: string }>('SELECT id FROM dining_tables');
  const id = await reserveTable(counter);
  await setReservationStatus(id, 'seated', counter.owner, { tableId: table!.id });
  const ask = vi.fn(() => Promise.resolve(true));
  // Whoever took them for the guests has begun to order already.
  await beginForBooked(table!.id, { id, customer_name: 'Dewi' }, ask);
  useCartStore.setState({ items: await cartOf(1) });
  await beginAtTable(table!.id, ask);
  useCartStore.getState().noteStrangers([id]);
  const { orderId } = await keepCart();
  await findWhoseBill(orderId, ask);
  expect(ask).not.toHaveBeenCalled();
  expect(await query('SELECT deposit_amount FROM orders')).toEqual([{ deposit_amount: 0 }]);
});

test('whoever is served after booked guests whom another tablet has served isn’t asked about them', async () => {
  const counter = await startSale([1], { orderType: 'dine_in' });
  const tables = await query<{ id: string }>('SELECT id FROM dining_tables LIMIT 2');
  const [booked, other] = tables.map(({ id }) => id) as [string, string];
  const id = await reserveTable(counter);
  await setReservationStatus(id, 'seated', counter.owner, { tableId: booked });
  useCartStore.getState().setTable(booked);
  await keepCart();
  useCartStore.getState().clearCart();
  const ask = vi.fn(() => Promise.resolve(true));
  await beginForBooked(booked, { id, customer_name: 'Dewi' }, ask);
  await beginAtTable(other, ask);
  expect(ask).not.toHaveBeenCalled();
  expect(useCartStore.getState()).toMatchObject({ tableId: other, reservationId: null });
});

test.each([true, false])(
  'dishes that were chosen for one table go to another only with their guests, who take a deposit along: %s',
  async (haveMoved) => {
    const counter = await startSale([2], { orderType: 'dine_in' });
    const tables = await query<{ id: string }>('SELECT id FROM dining_tables LIMIT 2');
    const [first, second] = tables.map(({ id }) => id) as [string, string];
    const id = await reserveTable(counter);
    await setReservationStatus(id, 'seated', counter.owner, { tableId: first });
    const ask = vi.fn(() => Promise.resolve(haveMoved));
    // Chosen before anybody knew the table, they are for whoever sits at the first one.
    await beginAtTable(first, ask);
    expect(ask).not.toHaveBeenCalled();
    expect(await beginAtTable(second, ask)).toBe(haveMoved);
    expect(ask).toHaveBeenCalledOnce();
    expect(useCartStore.getState()).toMatchObject(
      haveMoved ? { tableId: second, reservationId: id } : { tableId: first, reservationId: null },
    );
  },
);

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
