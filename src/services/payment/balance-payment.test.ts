/*
 * Checks that a member's balance is charged once for a bill it pays, and restored when the bill
 * stays open or is paid another way. Every test starts with one saved bill in the cart, a
 * connected tablet and a central server that runs within the test. Payments go through
 * processPayment, and a test makes one server path misbehave before it pays. The outcome is read
 * from three sides: the member's balance on the server, the bill in the local database, and the
 * number of charge and undo requests. settleOpenCharges plays the part of what follows a later
 * sync.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { connectTablet } from '#test/accounts';
import { keepCart, startSale } from '#test/cashier';
import { reachCentralServer } from '#test/central-server/reach';
import { standInForSync } from '#test/sync-engine';
import type { CentralServer, Trouble } from '#test/central-server/server';
import { getFirst, query, run } from '@/db/database';
import { formatRupiah } from '@/lib/money/money';
import { calculateOrderTotals } from '@/lib/money/order-totals';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { listKeptNotices } from '@/services/kitchen/kept-notices';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { useCartStore } from '@/stores/cart.store';
import { settleOpenCharges } from './balance-payment';
import { findBalanceMember } from './member-balance';
import { processPayment } from './process-payment';

const CHARGE = '/api/v1/mobile/sync/arena/member/potong';
const UNDO = '/api/v1/mobile/sync/arena/member/batal-potong';
const PAID_IN = 500_000;
const CHARGED = 'Saldo member mungkin sudah terpotong. Periksa saldonya di dashboard.';
const NO_NETWORK = 'Bayar saldo member butuh internet. Periksa koneksi lalu coba lagi.';

let server: CentralServer;
let pay: (pin?: string) => Promise<unknown>;
/**
 * What the bill costs by the outlet's rates. Expected balances are the opening amount, or that
 * amount less this one.
 */
let due: number;
/** What the sync before a charge does, and whether it succeeds. */
let sync: () => Promise<boolean>;

beforeEach(async () => {
  const { outlet, seller, shiftId } = await startSale([2], { customerName: 'Ratna' });
  const { orderId } = await keepCart();
  await connectTablet(ALAMAT_SERVER_BAWAAN);
  const cart = useCartStore.getState;
  cart().hydrateFromOrder(await resumeOrderToCart(orderId));
  const totals = calculateOrderTotals(cart().items, outlet);
  due = totals.total;
  // The cart is read afresh at each call, while totals and shift stay those of the setup. The
  // default PIN is the one that the server accepts.
  pay = (pin = '2468') =>
    processPayment(
      {
        cart: cart(),
        outletId: outlet.id,
        userId: seller,
        shiftId,
        totals,
        deposit: 0,
        tip: 0,
        tippedId: null,
        debtor: { customerId: null, name: '', phone: '', due: '' },
        toPay: due,
      },
      { method: 'saldo', balance: { memberId: 'anggota', foundBy: 'A-7', pin } },
    );
  server = await reachCentralServer();
  // By default the sync copies the saved order to the server, which has to know a bill before it
  // can be charged for.
  sync = async () => {
    const [order] = await query('SELECT * FROM orders');
    server.business.sync.records.store('orders', order!);
    return true;
  };
  // The wrapper looks up the variable at each call, so a test can replace sync after this setup
  // and still be heard.
  standInForSync({ sinkronSegeraDanTunggu: () => sync() });
});
afterEach(() => server.close());

const balance = () => server.business.members[0]!.saldo;
const bill = () => getFirst('SELECT status, payment_method FROM orders');
/**
 * Counts requests made, including those that the server answered with an error.
 */
const asked = (path: string) => server.calls.filter((call) => call.path === path).length;
/**
 * Entries made at the same moment keep the order in which they were inserted, thanks to rowid.
 */
const audited = async () =>
  (
    await query<{ action: string }>(
      "SELECT action FROM audit_log WHERE action LIKE 'saldo%' ORDER BY created_at, rowid",
    )
  ).map(({ action }) => action);

