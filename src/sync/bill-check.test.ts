/*
 * Runs the tablet's bill services against a test server whose records can be changed behind the
 * tablet's back, as a guest or another tablet would. Before each test one bill is saved, synced
 * and opened again, so cart, local database and server start out agreeing. The tests then change
 * one side and look at what the check, the reload, a merge or the payment makes of it. Whether a
 * sync runs in between matters: without one the local database still holds the old state, and only
 * a question to the server can reveal the change.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getFirst, query, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { updateRow } from '@/db/statements';
import { askBeforePayment } from '@/services/bills/ask-before-payment';
import { changedSinceOpened } from '@/services/bills/bill-news';
import { satukanTagihan } from '@/services/bills/bill-orders';
import { checkBillWithServer } from '@/services/bills/central-check';
import { gabungBillSebagian, gabungBillSemua } from '@/services/bills/merge-bills';
import { tolakBarang } from '@/services/bills/reject-item';
import { reloadBillFromCentral } from '@/services/bills/reload-bill';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { listKeptNotices } from '@/services/kitchen/kept-notices';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { useCartStore } from '@/stores/cart.store';
import { useKitchenPrintStore } from '@/stores/kitchen-print.store';
import { differsFromSavedBill } from '@/stores/unsaved-changes';
import { keepCart, payCart, startSale } from '#test/cashier';
import { connectToServer } from '#test/central-server/connected';
import { newBill } from '#test/central-server/sync/new-bill';
import type { CentralServer, Trouble } from '#test/central-server/server';
import { cartOf, type Counter } from '#test/sale';
import { leaveSyncIdle } from '#test/sync-engine';
import { sinkronSedangBerjalan, startSyncEngine, syncNow } from './sync.service';

let server: CentralServer;
let counter: Counter;
let orderId: string;

/** A bill that the central server knows lies open in the cart. */
beforeEach(async () => {
  counter = await startSale([2], { customerName: 'Ratna' });
  server = await connectToServer();
  await useAppStore.getState().hydrateFromDb();
  startSyncEngine();
  orderId = (await keepCart()).orderId;
  // The bill has not been sent yet, so there is nothing to compare. The empty call list shows that
  // the check found this out without a request.
  expect(await check()).toEqual({ jenis: 'lewati', sebab: 'tidak_berlaku' });
  expect(server.calls).toEqual([]);
  await syncNow(true);
  // Opens the bill anew, so that the cart carries the snapshot with which later checks compare.
  cart().hydrateFromOrder(await resumeOrderToCart(orderId));
});
afterEach(async () => {
  await server.close();
  // A run that is still under way would reach into the next test, so it has to end before the
  // engine is put to rest.
  await expect.poll(sinkronSedangBerjalan).toBe(false);
  leaveSyncIdle();
});

const cart = useCartStore.getState;
/**
 * Reads the cart at the moment of the call, so a check after `hydrateFromOrder` compares with the
 * new snapshot.
 */
const check = (limitMs?: number) => checkBillWithServer(orderId, cart(), limitMs);

test('what a guest adds is told until the bill was loaded anew, also once a sync has brought it', async () => {
  expect(await check()).toMatchObject({ jenis: 'cocok' });
  guestAdds('teh', 1);
  const news = { jenis: 'berubah', baru: [{ id: 'teh', jumlah: 1, subtotal: 10_000 }], batal: [] };
  expect(await check()).toMatchObject(news);
  // The sync puts the guest's dish into the local database but not into the open cart. The news
  // must therefore stay the same until the cart itself is loaded anew.
  await syncNow(true);
  expect(await check()).toMatchObject(news);

  // What the cashier has added meanwhile isn't lost.
  const [more] = await cartOf(1);
  cart().addItem({ ...more!, notes: 'Tanpa gula' });
  cart().hydrateFromOrder(await reload());
  // The saved line of 2, the guest's portion and the cashier's own unsaved one, which stays a
  // separate line.
  expect(cart().items.map(({ quantity, notes }) => [quantity, notes])).toEqual([
    [2, null],
    [1, null],
    [1, 'Tanpa gula'],
  ]);
  expect(await check()).toMatchObject({ jenis: 'cocok' });
});

