import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { addAccount, approvalBy, connectTablet } from '#test/accounts';
import { keepCart, payCart, startSale } from '#test/cashier';
import { payAsGuest, type ServerGuestPayment } from '#test/central-server/guest-payments';
import { reachCentralServer } from '#test/central-server/reach';
import type { CentralServer, Trouble } from '#test/central-server/server';
import {
  imageAfterNextChange,
  imageBeforeNextChange,
  landBeforeNextChange,
  openFileDatabase,
} from '#test/database';
import { keepFilesInMemory } from '#test/files';
import { cartOf, type Counter } from '#test/sale';
import { standInForSync } from '#test/sync-engine';
import { followCommits } from '@/app/after-commit';
import { getFirst, query, run, runBatch } from '@/db/database';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import { committed } from '@/lib/committed';
import { onIncomingChange } from '@/lib/incoming-change';
import type { PembayaranTamu } from '@/lib/order/guest-payment';
import { NobodyAgreed, type WithApproval } from '@/lib/people/approval';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { gabungBillSemua } from '@/services/bills/merge-bills';
import { cancelOrder } from '@/services/order/undo/cancel-void';
import { findStillOwed } from '@/services/payment/assess-guest-payment';
import { readReturnedFor } from '@/services/payment/returned-guest-money';
import { settleBillFromGuestPayment } from '@/services/payment/settle-guest-payment';
import { useActiveShiftStore } from './active-shift.store';
import { useAppStore } from './app.store';
import { useAuthStore } from './auth.store';
import { useCartStore } from './cart.store';
import {
  laporLunasDariLayarBayar,
  periksaBayarTamu,
  selesaiManualBayarTamu,
  settleBillInCart,
  tandaiDiterima,
  terimaBayarTamu,
  tolakBayarTamu,
} from './guest-payments';
import { useBayarTamuStore } from './guest-payments.store';

const PATH = '/api/v1/mobile/sync/pembayaran-tamu';

let server: CentralServer;
let counter: Counter;
/** Each test has payments of its own: the app remembers those that it has seen. */
let count = 0;
let now = Date.now();

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now });
  counter = await startSale([2], { customerName: 'Ratna' });
  await connectTablet(ALAMAT_SERVER_BAWAAN);
  await runBatch([settingUpsertStatement('device_id', 'perangkat-1')]);
  await run('UPDATE outlets SET tagih_hanya_dibuat = 0');
  useBayarTamuStore.setState({ daftar: [], keadaan: {}, kabar: null });
  server = await reachCentralServer();
});
afterEach(async () => {
  vi.useRealTimers();
  await server.close();
});

async function bill(): Promise<{ orderId: string; total: number }> {
  if (useCartStore.getState().items.length === 0) {
    useCartStore.setState({ items: await cartOf(1), orderType: 'takeaway', customerName: 'Ratna' });
  }
  const { orderId } = await keepCart();
  useCartStore.getState().clearCart();
  const { total } = (await getFirst<{ total: number }>('SELECT total FROM orders WHERE id = ?', [orderId]))!;
  return { orderId, total };
}

function pay(
  payment: Partial<PembayaranTamu> & Pick<PembayaranTamu, 'nota' | 'nominal'>,
): ServerGuestPayment {
  count += 1;
  return payAsGuest(server.business, { id: `b/${count}`, ...payment });
}

async function signInWaiter(): Promise<void> {
  await addAccount({ id: 'wati', role: 'waiter' });
  useAuthStore.setState({ currentUser: await getFirst("SELECT * FROM users WHERE id = 'wati'") });
}

async function look(): Promise<void> {
  now += 60_000;
  vi.setSystemTime(now);
  await periksaBayarTamu();
}

const stateOf = ({ id }: PembayaranTamu) => useBayarTamuStore.getState().keadaan[id];
const shown = () => useBayarTamuStore.getState().daftar.map(({ id }) => id);
const orderOf = (id: string) =>
  getFirst('SELECT status, payment_method, payment_proof_image FROM orders WHERE id = ?', [id]);