test('a member is found by number and pays a saved bill from the balance', async () => {
  // An unknown number gives null rather than an error, and blanks around a known one don't matter.
  expect(await findBalanceMember('+62 lain')).toBeNull();
  expect(await findBalanceMember(' A-7 ')).toMatchObject({ id: 'anggota', saldo: PAID_IN, punya_pin: true });
  await pay();
  const [{ user_id, order_id } = {}] = await query('SELECT user_id, id AS order_id FROM orders');
  const { body } = server.calls.find(({ path }) => path === CHARGE)!;
  expect(body).toEqual({ member_id: 'anggota', order_id, jumlah: due, pin: '2468', user_id });
  expect(await bill()).toEqual({ status: 'paid', payment_method: 'saldo' });
  expect(balance()).toBe(PAID_IN - due);
  // A completed payment must leave no open charge behind, or this call would give the money back
  // for a bill that was paid.
  await settleOpenCharges();
  expect(asked(UNDO)).toBe(0);
  // The second payment is turned away before it reaches the balance, as the unchanged amount
  // shows.
  await expect(pay()).rejects.toThrow('Order sudah selesai');
  expect(balance()).toBe(PAID_IN - due);
});

describe('nothing is asked of the balance', () => {
  test.each<[string, () => Promise<boolean>, string]>([
    ['when the bill has not reached the server', async () => false, 'Nota belum sampai di pusat.'],
    [
      'when the sync brings another payment',
      async () => {
        await run("UPDATE orders SET status = 'paid', payment_method = 'cash'");
        return true;
      },
      'Order sudah selesai',
    ],
  ])('%s', async (_, sync_, message) => {
    sync = sync_;
    await expect(pay()).rejects.toThrow(message);
    // Both requests are counted: not charging isn't enough, since an undo for a charge that was
    // never made would be wrong too.
    expect(asked(CHARGE) + asked(UNDO)).toBe(0);
  });
});

// An empty body with a success status counts as a charge. A page of HTML with the same status
// doesn't, as a later test shows.
test.each([200, 204])('a charge that the server makes without a word (%i) pays the bill', async (status) => {
  void server.disturb(CHARGE, { status });
  await pay();
  expect(await bill()).toEqual({ status: 'paid', payment_method: 'saldo' });
  expect(asked(UNDO)).toBe(0);
});

test('a refused charge changes nothing, and may be tried again at once', async () => {
  // The pattern is closed at both ends, so the message may not carry the warning that the balance
  // was perhaps charged.
  await expect(pay('1111')).rejects.toThrow(/^PIN salah\.$/);
  await pay();
  expect(balance()).toBe(PAID_IN - due);
  // A server may refuse to give back what it has never taken in any words.
  expect(asked(UNDO)).toBe(0);
});

test.each([400, 403, 409, 500])(
  'a charge that never arrived blocks nothing, though the server refuses to undo it with %i',
  async (status) => {
    // Here the request itself is lost, so the server takes nothing. With 'answer lost', used
    // further down, the money is gone and just the reply is missing.
    void server.disturb(CHARGE, 'lost');
    void server.disturb(UNDO, { status });
    await expect(pay()).rejects.toThrow(new RegExp(`^${NO_NETWORK}$`));
    // A disturbance doesn't outlast the request that meets it, so the second try needs its own.
    void server.disturb(UNDO, { status });
    await pay();
    expect([balance(), await bill()]).toEqual([PAID_IN - due, { status: 'paid', payment_method: 'saldo' }]);
  },
);

