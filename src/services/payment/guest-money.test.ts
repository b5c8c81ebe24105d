/*
 * Checks how QRIS money that guests send from their phones is counted at the checkout, matched
 * with what the cashier takes, and given back where it is too much. Orders, divisions, refusals
 * and payments at the counter go through the real services into a database, while the guests'
 * payments are plain objects handed to the functions under test. A typical test orders, builds a
 * payment, changes or settles the bill, and compares the result with sums of order totals. Order
 * matters: totals are captured when an order is made, so they keep their old value after its bill
 * is joined, divided or reduced.
 */
import { beforeEach, expect, test } from 'vitest';
import { keepCart, NOBODY, payCart, startSale } from '#test/cashier';
import { keepFilesInMemory } from '#test/files';
import { cartOf, type Counter } from '#test/sale';
import { approvalBy } from '#test/accounts';
import { getFirst, run } from '@/db/database';
import { formatRupiah } from '@/lib/money/money';
import type { PembayaranTamu } from '@/lib/order/guest-payment';
import { serverNowIso } from '@/lib/server-clock';
import { satukanTagihan } from '@/services/bills/bill-orders';
import { gabungBillSemua } from '@/services/bills/merge-bills';
import { bayarSebagian } from '@/services/bills/pay-part';
import { tolakBarang } from '@/services/bills/reject-item';
import { listReceivables, recordReceivablePayment } from '@/services/cash/receivables';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { cancelOrder } from '@/services/order/undo/cancel-void';
import { useAppStore } from '@/stores/app.store';
import { useCartStore } from '@/stores/cart.store';
import { assessGuestPayment } from './assess-guest-payment';
import { findReceivedPayments, guestMoneyAdvice, readGuestMoney, readGuestSurplus } from './guest-money';
import type { PaymentInput } from './process-payment';

/**
 * Replaced before each test. The helpers read it when they are called, so they work with the
 * current sale's owner, shift and outlet.
 */
let counter: Counter;

beforeEach(async () => {
  // The sale has to exist first: the update below changes its outlet row, and the reload after it
  // needs that row.
  counter = await startSale([], {});
  keepFilesInMemory();
  // Else what two orders cost isn't what they cost as one.
  await run("UPDATE outlets SET rounding_mode = 'off', payment_credit = 1, tagih_hanya_dibuat = 0");
  // The update went straight to the table, so the row is read again and given to both the counter
  // and the app store. Otherwise they would still hold the settings from before it.
  counter.outlet = (await getFirst('SELECT * FROM outlets'))!;
  useAppStore.setState({ outlet: counter.outlet });
});

/**
 * A snapshot: `total` is what the order cost when it was read, and later changes to the order
 * don't reach it. Tests rely on this, for example when they subtract a divided part from the
 * bill's first total.
 */
interface Ordered {
  id: string;
  total: number;
}

/** What somebody at the guests' table has ordered, as an order of its own. */
async function order(...portions: number[]): Promise<Ordered> {
  // The portions become the lines of one order, so `order(2, 1)` makes a single order with two
  // lines. The helpers below find a line by its quantity, so a test that uses them needs different
  // quantities on one bill.
  useCartStore.setState({ items: await cartOf(...portions), orderType: 'takeaway', customerName: 'Ratna' });
  const { orderId: id } = await keepCart();
  // The cart is shared state; without this the order just kept would still be in it when a test
  // goes on.
  useCartStore.getState().clearCart();
  // Puts the order on the guests' bill that `paid` names in its payments, too. By this id a
  // payment can speak for an order that isn't listed in its `nota`.
  await run("UPDATE orders SET tagihan_tamu_id = 't' WHERE id = ?", [id]);
  return {
    id,
    total: (await getFirst<{ total: number }>('SELECT total FROM orders WHERE id = ?', [id]))!.total,
  };
}