test('what the provider vouches for settles its bill without a tap, once', async () => {
  const { orderId, total } = await bill();
  const payment = pay({ jenis: 'otomatis', nota: [orderId], nominal: total, referensi: 'R:1' });
  await look();
  expect(await orderOf(orderId)).toEqual({
    status: 'paid',
    payment_method: 'qris',
    payment_proof_image: 'bayar-tamu:otomatis:R:1',
  });
  expect(payment).toMatchObject({ hasil: 'diterima', order_id: orderId });
  expect(useBayarTamuStore.getState()).toMatchObject({ daftar: [], keadaan: {} });
  expect(useBayarTamuStore.getState().kabar).toMatch(
    /^Bill T-182 lunas QRIS Rp\s[\d.]+ \(QRIS otomatis\)\.$/,
  );

  const again = pay({ jenis: 'otomatis', nota: [orderId], nominal: total });
  await look();
  expect(stateOf(again)).toMatchObject({ selesai: { lunasQris: orderId } });
  expect(again.claimedBy).toBeNull();
});

test('a bill that was paid with it tells the server so, though a restored backup has forgotten to', async () => {
  const { orderId, total } = await bill();
  const payment = pay({ jenis: 'otomatis', nota: [orderId], nominal: total, referensi: 'R:2' });
  await look();
  Object.assign(payment, { hasil: null, order_id: null });
  await look();
  expect(payment).toMatchObject({ hasil: 'diterima', order_id: orderId });
  expect(shown()).toEqual([]);
});

test('each payment says until when nobody can have heard of it', async () => {
  const { orderId } = await bill();
  await look();
  const unheardUntil = new Date(now).toISOString();
  pay({ nota: [orderId], nominal: 1 });
  await look();
  await look();
  expect(useBayarTamuStore.getState().daftar).toMatchObject([{ unheardUntil }]);
});

test('a guest who says to have paid needs a look at the bank first; two taps settle the bill once', async () => {
  const { orderId, total } = await bill();
  const payment = pay({ nota: [orderId], nominal: total, nama: 'Budi' });
  await look();
  expect(await orderOf(orderId)).toMatchObject({ status: 'open' });
  const taps = [terimaBayarTamu(payment), terimaBayarTamu(payment)];
  expect(await Promise.all(taps)).toEqual([true, false]);
  expect(await orderOf(orderId)).toMatchObject({ payment_proof_image: `bayar-tamu:statis:${payment.id}` });
  expect(payment.hasil).toBe('diterima');
  expect(shown()).toEqual([]);
});

