import { expect, test } from 'vitest';
import { getFirst, query, run } from '@/db/database';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { PerluNamaPembeli, PerluPembatalanBarang } from '@/services/order/ground/refusals';
import { moveOpenOrder } from '@/services/floor/tables.service';
import { useCartStore } from '@/stores/cart.store';
import { useAuthStore } from '@/stores/auth.store';
import { addAccount } from '#test/accounts';
import { keepCart, startSale } from '#test/cashier';

const cart = useCartStore.getState;

test('a phone number that the cashier has taken out again is not kept on the bill', async () => {
  await startSale([1], { customerPhone: '0812' });
  await keepCart({ nama: 'Wayan', hp: '', pusat: null });
  expect(await getFirst('SELECT customer_name, customer_phone FROM orders')).toEqual({
    customer_name: 'Wayan',
    customer_phone: null,
  });
});

test('a bill that could not be found again asks for a name: new, or taken from its table', async () => {
  await startSale([1], {});
  await expect(keepCart()).rejects.toThrow(PerluNamaPembeli);
  const table = (await getFirst<{ id: string }>('SELECT id FROM dining_tables'))!;
  useCartStore.setState({ orderType: 'dine_in', tableId: table.id });
  const { orderId } = await keepCart();

  cart().hydrateFromOrder(await resumeOrderToCart(orderId));
  cart().setOrderType('takeaway');
  await expect(keepCart()).rejects.toThrow(PerluNamaPembeli);
  const place = () => getFirst('SELECT order_type, table_id, customer_name FROM orders');
  expect(await place()).toMatchObject({ order_type: 'dine_in', table_id: table.id });
  await keepCart({ nama: 'Wayan', hp: '', pusat: null });
  expect(await place()).toEqual({ order_type: 'takeaway', table_id: null, customer_name: 'Wayan' });
});

test('a waiter who takes an order is its waiter', async () => {
  await startSale([1], { customerName: 'Wayan' });
  await addAccount({ id: 'wati', role: 'waiter' });
  useAuthStore.setState({ currentUser: await getFirst("SELECT * FROM users WHERE id = 'wati'") });
  await keepCart();
  expect(await getFirst('SELECT user_id, waiter_id FROM orders')).toEqual({
    user_id: 'wati',
    waiter_id: 'wati',
  });
});

test('what players order is taken to them, in whichever mode the counter sells', async () => {
  await startSale([1], { orderType: 'delivery' });
  cart().setModeTambah({ nama: 'Meja 3', kembali: '/arena', arena: { sesiId: 'sesi', meja: 'Meja 3' } });
  await keepCart();
  expect(await getFirst('SELECT order_type, table_id, arena_sesi_id FROM orders')).toEqual({
    order_type: 'takeaway',
    table_id: null,
    arena_sesi_id: 'sesi',
  });
});

test('dishes of a saved bill leave it only with a reason', async () => {
  await startSale([2], { customerName: 'Wayan' });
  const { orderId } = await keepCart();
  cart().hydrateFromOrder(await resumeOrderToCart(orderId));
  cart().updateQty(cart().items[0]!.line_id, 1);
  await expect(keepCart()).rejects.toThrow(PerluPembatalanBarang);
});

test('a bill that is saved again stays where its guests have gone meanwhile, with the number that they gave', async () => {
  const { owner } = await startSale([1], {});
  const [table, next] = await query<{ id: string }>('SELECT id FROM dining_tables LIMIT 2');
  useCartStore.setState({ orderType: 'dine_in', tableId: table!.id });
  const { orderId } = await keepCart();
  cart().hydrateFromOrder(await resumeOrderToCart(orderId));
  await moveOpenOrder(orderId, next!.id, owner);
  await run("UPDATE orders SET customer_phone = '6281270000055', pelanggan_kode = 'K7'");
  cart().setNotes('Pedas');
  await keepCart();
  expect(await getFirst('SELECT table_id, customer_phone, pelanggan_kode, notes FROM orders')).toEqual({
    table_id: next!.id,
    customer_phone: '081270000055',
    pelanggan_kode: 'K7',
    notes: 'Pedas',
  });
});

test.each([
  ['is no delivery any more', 'delivery', 'takeaway', 0, 'takeaway'],
  ['is to be delivered now', 'takeaway', 'delivery', 0, 'delivery'],
  ['is no delivery any more, unless a fee for it was typed here', 'delivery', 'takeaway', 9000, 'delivery'],
] as const)(
  'a saved bill that was opened here before another tablet changed it %s',
  async (_, opened, elsewhere, fee, kept) => {
    await startSale([1], { customerName: 'Wayan', orderType: opened });
    const { orderId } = await keepCart();
    cart().hydrateFromOrder(await resumeOrderToCart(orderId));
    await run('UPDATE orders SET order_type = ?', [elsewhere]);
    cart().setDeliveryFee(fee);
    await keepCart();
    expect(await getFirst('SELECT order_type FROM orders')).toEqual({ order_type: kept });
  },
);

test('what another tablet has told the kitchen about a dish meanwhile stands, unless it is told otherwise here', async () => {
  await startSale([1, 1], { customerName: 'Wayan' });
  const { orderId } = await keepCart();
  cart().hydrateFromOrder(await resumeOrderToCart(orderId));
  await run("UPDATE order_items SET notes = 'Tanpa kacang'");
  cart().updateItemNote(cart().items[0]!.line_id, 'Pedas');
  await keepCart();
  expect(await query('SELECT notes FROM order_items ORDER BY rowid')).toEqual([
    { notes: 'Pedas' },
    { notes: 'Tanpa kacang' },
  ]);
});

test('a discount that another tablet has given meanwhile stays, once', async () => {
  await startSale([2], { customerName: 'Wayan' });
  const { orderId } = await keepCart();
  cart().hydrateFromOrder(await resumeOrderToCart(orderId));
  const id = '5f0c2a1e-0000-4000-a000-000000000001';
  await run(
    `INSERT INTO order_discounts (id, order_id, type, value_type, value, amount)
     VALUES (?, ?, 'discount_order', 'nominal', 5000, 5000)`,
    [id, orderId],
  );
  await keepCart();
  expect(await query('SELECT amount FROM order_discounts')).toEqual([{ amount: 5000 }]);
  // Its row has a new id here: the server is to drop the old one.
  expect(await query('SELECT discount_id FROM potongan_dilepas')).toEqual([{ discount_id: id }]);
});