/** Who ordered so many portions pays for them at the counter; the rest of the bill waits. */
async function divideOff(bill: Ordered, portions: number, jumlah = portions): Promise<Ordered> {
  // Cancelled lines are passed over, and the quantity must match exactly. After one of two
  // portions was divided off, what remains has to be looked up as 1, not 2.
  const line = (await getFirst<{ id: string }>(
    'SELECT id FROM order_items WHERE order_id = ? AND quantity = ? AND cancelled = 0',
    [bill.id, portions],
  ))!;
  // With `jumlah` below `portions` only some of the line moves: `divideOff(bill, 2, 1)` leaves one
  // portion on the bill and puts one on a new order. That order is still unpaid, and the caller
  // has to `take` it.
  const { bayarId: id } = await bayarSebagian(bill.id, [{ id: line.id, jumlah }], counter.owner);
  return {
    id,
    total: (await getFirst<{ total: number }>('SELECT total FROM orders WHERE id = ?', [id]))!.total,
  };
}

/**
 * Refuses the whole line with this quantity, with the owner as both the one who asks and the one
 * who approves. The order's other lines stay as they are.
 */
async function refuse(orderId: string, portions: number): Promise<void> {
  const line = await getFirst<{ id: string }>(
    'SELECT id FROM order_items WHERE order_id = ? AND quantity = ? AND cancelled = 0',
    [orderId, portions],
  );
  const { owner: userId } = counter;
  await tolakBarang(line!.id, 'Menu habis', { userId, approvedBy: approvalBy(userId) });
}

/**
 * Goes on counting through all tests, so that no two payments made by `paid` share an id. Surplus
 * is worked out by telling one payment's card from the others, which needs distinct ids.
 */
let count = 0;
/**
 * Builds a payment without storing it. `nominal` is free of what the orders cost, so a test can
 * pay too much or too little, and `nota` holds the ids the orders had at that time, even if they
 * are joined later.
 */
function paid(nominal: number, orders: readonly Ordered[], jenis: PembayaranTamu['jenis'] = 'statis') {
  count += 1;
  const nota = orders.map(({ id }) => id);
  const told = { tagihan_tamu_id: 't', tagihan_kode: 'T-1', nominal_penyedia: null, nama: 'Ratna', hp: '' };
  return { ...told, id: `b${count}`, jenis, nota, nominal, referensi: '' };
}

/** The cashier opens the order at the checkout and takes the money for it. */
async function take({ id }: Ordered, input: PaymentInput): Promise<void> {
  // Loads the order as it stands now, including dishes joined or refused since. Only the id of the
  // given order is used, so a stale `total` does no harm here.
  useCartStore.getState().hydrateFromOrder(await resumeOrderToCart(id));
  await payCart(counter, input, { ...NOBODY, name: 'Ratna' });
  useCartStore.getState().clearCart();
}

const BY_QRIS = { method: 'qris', proof: new Blob(['foto']) } as const;

/**
 * Makes one split payment from the amounts in the given order, numbered from 1. Cash is received
 * to the exact amount, so there is no change, and each QRIS part carries a photo. The amounts have
 * to add up to the bill; nothing here checks that.
 */
function inParts(...amounts: [method: 'cash' | 'qris', amount: number][]): PaymentInput {
  const parts = amounts.map(([metode, jumlah], index) => ({
    id: `bagian-${index}`,
    urutan: index + 1,
    metode,
    payment_method_id: null,
    jumlah,
    diterima: metode === 'cash' ? jumlah : 0,
    kembalian: 0,
    bagian_ke: null,
    bagian_dari: null,
    bukti: null,
    foto: metode === 'cash' ? null : new Blob(['foto']),
  }));
  return { method: 'split', parts };
}

/**
 * The two orders as they were before any joining, so each total is still that guest's own share
 * once both are on one bill.
 */
type Bill = Record<'first' | 'second', Ordered>;