describe('a bill is not settled by itself', () => {
  type Given = { orderId: string; total: number };
  const cases: Record<string, [(given: Given) => Promise<Partial<PembayaranTamu> | void>, string | RegExp]> =
    {
      'while another sum has arrived': [
        async ({ total }) => ({ nominal_penyedia: total - 1 }),
        /^Penyedia melaporkan Rp\s[\d.]+, tagihan tamu Rp\s[\d.]+\.$/,
      ],
      'without a bill': [async () => ({ nota: [] }), 'Pembayaran ini tidak menyebut bill.'],
      'before all of it has come': [
        async ({ orderId }) => ({ nota: [orderId, 'belum'] }),
        'Bill belum sampai di tablet ini. Menunggu sinkron.',
      ],
      'while the cashier has it open': [
        async ({ orderId }) => useCartStore.getState().hydrateFromOrder(await resumeOrderToCart(orderId)),
        'Bill ini sedang dibuka di layar kasir.',
      ],
      'when its guests have ordered more since': [
        async ({ orderId }) => {
          const more = await bill();
          await run("UPDATE orders SET tagihan_tamu_id = 't' WHERE id IN (?, ?)", [orderId, more.orderId]);
        },
        'Bill bertambah sesudah tamu membayar. Periksa tagihannya.',
      ],
      'across two bills': [
        async ({ orderId }) => ({ nota: [orderId, (await bill()).orderId] }),
        'Nota tamu ini ada di beberapa bill. Periksa tagihannya.',
      ],
      'when it is delivered': [
        async () => run("UPDATE orders SET order_type = 'delivery'"),
        'Pesanan antar dibayar lewat layar bayar.',
      ],
      'before the kitchen has made it, where only that is charged': [
        async () => run('UPDATE outlets SET tagih_hanya_dibuat = 1'),
        'Masih ada menu yang belum ditandai sudah dibuat.',
      ],
      'without an open shift': [
        async () => useActiveShiftStore.setState({ activeShift: null }),
        'Shift aktif tidak ditemukan. Buka shift dulu sebelum menerima pembayaran.',
      ],
    };
  test.each(Object.entries(cases))('%s', async (_, [arrange, reason]) => {
    const given = await bill();
    const changes = (await arrange(given)) ?? {};
    const payment = pay({ jenis: 'otomatis', nota: [given.orderId], nominal: given.total, ...changes });
    await look();
    expect(stateOf(payment)?.alasan).toMatch(reason);
    expect(await terimaBayarTamu(payment)).toBe(false);
    expect(stateOf(payment)?.alasan).toMatch(reason);
    expect(await orderOf(given.orderId)).toMatchObject({ status: 'open' });
    // Another tablet may still settle it.
    expect(payment).toMatchObject({ hasil: null, claimedBy: null });
  });
});

test('a bill that the cashier opens while its payment is being claimed stays open', async () => {
  const { orderId, total } = await bill();
  const payment = pay({ nota: [orderId], nominal: total });
  const opened = [null, orderId];
  const settler = {
    userId: useAuthStore.getState().currentUser!.id,
    shiftId: useActiveShiftStore.getState().activeShift!.id,
    orderInCart: () => opened.shift() ?? null,
    takesOver: true,
  };
  expect(await settleBillFromGuestPayment(payment, settler)).toEqual({
    ok: false,
    alasan: 'Bill ini sedang dibuka di layar kasir.',
  });
  expect(await orderOf(orderId)).toMatchObject({ status: 'open' });
});

test('a tap takes the bill over from another tablet, whose own look at it is left alone', async () => {
  const { orderId, total } = await bill();
  await run("UPDATE orders SET owner_device_id = 'lain'");
  const payment = pay({ jenis: 'otomatis', nota: [orderId], nominal: total });
  await look();
  expect(stateOf(payment)?.alasan).toMatch(/^Nota ini sedang dipegang perangkat lain/);
  expect(payment.claimedBy).toBeNull();

  const takeOver = `/api/v1/mobile/sync/orders/${orderId}/ambil-alih`;
  void server.disturb(takeOver, { status: 409, body: { error: 'Sedang dibayar.' } });
  expect(await terimaBayarTamu(payment)).toBe(false);
  expect(stateOf(payment)?.alasan).toBe('Sedang dibayar.');
  expect(payment.claimedBy).toBeNull();

  void server.disturb(takeOver, { body: {} });
  const pull = () => run("UPDATE orders SET owner_device_id = 'perangkat-1'").then(() => true);
  standInForSync({ sinkronSegeraDanTunggu: pull });
  expect(await terimaBayarTamu(payment)).toBe(true);
  expect(await orderOf(orderId)).toMatchObject({ status: 'paid' });
});