test('a bill is loaded anew with what was added here, though another dish was called off elsewhere', async () => {
  const { records } = server.business.sync;
  const [more] = await cartOf(1);
  cart().addItem({ ...more!, notes: 'Tanpa gula' });
  records.change('order_items', cart().items[0]!.line_id, { cancelled: 1, cancel_reason: 'Menu habis' });
  // Dated a second ahead, so that the server's bill is newer than the tablet's copy.
  records.change('orders', orderId, { updated_at: new Date(Date.now() + 1000).toISOString() });
  await syncNow(true);
  // The called-off dish is gone, while the one that only the cart had was stored along the way and
  // came back with the bill.
  expect(await reload()).toMatchObject({ items: [{ quantity: 1, notes: 'Tanpa gula' }] });
});

test('portions that were refused here a moment ago are no new order of the guest', async () => {
  const [line] = cart().items;
  // Refuses one of the two portions; without the last argument the whole line would go.
  await tolakBarang(line!.line_id, 'Menu habis', { userId: useAuthStore.getState().currentUser!.id }, 1);
  cart().hydrateFromOrder(await resumeOrderToCart(orderId));
  // The server still counts 2 where the tablet now has 1. That surplus must not be read as a
  // portion the guest has added.
  expect(server.business.sync.records.rows('order_items')).toMatchObject([{ quantity: 2 }]);
  expect(await check()).toMatchObject({ jenis: 'cocok' });
  guestAdds('teh', 1);
  expect(await check()).toMatchObject({ jenis: 'berubah', baru: [{ id: 'teh' }] });
  await syncNow(true);
  // Once the refusal has been synced, the guest's dish is still the only news.
  expect(await check()).toMatchObject({ jenis: 'berubah', baru: [{ id: 'teh' }] });
});

test('what is stored before the server can be asked is stored once, however often that is tried', async () => {
  // Raises the saved 2 to 3, so one portion exists only in the cart when the first reload begins.
  cart().updateQty(cart().items[0]!.line_id, 3);
  guestAdds('teh', 1);
  void server.disturb(`/api/v1/mobile/sync/orders/${orderId}/periksa`, { status: 500 });
  await expect(reload()).rejects.toThrow('Pusat tidak bisa dihubungi.');
  // Set up again for the second try; the third one runs undisturbed.
  void server.disturb(`/api/v1/mobile/sync/orders/${orderId}/periksa`, { status: 500 });
  await expect(reload()).rejects.toThrow('Pusat tidak bisa dihubungi.');
  const { items } = await reload();
  // The saved 2, the one added here and the guest's one. Had the failed tries each stored the
  // extra portion, there would be more lines of 1. Sorting keeps the order of the rows out of it.
  expect(items.map(({ quantity }) => quantity).toSorted((a, b) => a - b)).toEqual([1, 1, 2]);
});

test('a bill that another tablet has taken meanwhile can be paid here once it was loaded anew', async () => {
  server.business.sync.records.change('orders', orderId, { owner_device_id: 'perangkat-2' });
  guestAdds('teh', 1);
  await syncNow(true);
  const [more] = await cartOf(1);
  cart().addItem({ ...more!, notes: 'Tanpa gula' });
  // Three lines: the saved one, the guest's and the one added here.
  expect((await reload()).items).toHaveLength(3);
  // Loading the bill anew has also made this tablet its owner again, without which it could not
  // take the payment.
  expect(await getFirst('SELECT owner_device_id FROM orders')).toEqual({ owner_device_id: 'perangkat-1' });
});

test('a bill is taken over though nothing of this tablet’s own can be sent', async () => {
  server.business.sync.records.change('orders', orderId, { owner_device_id: 'perangkat-2' });
  await syncNow(true);
  void server.disturb('/api/v1/mobile/sync/push', { status: 403 });
  // Leaves a local change waiting to be sent, which the refused push keeps here. Taking over the
  // bill must not depend on that push.
  await runBatch([updateRow('orders', orderId, { notes: 'Tanpa es' })]);
  const { refusal } = await askBeforePayment(orderId, check);
  expect(refusal).toBeUndefined();
});

test('a discount that was given elsewhere a moment ago is here before the guest pays', async () => {
  const { records } = server.business.sync;
  const given = { order_id: orderId, type: 'manual', value_type: 'nominal', value: 1000, amount: 1000 };
  const { total } = records.find('orders', orderId)!.data;
  records.store('order_discounts', { id: 'potongan', ...given });
  const updated_at = new Date(Date.now() + 1000).toISOString();
  // The total falls with the discount, so the server's bill adds up when the tablet fetches it.
  records.change('orders', orderId, { discount_amount: 1000, total: Number(total) - 1000, updated_at });
  await askBeforePayment(orderId, check);
  // The cart was not reopened, so it still lacks the discount; the comparison has to find it in
  // the local database, where the question before payment has put it.
  expect(await changedSinceOpened(cart(), new Set())).toMatchObject({ orderDiscount: { amount: 1000 } });
});