// Each case arranges its payments after both orders have been joined, and returns them with the
// amount expected for the joined bill. Null means that no payment speaks for the bill, which
// differs from an amount of 0.
test.each<[string, (bill: Bill) => Promise<[PembayaranTamu[], number | null]>]>([
  ['who ordered more since', async ({ first }) => [[paid(first.total, [first])], first.total]],
  [
    'who each paid for their own order',
    async ({ first, second }) => [
      [paid(first.total, [first]), paid(second.total, [second], 'otomatis')],
      first.total + second.total,
    ],
  ],
  [
    'who paid for what is on the bill of strangers now',
    async ({ first }) => {
      // Ordered after the joining, so it is an order by itself until it is merged below.
      const other = await order(1);
      // With another guests' bill id on the order, the payment can no longer be matched by that
      // id. It has to be found through the order it names, which is merged into this one next.
      await run("UPDATE orders SET tagihan_tamu_id = 'lain' WHERE id = ?", [first.id]);
      await gabungBillSemua(first.id, [other.id], counter.owner);
      return [[paid(other.total, [other])], other.total];
    },
  ],
  [
    'whose payment was for an order that was paid in cash before',
    async () => {
      const earlier = await order(1);
      await take(earlier, { method: 'cash' });
      return [[paid(earlier.total, [earlier])], null];
    },
  ],
  [
    'whose payment was for an order that is still to be paid by itself',
    async () => {
      const other = await order(1);
      // The other order is still open, so its total is kept back first: of `other.total + 1000`
      // just 1000 is there for this bill.
      return [[paid(other.total + 1000, [other])], 1000];
    },
  ],
  [
    'of whom one has paid by phone, and the others pay for their own dishes now',
    async ({ first, second }) => {
      // Moves the second guest's two portions to an unpaid order. Both payments together cover
      // both shares, the divided share is still owed, and so the first guest's share is what
      // remains.
      await divideOff(first, 2);
      return [[paid(first.total, [first]), paid(second.total, [second])], first.total];
    },
  ],
  [
    'who paid for several orders, of which one was put on account',
    async ({ first }) => {
      const other = await order(1);
      // No QRIS money was taken for this order, but its open debt is subtracted from the payment
      // all the same, which leaves the first order's total.
      await take(other, { method: 'credit' });
      return [[paid(other.total + first.total, [other, first])], first.total];
    },
  ],
  [
    'who paid for several orders, of which the checkout has taken one by QRIS',
    async ({ first }) => {
      const other = await order(1);
      // Here the same amount is subtracted as QRIS money already taken, not as a debt.
      await take(other, BY_QRIS);
      return [[paid(other.total + first.total, [other, first])], first.total];
    },
  ],
])('the checkout counts what has come for its bill from guests %s', async (_, arrange) => {
  const bill = { first: await order(1), second: await order(2) };
  // Both orders are one bill under the first one's id from here on, and that id is what the
  // assertion asks about.
  await satukanTagihan(bill.first.id, counter.owner);
  const [payments, amount] = await arrange(bill);
  expect((await readGuestMoney(bill.first.id, payments))?.amount ?? null).toBe(amount);
});

// Each case chooses the guests' sum and what the cashier takes, relative to the bill's total.
// `isReceived` says whether QRIS amounts make up exactly that sum, and `back` is what the guests
// get back, 0 if left out. With two QRIS parts, one of them alone may match: `total - 9000` is
// found beside the 9000.
test.each<
  [string, (total: number) => { sum: number; input: PaymentInput; isReceived: boolean; back?: number }]
>([
  ['its sum', (total) => ({ sum: total, input: BY_QRIS, isReceived: true })],
  ['less', (total) => ({ sum: total + 9000, input: BY_QRIS, isReceived: false, back: 9000 })],
  ['more', (total) => ({ sum: total - 9000, input: BY_QRIS, isReceived: false })],
  ['nothing', (total) => ({ sum: total, input: { method: 'cash' }, isReceived: false })],
  [
    'its sum beside cash',
    (total) => ({
      sum: total - 9000,
      input: inParts(['qris', total - 9000], ['cash', 9000]),
      isReceived: true,
    }),
  ],
  [
    'its sum and the rest',
    (total) => ({
      sum: total - 9000,
      input: inParts(['qris', total - 9000], ['qris', 9000]),
      isReceived: true,
    }),
  ],
])('a payment from whose bill the checkout takes %s by QRIS', async (_, arrange) => {
  const bill = await order(2);
  const { sum, input, isReceived, back = 0 } = arrange(bill.total);
  const payment = paid(sum, [bill]);
  await take(bill, input);
  // QRIS for the full total can't be the payment if that was 9000 less, since an amount above the
  // wanted sum is dropped. Nor can it be if the payment was 9000 more, as it doesn't reach the
  // sum.
  expect(await findReceivedPayments(bill.id, [payment])).toEqual(isReceived ? [payment] : []);
  expect(await readGuestSurplus(bill.id, [payment])).toBe(back);
  // The surplus can be asked for by order or by payment. With a single payment no other card is
  // left to ask for anything, so both ways give the same amount.
  expect(await readGuestSurplus(payment.id, [payment])).toBe(back);
});