test('a bill that has joined another since is asked for there, and says so', async () => {
  const [own, other] = [await bill(), await bill()];
  await gabungBillSemua(other.orderId, [own.orderId], useAuthStore.getState().currentUser!.id);
  const last = await bill();
  await gabungBillSemua(last.orderId, [other.orderId], useAuthStore.getState().currentUser!.id);
  const payment = pay({ nota: [own.orderId], nominal: own.total });
  await look();
  const { local_order_number: number } = (await getFirst<{ local_order_number: string }>(
    'SELECT local_order_number FROM orders WHERE id = ?',
    [last.orderId],
  ))!;
  expect(stateOf(payment)?.alasan).toContain(`sudah digabung ke nota ${number} atas nama Ratna.`);
  expect(await findStillOwed(payment)).toBe(last.orderId);

  await run("UPDATE orders SET status = 'paid', payment_method = 'qris' WHERE id = ?", [last.orderId]);
  await look();
  expect(stateOf(payment)?.selesai).toEqual({ lunasQris: last.orderId });
});

test('a rupiah of difference leaves the bill open, and nobody but a person tries again', async () => {
  const { orderId, total } = await bill();
  const payment = pay({ jenis: 'otomatis', nota: [orderId], nominal: total + 1 });
  await look();
  const reason = /^Tagihan di tablet Rp\s[\d.]+, uang tamu Rp\s[\d.]+\. Bill belum dilunasi\.$/;
  expect(stateOf(payment)).toMatchObject({ alasan: expect.stringMatching(reason), tagihan: total });
  payment.nominal = payment.nominal_penyedia = total;
  await look();
  expect(await orderOf(orderId)).toMatchObject({ status: 'open' });
  expect(await terimaBayarTamu(payment)).toBe(true);
});

test('a discount that has outgrown what was allowed wants a PIN at a tap, and by itself asks nobody', async () => {
  const tenOff = { source: 'manual', value_type: 'percent', value: 10, amount: 0, label: '' } as const;
  useCartStore.setState({ items: await cartOf(1) });
  useCartStore
    .getState()
    .setOrderDiscount({ ...tenOff, promotion_id: null, voucher_id: null, approved_by: null });
  const { orderId } = await bill();
  useCartStore.getState().hydrateFromOrder(await resumeOrderToCart(orderId));
  const [more] = await cartOf(40);
  useCartStore.getState().addItem(more!);
  const { total: nominal } = await bill();
  await run("UPDATE users SET role = 'cashier'");
  await run('UPDATE user_permissions SET can_settle_payment = 1, can_discount_bypass_approval = 0');
  await addAccount({ id: 'atasan', role: 'owner' });
  const payment = pay({ jenis: 'otomatis', nota: [orderId], nominal });
  await look();
  const reason = 'Diskon order memerlukan persetujuan manager.';
  expect(stateOf(payment)).toMatchObject({ alasan: reason, sibuk: false });

  const closesPad: WithApproval = (operation) =>
    operation(null).catch(() => {
      throw new NobodyAgreed();
    });
  expect(await terimaBayarTamu(payment, closesPad)).toBe(false);
  expect(stateOf(payment)?.alasan).toBe(reason);
  useCartStore.getState().hydrateFromOrder(await resumeOrderToCart(orderId));
  await settleBillInCart(payment, (operation) =>
    operation(null).catch(() => operation(approvalBy('atasan'))),
  );
  expect(await orderOf(orderId)).toMatchObject({ status: 'paid' });
  expect(useCartStore.getState().items).toEqual([]);
});

test('the orders of one guest bill become one, and are paid as one', async () => {
  // Each order was rounded by itself.
  await run("UPDATE outlets SET rounding_mode = 'off'");
  useAppStore.setState({ outlet: await getFirst('SELECT * FROM outlets') });
  const first = await bill();
  vi.setSystemTime(now + 1000);
  const second = await bill();
  await run("UPDATE orders SET tagihan_tamu_id = 't', tagihan_kode = '182'");
  const nominal = first.total + second.total;
  const payment = pay({ jenis: 'otomatis', nota: [second.orderId, first.orderId], nominal });
  payment.claimedBy = 'perangkat-2';
  await look();
  // What is one order now couldn't be paid as two on the tablet that takes the money.
  expect(await orderOf(second.orderId)).toMatchObject({ status: 'open' });
  payment.claimedBy = null;
  await look();
  expect(payment).toMatchObject({ hasil: 'diterima', order_id: first.orderId });
  expect(await getFirst("SELECT total FROM orders WHERE status = 'paid'")).toEqual({ total: nominal });
  expect(await orderOf(second.orderId)).toMatchObject({ status: 'cancelled' });
});