// With null nothing is typed here and the other tablet's note has to survive the payment.
// Otherwise both sides have changed the same note, and the one typed here wins.
test.each([
  ['stays', null, 'Es sedikit'],
  ['gives way to what was typed here', 'Panas', 'Panas'],
])('a note that another tablet has just written on a dish %s when the guest pays', async (_, typed, left) => {
  const { records } = server.business.sync;
  const [line] = cart().items;
  records.change('order_items', line!.line_id, { notes: 'Es sedikit' });
  records.change('orders', orderId, { updated_at: new Date(Date.now() + 1000).toISOString() });
  if (typed) cart().updateItemNote(line!.line_id, typed);
  // Fetches the other tablet's note before the payment writes the bill; paying first would save
  // the line as this cart knows it.
  await askBeforePayment(orderId, check);
  await payCart(counter, { method: 'cash' });
  // Sends the payment, as the expectations below read the server's records and not the local ones.
  await syncNow(true);
  expect(records.find('order_items', line!.line_id)!.data.notes).toBe(left);
  expect(records.find('orders', orderId)!.data.status).toBe('paid');
});

test('a bill of which another tablet makes one order at the same moment opens here all the same', async () => {
  const { business } = server;
  const { records } = business.sync;
  // Both orders carry the same guest bill id, which is what makes them candidates for being
  // joined.
  const held = { tagihan_tamu_id: 'tamu', owner_device_id: 'perangkat-2' };
  records.change('orders', orderId, held);
  newBill(business, { id: 'kopi', outlet_id: records.find('orders', orderId)!.data.outlet_id, ...held });
  await syncNow(true);
  // Happens after the sync, so the tablet still takes this order for open. Joining has to cope
  // with it and lead to the order that is left.
  records.change('orders', 'kopi', { status: 'cancelled' });
  expect(await satukanTagihan('kopi', useAuthStore.getState().currentUser!.id)).toBe(orderId);
});

test('a bill that another tablet has only looked at is saved here, and the kitchen refuses its dishes', async () => {
  const lookElsewhere = async () => {
    // The bill was taken over as soon as it had come: that run still sends.
    await expect.poll(sinkronSedangBerjalan).toBe(false);
    await syncNow(true);
    // Only the owner changes, and the sync then brings that here. The expectation below makes sure
    // that the tablet really has lost the bill before the test goes on.
    server.business.sync.records.change('orders', orderId, { owner_device_id: 'perangkat-2' });
    await syncNow(true);
    expect(await getFirst('SELECT owner_device_id FROM orders')).toEqual({ owner_device_id: 'perangkat-2' });
  };
  const [more] = await cartOf(3);
  cart().addItem({ ...more!, notes: 'Tanpa gula' });
  // The bill changes hands while 3 portions exist only in the cart, and saving must still add them
  // as a line of their own.
  await lookElsewhere();
  await keepCart();
  const portions = () => query('SELECT quantity FROM order_items WHERE cancelled = 0 ORDER BY rowid');
  expect(await portions()).toEqual([{ quantity: 2 }, { quantity: 3 }]);

  // Saving may have brought the bill back to this tablet, so it is taken away once more before the
  // kitchen refuses a dish.
  await lookElsewhere();
  const [line] = await query<{ id: string }>('SELECT id FROM order_items ORDER BY rowid');
  // No number of portions is given, so the whole first line is called off and only the 3 remain.
  await tolakBarang(line!.id, 'Menu habis', { userId: useAuthStore.getState().currentUser!.id });
  expect(await portions()).toEqual([{ quantity: 3 }]);
});

test('dishes that were added while another tablet changed the bill are still due', async () => {
  await addDishesWhile({ notes: 'Ulang tahun' });
  const lines = [{ notes: null }, { notes: 'Tanpa gula' }];
  expect(await query('SELECT notes FROM order_items ORDER BY rowid')).toEqual(lines);
  const { records } = server.business.sync;
  expect(records.rows('order_items')).toMatchObject(lines);
  expect(records.find('orders', orderId)?.data.notes).toBe('Ulang tahun');
  // The dishes found their way into the bill, so there is nothing to warn staff about.
  expect(await listKeptNotices()).toEqual([]);
});