test('a payment for several orders is received with the last of them, and two for the same order as one', async () => {
  const [first, second, other] = [await order(1), await order(2), await order(1)];
  // The two payments have no order in common, so settling the first two orders must not report the
  // third one's payment.
  const payments = [paid(first.total + second.total, [first, second]), paid(other.total, [other])];
  await take(first, BY_QRIS);
  // The payment still has an open order, so it isn't reported yet, although QRIS money has come
  // for part of it.
  expect(await findReceivedPayments(first.id, payments)).toEqual([]);
  await take(second, BY_QRIS);
  expect(await findReceivedPayments(second.id, payments)).toEqual([payments[0]]);

  // Whoever has paid twice gets one of them back.
  const twice = [payments[1]!, paid(other.total, [other])];
  await take(other, BY_QRIS);
  // Both payments together are twice the order's total, but QRIS took it once. No amounts add up
  // to the doubled sum, and the difference is the surplus.
  expect(await findReceivedPayments(other.id, twice)).toEqual([]);
  expect(await readGuestSurplus(other.id, twice)).toBe(other.total);
});

test.each<[string, (bill: Bill) => PembayaranTamu[]]>([
  ['more than once for one order', ({ first }) => [first, first].map((one) => paid(one.total + 9000, [one]))],
  [
    'for the whole bill, and each for their own order',
    ({ first, second }) => [
      paid(first.total + second.total, [first, second]),
      paid(first.total, [first], 'otomatis'),
      paid(second.total + 9000, [second]),
    ],
  ],
])(
  'the cards of guests who have paid %s ask for what is too much once, whichever is closed first',
  async (_, arrange) => {
    const bill = { first: await order(1), second: await order(2) };
    const payments = arrange(bill);
    // In the first case no payment names the second order, so it must be neither settled nor
    // counted in the expected sum.
    const paidFor = new Set(payments.flatMap(({ nota }) => nota));
    const orders = Object.values(bill).filter(({ id }) => paidFor.has(id));
    for (const one of orders) await take(one, BY_QRIS);
    const sumOf = (amounts: number[]) => amounts.reduce((sum, amount) => sum + amount, 0);
    // For two payments of `total + 9000` for one order, this is `2 × (total + 9000) - total`,
    // which is `total + 18000`.
    const tooMuch = sumOf(payments.map(({ nominal }) => nominal)) - sumOf(orders.map(({ total }) => total));
    for (const closing of [payments, payments.toReversed()]) {
      // Each card is asked with only the payments not closed before it. It asks for the surplus of
      // that list less the surplus of the list without it, so the answers add up to the whole. For
      // the two equal payments above, the first asks for `total + 9000` and the last for 9000.
      const asked = closing.map(({ id }, index) => readGuestSurplus(id, closing.slice(index)));
      expect(sumOf(await Promise.all(asked))).toBe(tooMuch);
    }
  },
);

