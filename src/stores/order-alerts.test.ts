import { expect, test, vi } from 'vitest';
import { getFirst, run } from '@/db/database';
import { onIncomingChange } from '@/lib/incoming-change';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { openTestDatabase } from '#test/database';
import { cartOf, cashSale, makeRent, openCounter } from '#test/sale';
import { useAuthStore } from './auth.store';
import { useKitchenPrintStore } from './kitchen-print.store';
import { announceIncomingOrders, announcePushMessage } from './order-alerts';

test('orders from outside are news once when they come and once when they are paid', async () => {
  await openTestDatabase({ sample: true });
  const counter = await openCounter();
  const { outlet, seller } = counter;
  useAuthStore.setState({ currentUser: await getFirst('SELECT * FROM users WHERE id = ?', [seller]) });
  useKitchenPrintStore.setState({ gagal: [] });
  await run('UPDATE outlets SET notif_transaksi_owner = 1');
  const refresh = vi.fn();
  const forget = onIncomingChange(refresh);
  const take = async (changes: string, customerName: string) => {
    const bill = cashSale(counter, await cartOf(1), { customerName });
    const { orderId } = await saveOrderOpen({ ...bill, deliveryPartnerId: null });
    await run(`UPDATE orders SET ${changes} WHERE id = ?`, [orderId]);
    return orderId;
  };
  const look = async () => {
    await announceIncomingOrders(outlet.id);
    return useKitchenPrintStore
      .getState()
      .gagal.map(({ judul, pesan }) => `${judul}: ${pesan.split(' · ').at(-1)}`);
  };

  await announceIncomingOrders('outlet-lain');
  await take('asal_pusat = 1', 'Sudah ada');
  expect(await look()).toEqual([]);
  await take("asal_pusat = 1, tagihan_kode = '18', local_order_number = 'TAMU-1'", 'Ani');
  const waiter = await take("owner_device_id = 'hp', local_order_number = 'K2-1'", 'Budi');
  await take("owner_device_id = 'hp'", 'Dari sini, diambil alih');
  await take('owner_device_id = NULL, asal_pusat = NULL', 'Di sini');
  await take(
    "owner_device_id = 'hp', local_order_number = 'K2-2', notes = 'Dipisah dari nota T1-1'",
    'Pisahan',
  );
  await take("asal_pusat = 1, notes = 'Sisa bill kemarin digabung ya', local_order_number = 'P-3'", 'Citra');
  const game = await take("asal_pusat = 1, arena_sesi_id = 'sesi', local_order_number = 'P-1'", 'Main');
  await makeRent(game);
  await take(
    "asal_pusat = 1, arena_sesi_id = 'sesi', notes = 'Sewa stik 1', local_order_number = 'P-4'",
    'Dewi',
  );
  await run("INSERT INTO app_settings (key, value) VALUES ('cuci_outlet_aktif', '1')");
  const wash = await take("asal_pusat = 1, local_order_number = 'P-2'", 'Dicuci');
  const [, { menu_item_id: service }] = (await cartOf(1, 1)) as [object, { menu_item_id: string }];
  await run("UPDATE menu_items SET jenis_item = 'jasa' WHERE id = ?", [service]);
  await run('UPDATE order_items SET menu_item_id = ? WHERE order_id = ?', [service, wash]);
  const ordered = ['Ani', 'Budi', 'Citra', 'Dewi'].map((name) => `Pesanan baru masuk: ${name}`);
  expect(await look()).toEqual(ordered);
  expect(await look()).toHaveLength(4);
  // Staff add a drink to the vehicle's bill.
  const [drink] = await cartOf(1);
  await run(
    `INSERT INTO order_items (id, order_id, menu_item_id, name, unit_price, quantity, subtotal)
     VALUES ('minum', ?, ?, ?, 0, 1, 0)`,
    [wash, drink!.menu_item_id, drink!.name],
  );
  expect(await look()).toHaveLength(4);
  expect(refresh).toHaveBeenCalledTimes(1);

  await run("UPDATE orders SET status = 'paid', total = 5000 WHERE id = ?", [waiter]);
  await run("UPDATE orders SET status = 'cancelled' WHERE id <> ?", [waiter]);
  expect(await look()).toEqual([expect.stringMatching(/^Transaksi lunas: Rp\s5\.000$/)]);
  await run('DELETE FROM order_items WHERE order_id = ?', [waiter]);
  await run('DELETE FROM orders WHERE id = ?', [waiter]);
  // A message that was quicker than its order stays.
  announcePushMessage({ title: 'Pesanan QR', orderId: 'belum-tiba' });
  expect(await look()).toEqual(['Pesanan QR: ']);
  forget();
  useKitchenPrintStore.setState({ gagal: [] });

  // What came while the dashboard had them switched off is told of once they are on.
  await run('UPDATE outlets SET notif_pesanan_masuk = 0');
  await take("asal_pusat = 1, local_order_number = 'TAMU-2'", 'Eko');
  expect(await look()).toEqual([]);
  await run('UPDATE outlets SET notif_pesanan_masuk = 1');
  expect(await look()).toEqual(['Pesanan baru masuk: Eko']);
  useKitchenPrintStore.setState({ gagal: [] });
});