test('dishes that were added while another tablet took the money are told of, as nobody would charge them', async () => {
  await addDishesWhile({ status: 'paid', struk_kode: 'LAIN' });
  // The added dish is no longer in the local bill either, since the server's paid state has won.
  // The notice is then the only trace of it.
  expect(await query('SELECT notes FROM order_items')).toEqual([{ notes: null }]);
  const { muatKabar, tutup } = useKitchenPrintStore.getState();
  const notices = () => useKitchenPrintStore.getState().gagal.filter(({ kabar }) => kabar);
  const told = [
    {
      judul: 'Menu belum masuk bill',
      pesan: expect.stringMatching(/^2× .+ untuk Ratna ditambah di sini/),
    },
  ];
  expect(notices()).toMatchObject(told);

  // Until somebody has read it, it also comes back after a restart.
  useKitchenPrintStore.setState({ gagal: [] });
  // Emptying the list above stands for the restart; the notices have to come back from where they
  // were kept.
  await muatKabar();
  expect(notices()).toMatchObject(told);
  tutup(notices()[0]!.orderId, true);
  // `tutup` is not awaited, so this waits until the kept notice is gone. Loading earlier could
  // bring it back.
  await vi.waitUntil(async () => (await listKeptNotices()).length === 0);
  await muatKabar();
  expect(notices()).toEqual([]);
});

/**
 * Lets another tablet change the bill on the server, then saves 2 more portions here before the
 * tablet has learned of it, and finally syncs until both sides have settled.
 */
async function addDishesWhile(elsewhere: Record<string, unknown>): Promise<void> {
  const { records } = server.business.sync;
  // A minute ahead, so that the other tablet's change stays newer than the save that follows here.
  const later = new Date(Date.now() + 60_000).toISOString();
  const changes = { ...elsewhere, owner_device_id: 'perangkat-2', updated_at: later };
  records.store('orders', { ...records.rows('orders')[0], ...changes });
  const [more] = await cartOf(2);
  cart().addItem({ ...more!, notes: 'Tanpa gula' });
  // Makes a pull fail, so that the dishes can be saved here without the other tablet's change
  // arriving first.
  void server.disturb('/api/v1/mobile/sync/pull', { status: 500 });
  await keepCart();
  for (let run = 0; run < 3; run += 1) {
    // Waits for a run that is already under way, so that the next one starts afresh.
    await expect.poll(sinkronSedangBerjalan).toBe(false);
    await syncNow(true);
  }
}

test('a bill that was paid elsewhere is told, and neither charged nor loaded again', async () => {
  server.business.sync.records.change('orders', orderId, {
    status: 'paid',
    updated_at: new Date(Date.now() + 1000).toISOString(),
  });
  // The local database still has the bill open, as no sync has run; the answer comes from the
  // server.
  expect(await check()).toMatchObject({ jenis: 'final', isi: { status: 'paid' } });
  await expect(reload()).rejects.toThrow('Bill ini sudah selesai di pusat. Jangan terima uang lagi.');
});

test('a bill that was paid elsewhere joins no other, nor does a dish of it, though no news have come', async () => {
  const { records } = server.business.sync;
  const user = useAuthStore.getState().currentUser!.id;
  const [dish] = cart().items;
  // The opened bill is put away, so that the next save makes a second one and does not add to the
  // first.
  cart().clearCart();
  useCartStore.setState({ items: await cartOf(1, 1), customerName: 'Budi' });
  const { orderId: other } = await keepCart();
  await syncNow(true);
  const paid = 'sudah dibayar atau ditutup di tablet lain. Jangan terima uang lagi.';
  // No sync follows, so the tablet still believes the bill is open and has to ask before it joins
  // anything.
  records.change('orders', orderId, { status: 'paid' });
  await expect(gabungBillSemua(other, [orderId], user)).rejects.toThrow(paid);
  // The other way round: a paid bill may not take in dishes any more than it may give them away.
  await expect(gabungBillSemua(orderId, [other], user)).rejects.toThrow(paid);
  const part = [{ id: dish!.line_id, jumlah: 1 }];
  await expect(gabungBillSebagian(other, orderId, part, user)).rejects.toThrow('Sudah dibayar.');

  // What was paid there by itself stays out.
  records.change('orders', orderId, { status: 'open' });
  // The bill is open again, but its dish is closed on the server alone; the tablet still counts
  // it.
  records.change('order_items', dish!.line_id, { cancelled: 1 });
  await gabungBillSemua(other, [orderId], user);
  const joined = await query('SELECT quantity FROM order_items WHERE order_id = ?', [other]);
  // Only rows of 1 portion are in the joined bill; the line of 2 that was closed on the server has
  // not come along.
  expect(joined).toEqual([{ quantity: 1 }, { quantity: 1 }]);
});