test('who has paid for friends, too, whose order had joined theirs, has paid all of it, also once that is divided', async () => {
  const [first, second] = [await order(1), await order(2)];
  const id = await satukanTagihan(first.id, counter.owner);
  // Names only the first order but covers both, because the friend's dishes were on that order
  // when the money was sent.
  const payment = paid(first.total + second.total, [first]);
  // The spread puts the joined bill's id in place of the first order's. The single portion is
  // looked up there.
  const part = await divideOff({ ...first, id }, 1);
  // What is left of the bill is settled before the part that was divided off.
  await take({ ...first, id }, BY_QRIS);
  // The rest of the bill has used up `second.total` by QRIS, so `first.total` is left, which is
  // what the divided part costs.
  expect(await readGuestMoney(part.id, [payment])).toMatchObject({ amount: part.total });
  await take(part, BY_QRIS);
  expect(await readGuestSurplus(part.id, [payment])).toBe(0);
});

test('who has paid by phone for their own part of a bill has paid it, also once it was divided', async () => {
  const [hers, friends] = [await order(1), await order(2)];
  const bill = { ...hers, id: await satukanTagihan(hers.id, counter.owner) };
  const payments = [paid(hers.total, [hers]), paid(friends.total, [friends])];
  // The joined bill has lines of one and two portions, so the quantity 1 picks out her own dish.
  const part = await divideOff(bill, 1);
  expect((await readGuestMoney(part.id, payments))!.amount).toBe(hers.total);
  await take(part, BY_QRIS);
  expect(await findReceivedPayments(part.id, payments)).toEqual([payments[0]]);
  // Her payment is used up with her part and must drop out here. If it still counted, the bill
  // would list two payments.
  expect(await readGuestMoney(bill.id, payments)).toMatchObject({
    payments: [payments[1]],
    amount: friends.total,
  });
});

test('a payment is for what its order cost at that moment, not for what a friend had taken over before', async () => {
  const bill = await order(2);
  const part = await divideOff(bill, 2, 1);
  await take(part, { method: 'credit' });
  const left = bill.total - part.total;
  // Made after the division, for what was then left. If the friend's part were counted among this
  // payment's orders, its open debt would be taken off and less than `left` would be there.
  const payment = paid(left, [bill]);
  expect((await readGuestMoney(bill.id, [payment]))?.amount).toBe(left);
  await take(bill, BY_QRIS);
  expect(await assessGuestPayment(payment, null)).toMatchObject({ lunasQris: bill.id });
});

test.each<[string, { isKnownBefore: boolean }]>([
  ['counts once, also where its bill costs as much again', { isKnownBefore: true }],
  ['is none of what a friend has paid by QRIS before', { isKnownBefore: false }],
])('money from a phone %s', async (_, { isKnownBefore }) => {
  const bill = await order(2);
  // Taken before the friend pays, so that a payment with this time in `unheardUntil` can't treat
  // the friend's QRIS as paid before it.
  const beforeAll = serverNowIso();
  const part = await divideOff(bill, 2, 1);
  await take(part, BY_QRIS);
  // One portion was divided off and one is added, so the bill costs what it did at first and
  // equals the payment again. The equal sum alone must not decide whether the card can settle it.
  await gabungBillSemua(bill.id, [(await order(1)).id], counter.owner);
  // A second ahead puts the friend's QRIS before this time. It then counts as other money, nothing
  // is taken off, and the whole payment is there.
  const unheardUntil = isKnownBefore ? beforeAll : new Date(Date.now() + 1000).toISOString();
  const payment = { ...paid(bill.total, [bill], 'otomatis'), unheardUntil };
  expect(await assessGuestPayment(payment, null)).toMatchObject({ jenis: isKnownBefore ? 'kasir' : 'siap' });
  expect(await readGuestMoney(bill.id, [payment])).toMatchObject({
    amount: bill.total - (isKnownBefore ? part.total : 0),
    hasCard: !isKnownBefore,
  });
  const { text } = guestMoneyAdvice((await readGuestMoney(bill.id, [payment]))!, bill.total, true);
  // The friend's part is the second order made in this sale, hence the ending 0002: the bill came
  // before it and the joined order after it.
  const question = /Rp\s[\d.]+ sudah dicatat di nota .+-0002\. Tanyakan apakah itu uang yang sama\./;
  expect(question.test(text)).toBe(isKnownBefore);
});