test('whoever may not take payments decides nothing about them', async () => {
  const { orderId, total } = await bill();
  const payment = pay({ jenis: 'otomatis', nota: [orderId], nominal: total });
  await signInWaiter();
  await look();
  expect(stateOf(payment)?.alasan).toBe(
    'Menunggu kasir yang berhak menerima pembayaran masuk di tablet ini.',
  );
  const attempts = [
    () => terimaBayarTamu(payment),
    () => tolakBayarTamu(payment, 'Uang belum masuk'),
    () => selesaiManualBayarTamu(payment, 'Kembali tunai'),
    () => tandaiDiterima(payment, orderId),
  ];
  for (const user of [useAuthStore.getState().currentUser, null]) {
    useAuthStore.setState({ currentUser: user });
    for (const attempt of attempts) {
      expect(await attempt()).toBe(false);
      expect(stateOf(payment)?.alasan).toBe('Kasir yang masuk belum punya hak menerima pembayaran.');
    }
  }
  expect(payment).toMatchObject({ hasil: null, claimedBy: null });
  expect(await orderOf(orderId)).toMatchObject({ status: 'open' });
});

test('what the checkout takes by QRIS confirms what the guest has said, once nothing of it is still owed', async () => {
  const [first, second] = [await bill(), await bill()];
  const payment = pay({ nota: [first.orderId, second.orderId], nominal: first.total + second.total });
  await look();
  const paid = async (orderId: string, method: string) => {
    await run("UPDATE orders SET status = 'paid', payment_method = ? WHERE id = ?", [method, orderId]);
    await laporLunasDariLayarBayar(orderId);
    return payment.hasil;
  };
  expect(await paid(first.orderId, 'qris')).toBeNull();
  expect(await paid(second.orderId, 'cash')).toBeNull();
  await run("UPDATE orders SET payment_method = 'qris'");
  // As the checkout tells it.
  const stopFollowing = followCommits();
  committed({
    kind: 'paid',
    orderId: second.orderId,
    userId: useAuthStore.getState().currentUser!.id,
    outletId: useAppStore.getState().outlet!.id,
    shiftId: null,
    money: [{ method: 'qris', amount: second.total }],
  });
  await vi.waitFor(() => expect(shown()).toEqual([]));
  stopFollowing();
  expect(payment).toMatchObject({ hasil: 'diterima', order_id: second.orderId });
  expect(useBayarTamuStore.getState().kabar).toBe('Pembayaran T-182 dicatat diterima.');
});

test('money that came through a provider is received at the checkout only where the cashier has counted it', async () => {
  keepFilesInMemory();
  const byQris = { method: 'qris', proof: new Blob(['foto']) } as const;
  const payAtCheckout = async (isCounted: boolean) => {
    const { orderId, total } = await bill();
    const payment = pay({ jenis: 'otomatis', nota: [orderId], nominal: total });
    useCartStore.getState().hydrateFromOrder(await resumeOrderToCart(orderId));
    await look();
    await payCart(counter, { ...byQris, guestPayments: isCounted ? [payment.id] : [] });
    useCartStore.getState().clearCart();
    return { payment, orderId };
  };
  const twice = await payAtCheckout(false);
  await laporLunasDariLayarBayar(twice.orderId);
  expect(twice.payment.hasil).toBeNull();

  onTestFinished(followCommits());
  const { payment, orderId } = await payAtCheckout(true);
  await vi.waitFor(() => expect(payment).toMatchObject({ hasil: 'diterima', order_id: orderId }));
});