test.each([
  ['joined to a third one', 'Digabung ke nota K2-0003'],
  ['called off', 'Tamu pergi'],
])('a bill that another tablet has just %s is not taken for paid', async (_, void_reason) => {
  const { records } = server.business.sync;
  const user = useAuthStore.getState().currentUser!.id;
  const [dish] = cart().items;
  cart().clearCart();
  useCartStore.setState({ items: await cartOf(1, 1), customerName: 'Budi' });
  const { orderId: other } = await keepCart();
  await syncNow(true);
  const updated_at = new Date(Date.now() + 1000).toISOString();
  records.change('order_items', dish!.line_id, { cancelled: 1, cancel_reason: void_reason });
  records.change('orders', orderId, { status: 'cancelled', void_reason, updated_at });
  // The message has to repeat the reason given elsewhere, so that the cashier learns what became
  // of the bill and does not take it for paid.
  const told = new RegExp(`^Nota \\S+ ditutup di tablet lain: ${void_reason}\\. Pilih lagi`);
  await expect(gabungBillSemua(other, [orderId], user)).rejects.toThrow(told);
  // No sync was asked for after the change. The refused merge has itself closed the bill here, and
  // only the second one is still open.
  expect(await query("SELECT 1 FROM orders WHERE status = 'open'")).toHaveLength(1);
});

// Pairs a kind of trouble with the reason that the check gives for skipping. The check resolves in
// all of these cases and does not throw, so the payment can go on.
test.each<[string, Trouble, string]>([
  ['that is older', { status: 404 }, 'pusat_lama'],
  ['in trouble', { status: 500 }, 'galat'],
  ['that says something else', { body: { data: { status: 'open', order_id: 'lain' } } }, 'tak_terbaca'],
  ['whose answer breaks off', 'cut off', 'galat'],
  ['that says nothing', 'silent', 'lambat'],
])('a server %s holds up no payment', async (_, trouble, sebab) => {
  void server.disturb(`/api/v1/mobile/sync/orders/${orderId}/periksa`, trouble);
  // The silent server gets only 50 ms, so that the test need not sit out a long limit.
  expect(await check(sebab === 'lambat' ? 50 : 3000)).toEqual({ jenis: 'lewati', sebab });
});

test('a tablet that works offline asks nobody, and can load nothing', async () => {
  await runBatch([settingUpsertStatement('mode', 'offline')]);
  // The sync before the test has already made calls; they are cleared so that the last
  // expectations count only those made offline.
  server.calls.length = 0;
  expect(await check()).toEqual({ jenis: 'lewati', sebab: 'offline' });
  await expect(reload()).rejects.toThrow('Pusat tidak bisa dihubungi.');
  expect(server.calls).toEqual([]);
  expect(await getFirst('SELECT status FROM orders')).toEqual({ status: 'open' });
});

/**
 * Reloads with the cart as it is at this moment. Whether it differs from its saved bill is worked
 * out beforehand and handed over, because unsaved entries have to be stored before the server's
 * bill replaces them.
 */
function reload() {
  const { outlet } = useAppStore.getState();
  const user = useAuthStore.getState().currentUser!;
  const saving = { cart: cart(), outlet: outlet!, user, shiftId: null };
  return reloadBillFromCentral(saving, differsFromSavedBill(cart()), cart().hydrateFromOrder);
}

/**
 * Adds a dish on the server only, as a copy of an existing row, so that the columns not named here
 * are filled as well. One portion of `teh` has a subtotal of 10,000, two would have 20,000.
 */
function guestAdds(id: string, quantity: number): void {
  const { records } = server.business.sync;
  const item = records.rows('order_items')[0]!;
  const created_at = new Date(Date.now() + 1000).toISOString();
  const line = { ...item, id, quantity, unit_price: 10_000, subtotal: 10_000 * quantity, created_at };
  records.store('order_items', line);
  // The bill gets the same later time as its new dish, so that the change shows on the bill
  // itself.
  records.change('orders', orderId, { updated_at: created_at });
}