test('a guest who was asked once more for what she had just paid gets that back', async () => {
  const [first, second] = [await order(1), await order(2)];
  await take(first, BY_QRIS);
  // Lets the clock move past the moment at which the first order was paid. Within the same
  // millisecond the two times could be equal, and the order of events would be lost.
  await new Promise((resolve) => setTimeout(resolve, 5));
  const payment = { ...paid(first.total + second.total, [first, second]), unheardUntil: serverNowIso() };
  // The first order's QRIS isn't taken off, so both totals are there. The second order needs only
  // its own, and the first total is too much.
  const { text } = guestMoneyAdvice((await readGuestMoney(second.id, [payment]))!, second.total, true);
  expect(text).toContain(`${formatRupiah(first.total)} kembali ke tamu.`);
  await take(second, BY_QRIS);
  expect(await readGuestSurplus(second.id, [payment])).toBe(first.total);
});

test('where a friend has paid by QRIS what the guest may have paid for by phone, people are asked before anything is left', async () => {
  const bill = await order(2);
  const beforeAll = serverNowIso();
  const part = await divideOff(bill, 2, 1);
  await take(part, BY_QRIS);
  const left = bill.total - part.total;
  // Equals what is left, but the friend's QRIS for the other portion may be this very money. Both
  // portions cost the same, so nothing of the payment is left to count on until someone has asked.
  const payment = { ...paid(left, [bill], 'otomatis'), unheardUntil: beforeAll };
  const { text, ...wayOn } = guestMoneyAdvice((await readGuestMoney(bill.id, [payment]))!, left, true);
  expect(text).toMatch(
    / sudah masuk\. Rp\s\S+ sudah dicatat di nota .* uang yang sama\. Kalau bukan, catat sebagai QRIS\.$/,
  );
  // `left` is 0 here because the remainder isn't known, not because the bill is paid. The way on
  // is QRIS, since the amount in question would cover the whole bill.
  expect(wayOn).toEqual({ wayOn: 'qris', left: 0 });
});

test('only people know whose money was taken for a bill that strangers had joined', async () => {
  const [bill, friends, later] = [await order(2), await order(1), await order(1)];
  await gabungBillSemua(bill.id, [friends.id], counter.owner);
  // `bill.total` is still the total from before the merge, so the two parts together pay for the
  // joined bill. The QRIS part matches the friends' share, yet it is taken off the guest's
  // payment.
  await take(bill, inParts(['qris', friends.total], ['cash', bill.total]));
  const payment = paid(bill.total + later.total, [bill, later]);
  const money = (await readGuestMoney(later.id, [payment]))!;
  expect(money.counted).toMatchObject({ amount: friends.total });
  // Cancels the friends' single portion directly in the table, leaving the recorded payment as it
  // was. The amount therefore stays the same, and just the question whose money it was goes away.
  await run('UPDATE order_items SET cancelled = 1 WHERE order_id = ? AND quantity = 1', [bill.id]);
  expect(await readGuestMoney(later.id, [payment])).toMatchObject({ amount: money.amount, counted: null });
});

test('only people know how much was taken on another tablet, whose payment the server has preferred', async () => {
  const [first, second] = [await order(1), await order(2)];
  const payment = paid(first.total + second.total, [first, second], 'otomatis');
  await take(first, { method: 'credit' });
  // Marks the order by hand as one whose payment was refused by the server, which the advice then
  // reports as disputed. No way on is offered then, whatever the amounts are.
  await run('UPDATE orders SET push_gagal = 3, is_dirty = 1 WHERE id = ?', [first.id]);
  const money = (await readGuestMoney(second.id, [payment]))!;
  expect(guestMoneyAdvice(money, second.total, true)).toEqual({
    text: expect.stringMatching(
      /sudah masuk\. Pembayaran nota .+-0001 ditolak pusat\. Tanyakan di tablet lain berapa uang tamu yang sudah dipakai\.$/,
    ),
    wayOn: null,
    left: second.total - money.amount,
  });
  await take(second, BY_QRIS);
  expect(await assessGuestPayment(payment, null)).toMatchObject({ lunasQris: second.id });
  // A group of payments with a refused order adds nothing to the surplus, because how much of the
  // money was used can't be known here.
  expect(await readGuestSurplus(second.id, [payment])).toBe(0);
});