test('what has gone back to a guest is neither entered for a debt that is heard of later nor given back once more', async () => {
  keepFilesInMemory();
  const { id: userId } = useAuthStore.getState().currentUser!;
  const cancel = (orderId: string) =>
    cancelOrder({ orderId, userId, reason: 'Menu habis', approvedBy: approvalBy(userId) });
  const [kept, refused] = [await bill(), await bill()];
  await run("UPDATE orders SET tagihan_tamu_id = 't'");
  const nota = [kept.orderId, refused.orderId];
  const payment = pay({ jenis: 'otomatis', nota, nominal: kept.total + refused.total });
  await cancel(refused.orderId);
  useCartStore.getState().hydrateFromOrder(await resumeOrderToCart(kept.orderId));
  await look();
  await payCart(counter, { method: 'qris', proof: new Blob(['foto']), guestPayments: [payment.id] });
  useCartStore.getState().clearCart();
  await laporLunasDariLayarBayar(kept.orderId, [payment.id]);
  // Another tablet had put it on account before it heard of that.
  await run("UPDATE orders SET status = 'paid', payment_method = 'credit' WHERE id = ?", [refused.orderId]);
  await look();
  expect(stateOf(payment)?.selesai).toEqual({ lunasQris: kept.orderId });

  const off = await bill();
  const paidTwice = [off.total, 1000].map((nominal) => pay({ nota: [off.orderId], nominal }));
  await cancel(off.orderId);
  await look();
  for (const free of paidTwice) expect(await selesaiManualBayarTamu(free, 'Kembali tunai')).toBe(true);
  const returned = await readReturnedFor(query);
  expect([returned.get(refused.orderId), returned.get(off.orderId)]).toEqual([
    refused.total,
    off.total + 1000,
  ]);
});

test('what goes back of two payments for one order is noted once, at the checkout and with either card', async () => {
  keepFilesInMemory();
  const { orderId, total } = await bill();
  const twice = [1000, 2000].map((more) =>
    pay({ jenis: 'otomatis', nota: [orderId], nominal: total + more }),
  );
  const ids = twice.map(({ id }) => id);
  useCartStore.getState().hydrateFromOrder(await resumeOrderToCart(orderId));
  await look();
  await payCart(counter, { method: 'qris', proof: new Blob(['foto']), guestPayments: ids });
  useCartStore.getState().clearCart();
  await laporLunasDariLayarBayar(orderId, ids);
  const noted = async () => (await readReturnedFor(query)).get(orderId);
  expect(await noted()).toBe(total + 3000);
  for (const payment of twice) {
    expect(await selesaiManualBayarTamu(payment, 'Kembali tunai')).toBe(true);
    expect(await noted()).toBe(total + 3000);
  }
});