describe('whoever is charged for a bill that stays open gets it back', () => {
  // The trigger rejects updates of the status column and no others. The charge succeeds and the
  // payment then fails at the moment it is stored.
  const refuse = () =>
    run("CREATE TRIGGER penuh BEFORE UPDATE OF status ON orders BEGIN SELECT RAISE(ABORT, 'penuh'); END");

  test('when it can not be stored', async () => {
    await refuse();
    await expect(pay()).rejects.toThrow(/^penuh$/);
    // The refund happens within the failed payment itself, with one undo request and without
    // waiting for a sync.
    expect([balance(), asked(UNDO)]).toEqual([PAID_IN, 1]);
    await run('DROP TRIGGER penuh');
    await pay();
    expect(balance()).toBe(PAID_IN - due);
  });

  // In these cases the tablet can't tell whether the money was taken, so it must ask for an undo
  // whichever message the cashier gets to see.
  test.each<[string, Trouble, string]>([
    ['an answer that got lost', 'answer lost', NO_NETWORK],
    ['one that broke off', 'cut off', NO_NETWORK],
    ['a broken server', { status: 502, body: 'Bad gateway' }, 'Pusat menolak (kode 502).'],
    ['a page that asks for the password of the network', { status: 200, body: '<html>' }, NO_NETWORK],
  ])('after %s', async (_, trouble, message) => {
    void server.disturb(CHARGE, trouble);
    await expect(pay()).rejects.toThrow(message);
    expect([balance(), asked(UNDO)]).toEqual([PAID_IN, 1]);
    // The bill is still open, which is what allows the second payment below to go through.
    expect(await bill()).toMatchObject({ status: 'open' });
    await pay();
    expect(balance()).toBe(PAID_IN - due);
  });

  // Both ways fail here: the charge was made but its answer got lost, and the undo didn't succeed
  // either. The tablet has to remember the charge until an undo gets through.
  test.each<[string, Trouble]>([
    ['no answer', 'cut off'],
    ['a broken server', { status: 500 }],
    ['a refusal', { status: 403, body: { error: 'Tidak berhak.' } }],
    ['a page for people', { status: 200, body: '<html>' }],
  ])('after the next sync, where giving back met %s', async (_, trouble) => {
    void server.disturb(CHARGE, 'answer lost');
    void server.disturb(UNDO, trouble);
    // The cashier is told of the failed connection and also that the balance may be short, since
    // the money has not come back.
    await expect(pay()).rejects.toThrow(`${NO_NETWORK} ${CHARGED}`);
    expect(balance()).toBe(PAID_IN - due);
    // Polled, as the audit entry may be written after the payment has already thrown.
    await expect.poll(audited).toEqual(['saldo_member_perlu_dicek']);

    // Another try doesn't charge anew before the first is undone.
    void server.disturb(UNDO, trouble);
    await expect(pay()).rejects.toThrow(CHARGED);
    // Still one charge: the second try began with the undo, failed there and went no further.
    expect(asked(CHARGE)).toBe(1);

    await settleOpenCharges();
    await settleOpenCharges();
    // Three undo requests: one from each of the two failed payments and one from the first
    // settling, which succeeds. The second settling finds nothing left to do and sends none.
    expect([balance(), asked(UNDO)]).toEqual([PAID_IN, 3]);
    await expect.poll(audited).toEqual(['saldo_member_perlu_dicek', 'saldo_member_kembali']);
  });

  test('also when the guest has paid in cash meanwhile', async () => {
    void server.disturb(CHARGE, 'answer lost');
    void server.disturb(UNDO, 'cut off');
    await expect(pay()).rejects.toThrow(CHARGED);
    // The bill is now paid, but not from the balance, so the earlier charge paid for nothing and
    // has to be returned.
    await run("UPDATE orders SET status = 'paid', payment_method = 'cash'");
    await settleOpenCharges();
    expect(balance()).toBe(PAID_IN);
  });
});