test('what guests have paid too much goes back once, with the last part of their bill', async () => {
  const bill = await order(2);
  const payment = paid(bill.total + 9000, [bill]);
  const part = await divideOff(bill, 2, 1);
  // While another order of the guests is unpaid, the amount is capped at what this one costs, so
  // the 9000 doesn't show yet.
  expect((await readGuestMoney(part.id, [payment]))?.amount).toBe(part.total);
  await take(part, BY_QRIS);
  // No unpaid order remains besides this one, so the cap is gone: the payment less the part
  // already taken, with the extra 9000 in it.
  expect((await readGuestMoney(bill.id, [payment]))?.amount).toBe(bill.total - part.total + 9000);
});

test.each<[string, (bill: Ordered) => Promise<unknown>]>([
  ['refused the only dish', ({ id }) => refuse(id, 2)],
  [
    'joined a friend’s order to it, and refused the dish',
    async ({ id }) => {
      await order(1);
      await satukanTagihan(id, counter.owner);
      await refuse(id, 2);
    },
  ],
  [
    'called the order off',
    ({ id: orderId }) =>
      cancelOrder({
        orderId,
        userId: counter.owner,
        approvedBy: approvalBy(counter.owner),
        reason: 'Dapur tutup',
      }),
  ],
])('money from a phone is there for what guests order besides, once staff have %s', async (_, callOff) => {
  const bill = await order(2);
  const payment = paid(bill.total, [bill]);
  await callOff(bill);
  // Looks for an order still open after the dish or order was called off, such as the bill that a
  // friend's dish had joined.
  const found = await getFirst<{ id: string }>("SELECT id FROM orders WHERE status = 'open'");
  if (!found) {
    expect(await assessGuestPayment(payment, null)).toMatchObject({ jenis: 'selesai' });
    // Nothing was taken and no open order can use the money, so all of it goes back.
    expect(await readGuestSurplus(payment.id, [payment])).toBe(bill.total);
  }
  // Stands for the order that the money can now go to: the one found open, or a new one. A found
  // row has only an id, so its total is read separately, as it is after the refusal.
  const other = found ?? (await order(1));
  const { total } = (await getFirst<{ total: number }>('SELECT total FROM orders WHERE id = ?', [other.id]))!;
  // Must be 0 while that order is open, or the same money would be handed back and also counted
  // for the bill.
  expect(await readGuestSurplus(payment.id, [payment])).toBe(0);
  const { text } = guestMoneyAdvice((await readGuestMoney(other.id, [payment]))!, total, true);
  expect(text).toContain(`${formatRupiah(bill.total - total)} kembali ke tamu.`);
  expect(await assessGuestPayment(payment, null)).not.toMatchObject({ jenis: 'selesai' });

  // Whoever has taken cash for it all the same has taken too much.
  await take({ ...bill, ...other }, { method: 'cash' });
  // Cash isn't QRIS money, so none of the payment was used for the dishes and the whole of it goes
  // back.
  expect(await readGuestSurplus(payment.id, [payment])).toBe(bill.total);
});