describe('the server', () => {
  test('lets one tablet at a time settle a payment', async () => {
    const { orderId, total } = await bill();
    const payment = pay({ jenis: 'otomatis', nota: [orderId], nominal: total });
    payment.claimedBy = 'perangkat-2';
    await look();
    expect(stateOf(payment)?.alasan).toBe('Pembayaran ini sedang diproses di tablet lain.');
    expect(await orderOf(orderId)).toMatchObject({ status: 'open' });
    payment.hasil = 'diterima';
    await look();
    expect(shown()).toEqual([]);
  });

  test.each<[string, Trouble]>([
    ['no answer', 'answer lost'],
    ['a server in trouble', { status: 503 }],
  ])('hears later of a bill that was paid: %s', async (_, trouble) => {
    const { orderId, total } = await bill();
    const payment = pay({ jenis: 'otomatis', nota: [orderId], nominal: total });
    const decision = `${PATH}/${encodeURIComponent(payment.id)}/putus`;
    void server.disturb(decision, trouble);
    await look();
    expect(await orderOf(orderId)).toMatchObject({ status: 'paid' });
    expect(JSON.parse((await readSetting('bayar_tamu_tertunda'))!)).toEqual({ [payment.id]: orderId });
    void server.disturb(decision, { status: 503 });
    await look();
    expect(shown()).toEqual([]);
    await look();
    expect(payment).toMatchObject({ hasil: 'diterima', order_id: orderId });
    expect(await readSetting('bayar_tamu_tertunda')).toBe('{}');
  });

  test('hears of a bill that was paid right before the app ended, whoever signs in next', async () => {
    const { orderId, total } = await bill();
    const payment = pay({ jenis: 'otomatis', nota: [orderId], nominal: total });
    const ended = imageAfterNextChange();
    await look();
    Object.assign(payment, { hasil: null, order_id: null });
    await openFileDatabase(await ended);
    await signInWaiter();
    await look();
    expect(payment).toMatchObject({ hasil: 'diterima', order_id: orderId });
  });

  test('hears nothing of a payment that the app has not lived to store, though its guest has paid again since', async () => {
    const { orderId, total } = await bill();
    const payment = pay({ jenis: 'otomatis', nota: [orderId], nominal: total });
    const ended = imageBeforeNextChange();
    await look();
    Object.assign(payment, { hasil: null, order_id: null });
    await openFileDatabase(await ended);
    await run(`UPDATE orders SET status = 'paid', payment_method = 'qris',
      payment_proof_image = 'bayar-tamu:otomatis:di-tablet-lain'`);
    await look();
    expect(payment.hasil).toBeNull();
    expect(stateOf(payment)?.selesai).toEqual({ lunasQris: orderId });
  });

  test('must hear a refusal itself, or the payment stays', async () => {
    const { orderId, total } = await bill();
    const payment = pay({ nota: [orderId], nominal: total });
    await look();
    void server.disturb(`${PATH}/${encodeURIComponent(payment.id)}/putus`, 'cut off');
    expect(await tolakBayarTamu(payment, 'Uang belum masuk')).toBe(false);
    expect(stateOf(payment)?.alasan).toBe('Tidak ada koneksi ke pusat. Coba lagi saat online.');
    expect(await tolakBayarTamu(payment, 'Uang belum masuk')).toBe(true);
    expect(payment).toMatchObject({ hasil: 'ditolak', alasan: 'Uang belum masuk' });
    expect(useBayarTamuStore.getState()).toMatchObject({ daftar: [], kabar: 'Pembayaran T-182 ditolak.' });
  });
});

test('a dish that arrives while the bill is being settled keeps it open', async () => {
  const { orderId, total } = await bill();
  const payment = pay({ jenis: 'otomatis', nota: [orderId], nominal: total });
  landBeforeNextChange(
    `INSERT INTO order_items (id, order_id, menu_item_id, name, unit_price, quantity, subtotal, created_at)
     SELECT 'susulan', order_id, menu_item_id, name, unit_price, 1, unit_price, created_at FROM order_items LIMIT 1`,
  );
  await look();
  expect(stateOf(payment)?.alasan).toBe('Isi bill ini baru saja berubah. Periksa tagihannya.');
  expect(await orderOf(orderId)).toMatchObject({ status: 'open' });
  expect(await readSetting('bayar_tamu_tertunda')).toBeNull();
});

test('what has come since the last look makes the lists read anew; what was there at the start does not', async () => {
  const refresh = vi.fn();
  const forget = onIncomingChange(refresh);
  const { orderId, total } = await bill();
  pay({ nota: [orderId], nominal: total });
  pay({ nota: [orderId], nominal: total });
  await look();
  await look();
  expect(refresh).toHaveBeenCalledTimes(1);
  forget();

  // The kitchen takes no money.
  await useAppStore.getState().setSetting('device_kind', 'dapur');
  server.calls.length = 0;
  await look();
  expect(server.calls).toEqual([]);
});