describe('where another tablet had the bill', () => {
  const member = () => server.business.members[0]!;
  /** It has stored that the bill is paid, and the server will hear of it later. */
  const chargeElsewhere = async () => {
    // Acts for the other tablet directly on the server: it lowers the balance and records the
    // charge under the order's id, without a request from this tablet.
    const [order] = await query<{ id: string }>('SELECT id FROM orders');
    member().saldo -= due;
    server.business.balanceCharges.push({ orderId: order!.id, memberId: 'anggota', amount: due });
  };
  /** Its payment has come with a sync. */
  const hearOfPayment = () =>
    run("UPDATE orders SET status = 'paid', payment_method = 'saldo', owner_device_id = 'lain'");
  // Runs after the general setup and in a fixed order. The default sync first brings the bill to
  // the server, then the bill is marked as the other tablet's and already synced. Only after that
  // is sync replaced by one that hands an open bill over to this tablet, and the other tablet's
  // charge is made last.
  beforeEach(async () => {
    await run("INSERT INTO app_settings (key, value) VALUES ('device_id', 'ini')");
    await sync();
    await run("UPDATE orders SET owner_device_id = 'lain', synced_at = updated_at");
    sync = async () => {
      await run("UPDATE orders SET owner_device_id = 'ini' WHERE status = 'open'");
      return true;
    };
    await chargeElsewhere();
  });

  test('the member is charged once', async () => {
    await pay();
    // The other tablet has already taken the amount, so this payment closes the bill without
    // lowering the balance a second time.
    expect([balance(), await bill()]).toEqual([PAID_IN - due, { status: 'paid', payment_method: 'saldo' }]);
  });

  test('nobody is charged once the server knows that it is paid', async () => {
    const [{ id } = {}] = await query('SELECT id FROM orders');
    // Changes the server's record alone; the tablet's own row still says open, so the refusal must
    // come from what the server knows.
    server.business.sync.records.change('orders', id, { status: 'paid' });
    await expect(pay()).rejects.toThrow('Jangan terima uang lagi.');
    // The one charge that shows is the other tablet's, and it must stand because it paid the bill.
    expect([balance(), asked(UNDO)]).toEqual([PAID_IN - due, 0]);
  });

  test('what a guest has paid of it by phone stays paid', async () => {
    // A small share already paid from the balance is enough to show that a successful payment
    // leaves it alone.
    await run('UPDATE orders SET dp_saldo = 1');
    await pay();
    expect(asked(UNDO)).toBe(0);
  });

  test.each<[string, string, boolean]>([
    ['after a wrong PIN', '1111', true],
    ['after a wrong PIN, unless it charges once more', '1111', false],
    ['where the way breaks down', '2468', true],
  ])('people hear that its payment has lost its money %s', async (_, pin, isOwed) => {
    // A wrong PIN makes the payment fail by itself; with the right one, the lost request has to do
    // it.
    if (pin === '2468') void server.disturb(CHARGE, 'lost');
    await expect(pay(pin)).rejects.toThrow();
    // The failed payment also undid the charge that the other tablet had made, so the balance is
    // full again although that tablet believes the bill is paid.
    expect(balance()).toBe(PAID_IN);
    if (!isOwed) await chargeElsewhere();
    // As long as the bill is open here, no payment has lost its money, so there is nothing to
    // report yet.
    expect(await settleOpenCharges()).toBe(false);
    await hearOfPayment();
    // Once the other tablet's payment arrives, the money is missing unless that tablet has charged
    // again in the meantime.
    expect(await settleOpenCharges()).toBe(isOwed);
    expect(await listKeptNotices()).toEqual(
      isOwed
        ? [expect.objectContaining({ pesan: expect.stringContaining(`${formatRupiah(due)} sudah kembali`) })]
        : [],
    );
    // The notice is given once; settling again doesn't repeat it.
    expect(await settleOpenCharges()).toBe(false);
  });
});

test('a charge that another tablet may be making for the bill is left to it', async () => {
  void server.disturb(CHARGE, 'answer lost');
  void server.disturb(UNDO, 'cut off');
  await expect(pay()).rejects.toThrow(CHARGED);
  await run("INSERT INTO app_settings (key, value) VALUES ('device_id', 'ini')");
  // The bill changes hands while this tablet still has an open charge for it. An undo now could
  // take away the money of a payment that the other tablet is making.
  await run("UPDATE orders SET owner_device_id = 'lain'");
  await settleOpenCharges();
  // The one request is the undo that was cut off during the failed payment; settling has added
  // none.
  expect(asked(UNDO)).toBe(1);
  // The bill turns out to be paid from the balance, so the charge may be the very one that paid
  // it, and it is still not undone.
  await run("UPDATE orders SET status = 'paid', payment_method = 'saldo'");
  await settleOpenCharges();
  expect(asked(UNDO)).toBe(1);
  // The same entry twice and no entry for money returned: the matter is left for people to check.
  await expect.poll(audited).toEqual(['saldo_member_perlu_dicek', 'saldo_member_perlu_dicek']);
});