// Each case refuses the three portions that were paid for and returns the id of the order that
// should get the money instead.
test.each<[string, (bill: Ordered) => Promise<string>]>([
  [
    'its own bill, where only friends’ dishes are left',
    async ({ id }) => {
      await order(1);
      await satukanTagihan(id, counter.owner);
      await refuse(id, 3);
      return id;
    },
  ],
  [
    'the friends’ bill that its dish had joined',
    async ({ id }) => {
      const friends = await order(1);
      await gabungBillSemua(friends.id, [id], counter.owner);
      await refuse(friends.id, 3);
      return friends.id;
    },
  ],
  [
    'what was ordered instead',
    async ({ id }) => {
      await refuse(id, 3);
      return (await order(1)).id;
    },
  ],
])(
  'what a refused dish leaves of a payment goes back with %s, and isn’t there for later orders',
  async (_, arrange) => {
    const bill = await order(3);
    const payment = paid(bill.total, [bill]);
    const id = await arrange(bill);
    // More than the order costs: it is the guests' last unpaid order, so the amount isn't capped
    // and the checkout can give back the rest.
    expect((await readGuestMoney(id, [payment]))!.amount).toBe(bill.total);
    await take({ ...bill, id }, BY_QRIS);
    // Made after the money was used, so it must find no payment, even though its guests' bill id
    // is the same.
    const next = await order(1);
    expect(await readGuestMoney(next.id, [payment])).toBeNull();
    await take(next, { method: 'cash' });
    expect(await readGuestSurplus(next.id, [payment])).toBe(0);
    // `next.total` stands in for the order that used the money, since both are one portion. Paying
    // the later order in cash must leave this surplus unchanged.
    expect(await readGuestSurplus(payment.id, [payment])).toBe(bill.total - next.total);
  },
);

test('what a friend has paid by QRIS before the dish was refused may be other money: people are asked', async () => {
  const [bill, friends] = [await order(3), await order(1)];
  const payment = paid(bill.total, [bill]);
  // Paid before the refusal, at a time when the guest's payment still had its own dish to pay for.
  // The amount is taken off to be careful, and `counted` keeps it visible as a question.
  await take(friends, BY_QRIS);
  await refuse(bill.id, 3);
  const next = await order(1);
  const counted = { amount: friends.total };
  expect(await readGuestMoney(next.id, [payment])).toMatchObject({
    amount: bill.total - friends.total,
    counted,
  });
});

test('what guests got back for a refused dish may be in their next order already: people are asked', async () => {
  // One order with two lines: after the two portions are refused, the single one still keeps the
  // bill open.
  const bill = await order(2, 1);
  const payment = paid(bill.total, [bill]);
  await refuse(bill.id, 2);
  const next = await order(1);
  // One portion is still owed on the bill, so two portions' worth is free, but the amount is
  // capped at what the new order costs.
  expect((await readGuestMoney(next.id, [payment]))!.amount).toBe(next.total);
  await take(next, BY_QRIS);
  const money = (await readGuestMoney(bill.id, [payment]))!;
  expect(money).toMatchObject({ amount: bill.total - next.total, counted: { amount: next.total } });
});

test('whoever has paid in cash, too, is for people to ask about, though more was called off since', async () => {
  const bill = await order(2);
  const part = await divideOff(bill, 2, 1);
  await take(part, { method: 'cash' });
  // The division left one portion on the bill, so the line is found by 1. Nothing is left to pay
  // after this, and no QRIS money was ever taken.
  await refuse(bill.id, 1);
  expect(await readGuestSurplus('b', [{ ...paid(bill.total, [bill]), id: 'b' }])).toBe(0);
});

test('money for a bill that was put on account belongs to the debt, until it is entered there', async () => {
  const [bill, other] = [await order(1), await order(2)];
  const payment = paid(other.total + bill.total, [bill, other]);
  await take(bill, { method: 'credit' });
  await take(other, BY_QRIS);
  // The other order was settled by QRIS, but the payment isn't reported as settled while part of
  // it belongs to an open debt.
  expect(await assessGuestPayment(payment, null)).toMatchObject({
    jenis: 'selesai',
    alasan: 'Bill ini dicatat sebagai bon. Catat uangnya di Piutang, metode QRIS.',
    bon: { number: expect.stringMatching(/-0001$/), amount: bill.total },
    lunasQris: null,
  });
  const [debt] = await listReceivables(counter.outlet.id);
  const { owner: userId, shiftId } = counter;
  // Pays the debt in full. A smaller amount would leave it open with a remainder still to be
  // entered.
  const instalment = { userId, shiftId, amount: bill.total, method: 'qris', notes: null } as const;
  await recordReceivablePayment({ receivableId: debt!.id, ...instalment });
  expect(await assessGuestPayment(payment, null)).toMatchObject({ jenis: 'selesai', lunasQris: other.id });
});
