import type { OrderTotals } from '@/lib/money/order-totals';
import type { PartWithProof, PaymentInput } from '@/services/payment/process-payment';
import { paidByPhoneUntil } from '#test/central-server/guest-phones';
import { openCheckout } from '#test/simulation/checkout';
import { BytesAtOnce } from '#test/simulation/files';
import type { App } from '#test/simulation/program';
import { readAdvice, type Advice } from './checkout-notice';
import { guestsNamed } from './room';
import type { Till } from './till';

const TRIES = 5;

/** As the checkout shows it. */
interface Bill {
  orderId: string;
  totals: OrderTotals;
  deposit: number;
  /** Still to be paid. */
  due: number;
}

/** How the money is booked, what of it the guests still have to give, and what they get back. */
interface Settlement {
  input: PaymentInput;
  taken: number;
  back: number;
  /** Payments from phones that it reckons with. */
  counted?: readonly string[];
}

/** One of the guests pays some portions, the others wait. */
export async function takePart(till: Till, orderId: string): Promise<string> {
  const { app, counter, room } = till;
  const billId = await till.hold(orderId);
  const lines = await app.bacaBarisPisah(billId);
  const chosen = lines.filter(() => room.random(2) === 0).map(({ id, quantity: jumlah }) => ({ id, jumlah }));
  if (chosen.length === 0) return '';
  const { bayarId } = await app.bayarSebagian(billId, chosen, counter.owner);
  return `divides ${billId} and ${await takeMoney(till, bayarId)}`;
}

/** The notice says what has come already, and nobody pays for what has changed unseen. */
export async function takeMoney(till: Till, orderId: string): Promise<string> {
  const { app, room } = till;
  const billId = await till.hold(orderId);
  for (let attempt = 0; attempt < TRIES; attempt += 1) {
    const gate = await app.readPayGate(billId);
    if (gate.jenis === 'selesai') return callOffEmpty(till, billId);
    // The kitchen has forgotten to say so.
    if (gate.jenis === 'belum') await app.markLineServed(...gate.lines.map(({ id }) => id));
    const totals = await openCheckout(app, billId);
    const { dp: deposit } = await app.readOrderDeposit(billId);
    const bill = { orderId: billId, totals, deposit, due: Math.max(0, totals.total - deposit) };
    const opened = app.useCartStore.getState();
    const advice = await readAdvice(app, bill);
    const missing = advice?.payments.find((id) => !room.arrived.has(id));
    if (missing) {
      const payment = app.useBayarTamuStore.getState().daftar.find(({ id }) => id === missing)!;
      if (await app.tolakBayarTamu(payment, 'Uang belum masuk')) continue;
      return `finds no money of ${missing}`;
    }
    // Notes have to be found first, or the bank's messages.
    await room.time.wait(1000 + room.random(15_000));
    const wasPaying = paidByPhoneUntil(room.business, billId);
    const check = () => app.checkBillWithServer(billId, opened);
    const { refusal, result, closed } = await app.askBeforePayment(billId, check);
    const isPaying = wasPaying !== null && wasPaying === paidByPhoneUntil(room.business, billId);
    if (isPaying && result.jenis === 'cocok') room.faults.push(`${billId} is being paid, and nobody says so`);
    if (refusal) return `can't take the money for ${billId}: ${refusal}`;
    if (closed || result.jenis === 'final') return `hears that ${billId} is over`;
    if (result.jenis === 'menunggu_hp' && room.random(4) > 0) {
      await room.time.wait(room.random(60_000));
      continue;
    }
    if (result.jenis === 'berubah') {
      await app.recheckBillAfterSync(billId);
      continue;
    }
    if (await app.changedSinceOpened(opened, new Set())) continue;
    if ((await readAdvice(app, bill))?.text !== advice?.text) continue;
    const told = advice ? ` (${advice.text})` : '';
    const settlement =
      advice && (await isToBeAsked(till, advice)) ? settleAsTold(till, bill) : settle(till, bill, advice);
    return settlement ? `${await pay(till, bill, settlement)}${told}` : `leaves ${billId} to the card${told}`;
  }
  return `gives up on ${billId}`;
}

/** Each of two tablets has refused what it thought to be one of several dishes. */
async function callOffEmpty({ app, counter }: Till, orderId: string): Promise<string> {
  const approvedBy = app.approvalBy(counter.owner);
  await app.cancelOrder({ orderId, userId: counter.owner, reason: 'Tidak ada menu lagi', approvedBy });
  return `calls ${orderId} off, on which nothing is to be paid`;
}

