/*
 * Plays a cashier who works through guest payments that need a decision. One waiting payment is
 * drawn at random, and its state in the app's store decides whether it is refused, entered for a
 * debt, given back, accepted or replaced by payment at the till. What was given back is kept with
 * the guests and what was entered with the room, so decisions at one till count at the other.
 */
import { perluKasir, type KeadaanBayarTamu, type PembayaranTamu } from '@/lib/order/guest-payment';
import { guestsNamed } from './room';
import { takeMoney } from './take-money';
import type { Till } from './till';

/** Payments from phones that somebody has to look at. */
export function waitingAt({ app }: Till): PembayaranTamu[] {
  const { daftar, keadaan } = app.useBayarTamuStore.getState();
  return daftar.filter((payment) => perluKasir(payment, keadaan[payment.id]));
}

/** One of them is dealt with as its card says. */
export async function decide(till: Till): Promise<string> {
  const { app, room } = till;
  const waiting = waitingAt(till);
  // An empty list still asks for one of 1, and index 0 then finds nothing.
  const payment = waiting[room.random(waiting.length || 1)];
  if (!payment) return '';
  // Read anew at each call, because the decision may change the state between the two readings.
  const stateNow = () => app.useBayarTamuStore.getState().keadaan[payment.id] ?? {};
  const before = stateNow();
  const told = await decideOn(till, payment, before);
  return `looks at ${payment.id} (${before.alasan ?? 'nothing in its way'}): ${told}, ${stateNow().alasan ?? 'done'}`;
}

async function decideOn(till: Till, payment: PembayaranTamu, { selesai }: KeadaanBayarTamu): Promise<string> {
  const { app, room } = till;
  if (!room.arrived.has(payment.id)) {
    await app.tolakBayarTamu(payment, 'Uang belum masuk');
    return 'no money has come';
  }
  // Must come before the next check, which is true for these payments as well.
  if (selesai?.bon) return enterForDebt(till, payment, selesai.bon);
  if (selesai) return giveBack(till, payment, selesai.lunasQris);
  if (await app.terimaBayarTamu(payment)) return 'settles the bill';
  const [open] = await app.query<{ id: string }>(
    `SELECT id FROM orders WHERE status IN ('open', 'ready') AND id IN (${payment.nota.map(() => '?').join()})
     ORDER BY created_at`,
    payment.nota,
  );
  return open ? `opens the bill and ${await takeMoney(till, open.id)}` : 'leaves it';
}

/** Guests know whether they have paid twice, once they have settled everything. */
async function giveBack(till: Till, payment: PembayaranTamu, paidByQris: string | null): Promise<string> {
  const { app, room } = till;
  const guests = guestsNamed(room, payment.nama);
  const { keadaan } = app.useBayarTamuStore.getState();
  const others = waitingAt(till).filter(({ id, nama }) => id !== payment.id && guests.isTheirs(nama));
  // Open bills and instalments not yet entered would still change the surplus.
  if (guests.owes || others.some(({ id }) => keadaan[id]?.selesai?.bon)) return 'waits until they leave';
  // Of 50000 paid with a surplus of 30000, 30000 goes back.
  const back = Math.min(payment.nominal, guests.surplus);
  if (back <= 0 && paidByQris) {
    await app.tandaiDiterima(payment, paidByQris);
    return 'it has paid the bill';
  }
  const isNoted = await app.selesaiManualBayarTamu(payment, `Kembali ${back}`);
  // Lowers the surplus, so that their next card doesn't give the same money again.
  if (isNoted) guests.returned += Math.max(0, back);
  return `gives ${back} back`;
}

/** As much as the card says, but each rupiah once. */
async function enterForDebt(
  { app, counter, room }: Till,
  payment: PembayaranTamu,
  { number, amount: told }: { number: string; amount: number },
): Promise<string> {
  const { id, nominal } = payment;
  const entered = room.entered.get(id) ?? 0;
  // With 50000 paid, 30000 entered and 30000 told, only 20000 is left to enter.
  const amount = Math.min(told, nominal - entered);
  const debts = await app.listReceivables(counter.outlet.id);
  const debt = debts.find(({ order_number: order }) => order === number);
  if (!debt || amount === 0) {
    await app.selesaiManualBayarTamu(payment, `${entered} dicatat di piutang`);
    return 'has entered it';
  }
  const { owner: userId, shiftId } = counter;
  const instalment = { receivableId: debt.id, userId, shiftId, amount, method: 'qris', notes: null } as const;
  await app.recordReceivablePayment(instalment);
  // Noted after the instalment is recorded, so one that throws doesn't count.
  room.entered.set(id, entered + amount);
  return `enters ${amount} for the debt of ${debt.customer_name}`;
}