/** What the cashier makes of the notice. */
function settle({ app, room }: Till, { due }: Bill, advice: Advice | null): Settlement | null {
  const { text = '', payments: guestPayments } = advice ?? {};
  const whole = { input: inCash(due), taken: due, back: 0 };
  const onAccount = { ...whole, input: { method: 'credit' }, taken: 0 } as const;
  if (!advice) return room.random(8) === 0 ? onAccount : whole;
  // Some don't look there. They are asked where it matters, and few insist.
  if (due > 0 && room.random(4) === 0) {
    const isDebt = room.random(8) === 0;
    const isAsked = advice.asksBefore(isDebt ? 'credit' : 'cash');
    if (!isAsked || room.random(4) === 0) {
      return { ...(isDebt ? onAccount : whole), counted: isAsked ? [] : guestPayments };
    }
  }
  if (text.includes('selesaikan dari kartu')) return null;
  const left = rupiahIn(text, /sisanya (Rp\s[\d.]+)/);
  const back = rupiahIn(text, /(Rp\s[\d.]+) kembali/);
  if (/agih sisanya/.test(text)) {
    return {
      input: { method: 'split', parts: partsOf(app, due - left, left), guestPayments },
      taken: left,
      back,
    };
  }
  const byQris = { method: 'qris', proof: photo(), guestPayments } as const;
  if (text.endsWith(' QRIS.')) return { input: byQris, taken: 0, back };
  // It names no way: what is left comes by QRIS, too.
  return left > 0 && left < due
    ? { input: { ...byQris, guestPayments: [] }, taken: left, back }
    : { ...whole, back };
}

/** Whether the notice's sums can't be followed: people say that it takes other money for what has come by phone. */
async function isToBeAsked({ app, room }: Till, { text, payments }: Advice): Promise<boolean> {
  const [, number] = /sudah dicatat di nota (\S+)\. Tanyakan/.exec(text) ?? [];
  // Without a sum, there is nothing to follow.
  if (!number || !text.includes('kembali ke tamu')) return text.includes('Tanyakan');
  const order = await app.getFirst<{ id: string }>('SELECT id FROM orders WHERE local_order_number = ?', [
    number,
  ]);
  return !room.tills.some(({ booked }) =>
    booked.get(order!.id)?.guestPayments.some((id) => payments.includes(id)),
  );
}

/** The guests, and whoever has taken money for them before, know what is left of theirs. */
function settleAsTold({ app, room }: Till, { due, deposit }: Bill): Settlement {
  const guests = guestsNamed(room, app.useCartStore.getState().customerName);
  const left = due - Math.min(due, Math.max(0, guests.surplus));
  if (left === due) return { input: inCash(due), taken: due, back: 0 };
  return left > 0 && deposit === 0
    ? { input: { method: 'split', parts: partsOf(app, due - left, left) }, taken: left, back: 0 }
    : { input: { method: 'qris', proof: photo() }, taken: left, back: 0 };
}

const inCash = (received: number) => ({ method: 'cash', received }) as const;

async function pay(
  { app, counter, room, booked }: Till,
  { orderId, totals, deposit, due }: Bill,
  { input, taken, back, counted = input.guestPayments }: Settlement,
): Promise<string> {
  const { outlet, owner: userId, shiftId } = counter;
  const cart = app.useCartStore.getState();
  const guests = guestsNamed(room, cart.customerName);
  const debtor = { customerId: null, name: cart.customerName, phone: '', due: '' };
  const shown = { deposit, tip: 0, tippedId: null, debtor, outletId: outlet.id, userId, shiftId };
  // Who has no network may take money for a bill that was settled elsewhere.
  const { isUndecided } = guests;
  await room.dishes.pay(
    cart.items.map(({ line_id: id, quantity }) => ({ id, quantity })),
    () => app.processPayment({ ...shown, cart, totals, toPay: due }, input),
  );
  booked.set(orderId, { due, taken, back, guestPayments: input.guestPayments ?? [] });
  guests.given += taken;
  guests.returned += back;
  const isPaidOnce = room.tills.filter((till) => till.booked.has(orderId)).length === 1;
  const known = room.business.sync.records.find('orders', orderId);
  const isPaidAtWeb = known?.data.status === 'paid' && !known.sender;
  const isSettled = input.method !== 'credit' && isUndecided && isPaidOnce && !isPaidAtWeb;
  // What was called off elsewhere a moment ago may still be open here.
  const open = await app.query("SELECT customer_name FROM orders WHERE status IN ('open', 'ready')");
  const isLast = !open.some(({ customer_name: name }) => guests.isTheirs(name));
  const isClear = isSettled && isLast && guests.isAllOn(orderId, counted);
  if (isClear && guests.surplus !== 0) {
    room.faults.push(`${orderId} was paid as the checkout says, and its guests have ${guests.surplus} left`);
  }
  return `books ${due} as ${input.method} for ${orderId}, takes ${taken} and gives ${back} back`;
}

/** What has come by phone, and the rest in cash. */
function partsOf({ newId }: App, byPhone: number, inCash: number): PartWithProof[] {
  const none = { payment_method_id: null, kembalian: 0, bagian_ke: null, bagian_dari: null, bukti: null };
  return [
    { ...none, id: newId(), urutan: 1, metode: 'qris', jumlah: byPhone, diterima: 0, foto: photo() },
    { ...none, id: newId(), urutan: 2, metode: 'cash', jumlah: inCash, diterima: inCash, foto: null },
  ];
}

/** Of the bank's message. */
const photo = () => new BytesAtOnce(['foto']) as unknown as Blob;

function rupiahIn(text: string, pattern: RegExp): number {
  return Number(pattern.exec(text)?.[1]!.replace(/\D/g, '') ?? 0);
}
