import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { approvalBy } from '#test/accounts';
import { chooseByPhone } from '#test/central-server/arena/games';
import { openConnectedTablet } from '#test/central-server/connected';
import type { CentralServer, Trouble } from '#test/central-server/server';
import { cartOf, cashSale, openCounter } from '#test/sale';
import { getFirst, run } from '@/db/database';
import { onCommitted, type CommittedChange } from '@/lib/committed';
import { arenaUnitState, readyUnits } from '@/lib/arena/unit-state';
import { gabungArenaKeArena } from '@/services/bills/arena-bills';
import { daftarOpenBill } from '@/services/bills/open-bills';
import { adoptOrderForKitchen } from '@/services/kitchen/adoption';
import { daftarAntrean } from '@/services/kitchen/kitchen-queue';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { syncNow } from '@/sync/sync.service';
import {
  addArenaQueueEntry,
  addArenaSessionTime,
  ARENA_ADD_TIME_UNCERTAIN_MESSAGE,
  ARENA_MAYBE_THEIRS_MESSAGE,
  ARENA_TIME_KNOWN_MESSAGE,
  cancelArenaSession,
  finishArenaSession,
  markQrStartOccupied,
  moveArenaSession,
  removeArenaQueueEntry,
  setArenaSessionPaused,
  startArenaSession,
  type SessionStart,
} from './games';
import { cancelBillAndGame } from './cancel-order-session';
import { fetchArenaMap } from './hall';
import { findCafeBillOfSession, readSessionBills } from './session-bills';

const START: SessionStart = {
  unit_id: 'unit-1',
  cara: 'menit',
  paket_id: '',
  tamu_nama: 'Budi',
  tamu_hp: '081234567890',
  antrean_id: '',
  user_id: 'ibu',
};

let server: CentralServer;

beforeEach(async () => {
  server = await openConnectedTablet();
});

afterEach(() => {
  vi.useRealTimers();
});

async function states(): Promise<string[]> {
  const { peta, qr } = await fetchArenaMap();
  return peta.unit.map((unit) => arenaUnitState(unit, readyUnits(qr)));
}

test('a game is played, moved and billed; its table is free once the bill is paid', async () => {
  const { id } = await startArenaSession(START);
  await startArenaSession({ ...START, unit_id: 'unit-2', cara: 'paket', paket_id: 'paket-1' });
  await expect(moveArenaSession(id, 'unit-2', 'ibu')).rejects.toThrow('Meja 2 sedang dipakai.');
  await moveArenaSession(id, 'unit-3', 'ibu');
  expect(await states()).toEqual(['kosong', 'paket', 'main', 'kosong']);

  const { order_id, rincian } = await finishArenaSession(id, 'ibu', 'unit-3');
  await syncNow(true);
  const bill = await getFirst('SELECT notes, total, arena_sesi_id, arena_meja FROM orders WHERE id = ?', [
    order_id!,
  ]);
  const [total, notes] = [rincian!.per_menit, 'Sewa Meja 3'];
  expect(bill).toEqual({ notes, total, arena_sesi_id: id, arena_meja: 'Meja 3' });
  expect(await states()).toEqual(['kosong', 'paket', 'selesai', 'kosong']);
  server.business.sync.records.change('orders', order_id, { status: 'paid' });
  expect((await states())[2]).toBe('kosong');
});

test('what a guest has chosen by phone waits for its money, then for its table', async () => {
  const { business } = server;
  const choice = chooseByPhone(business, 'unit-1', 'paket-1', 'kasir');
  expect((await fetchArenaMap()).qr).toMatchObject([
    { menahan_unit: true, status: 'menunggu', total: 28_000 },
  ]);
  await expect(markQrStartOccupied(choice, 'ibu')).rejects.toThrow('belum dibayar');
  await expect(startArenaSession(START)).rejects.toThrow('Meja 1 sedang dipakai.');
  business.sync.records.change('orders', choice.order_id, { status: 'paid' });
  expect((await states())[0]).toBe('tunggu');

  await startArenaSession(START);
  expect((await fetchArenaMap()).qr).toMatchObject([{ menahan_unit: false, status: 'bentrok' }]);
  await expect(markQrStartOccupied(choice, 'ibu')).rejects.toThrow('Meja 1 sedang dipakai.');
  await markQrStartOccupied(choice, 'ibu', 'unit-2');
  // The hall may still show the choice then, and somebody taps again.
  await markQrStartOccupied(choice, 'ibu', 'unit-2');
  // Somebody else plays where they had wanted to.
  await expect(markQrStartOccupied(choice, 'ibu')).rejects.toThrow('sudah tidak ada');
  expect(await states()).toEqual(['main', 'paket', 'kosong', 'kosong']);
  expect((await fetchArenaMap()).qr).toEqual([]);
});

test('more food for a game goes on the bill of its food, never on its rent', async () => {
  const counter = await openCounter();
  const { id } = await startArenaSession({ ...START, cara: 'paket', paket_id: 'paket-1' });
  await syncNow(true);
  expect(await findCafeBillOfSession(id)).toBeNull();
  // A note that reads like the rent's makes no rent of it.
  const { payment: _, ...food } = cashSale(counter, await cartOf(1), { notes: 'Sewa stik 1' });
  const arena = { sesiId: id, meja: 'Meja 1' };
  const { orderId } = await saveOrderOpen({ ...food, deliveryPartnerId: null, arena });
  expect(await findCafeBillOfSession(id)).toBe(orderId);
  // It is brought to where they play now, of which the kitchen hears.
  await adoptOrderForKitchen(orderId);
  const told: CommittedChange[] = [];
  onTestFinished(onCommitted((change) => told.push(change)));
  await moveArenaSession(id, 'unit-3', 'ibu', 'Meja 3');
  expect(told).toEqual([{ kind: 'moved', orderId, userId: 'ibu' }]);
  expect(await daftarAntrean(counter.outlet.id)).toMatchObject([{ order_id: orderId, arena_meja: 'Meja 3' }]);
  await moveArenaSession(id, 'unit-1', 'ibu', 'Meja 1');
  // Food that is called off leaves the players to their game.
  const mistake = await saveOrderOpen({ ...food, deliveryPartnerId: null, arena });
  const { owner: userId } = counter;
  const request = { orderId: mistake.orderId, userId, reason: 'Salah', approvedBy: null };
  expect(await cancelBillAndGame([request.orderId], request)).toBeNull();
  expect((await states())[0]).toBe('paket');
  await run('UPDATE outlets SET tagih_hanya_dibuat = 0');
  expect(await readSessionBills(id)).toMatchObject([
    { isRent: true, total: 28_000, isApart: false },
    { id: orderId, isRent: false, total: food.totals.total, isApart: false },
  ]);
  await run('UPDATE orders SET harga_terkunci = 1 WHERE id = ?', [orderId]);
  expect(await readSessionBills(id)).toMatchObject([{ isApart: false }, { isApart: true }]);
  expect(await findCafeBillOfSession(id)).toBeNull();
});

test('another game whose rent has joined the food of one that goes on is called off without it', async () => {
  const counter = await openCounter();
  const { id } = await startArenaSession(START);
  const { payment: _, ...food } = cashSale(counter, await cartOf(1));
  const arena = { sesiId: id, meja: 'Meja 1' };
  const { orderId } = await saveOrderOpen({ ...food, deliveryPartnerId: null, arena });
  const other = await startArenaSession({ ...START, unit_id: 'unit-2', cara: 'paket', paket_id: 'paket-1' });
  await syncNow(true);
  const cards = await daftarOpenBill(counter.outlet.id);
  const kartu = cards.find(({ arenaSesiId }) => arenaSesiId === other.id)!;
  await gabungArenaKeArena(id, { kartu, cara: 'semua', asalId: null, pilihan: [] }, counter.owner);
  const request = { orderId, userId: counter.owner, reason: 'Salah', approvedBy: null };
  expect(await cancelBillAndGame([request.orderId], request)).toBeNull();
  expect((await states())[0]).toBe('main');
});

describe.each<[string, Trouble]>([
  ['the request was lost', 'lost'],
  ['the answer was lost', 'answer lost'],
  ['the answer broke off', 'answer cut off'],
  ['the answer was late', 'answer silent'],
  ['a gateway had given up', 'answer given up'],
  ['somebody else answered', { body: '<html>Masuk ke Wi-Fi</html>' }],
  ['the server was overloaded', { status: 503, body: { error: 'Pusat sedang sibuk.' } }],
])('where %s', (_case, trouble) => {
  const PATH = '/api/v1/mobile/sync/arena/meja';
  /** Gives what the cashier is told, if anything. */
  async function disturbed(path: string, command: () => Promise<unknown>): Promise<string | null> {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const arrived = server.disturb(`${PATH}${path}`, trouble);
    const result = command().then(
      () => null,
      (error: Error) => error.message,
    );
    await arrived;
    await vi.advanceTimersByTimeAsync(15_000);
    vi.useRealTimers();
    return result;
  }
  const isObeyed = typeof trouble === 'string' && trouble.startsWith('answer');
  const REFUSED = typeof trouble === 'string' || !trouble.status ? /butuh internet/ : /sedang sibuk/;

  test('a game begins once', async () => {
    // Keyboards that complete a name put a space behind it.
    const start = { ...START, tamu_nama: 'Budi ', cara: 'paket', paket_id: 'paket-1' } as const;
    const told = await disturbed('/sesi', () => startArenaSession(start));
    if (isObeyed) expect(told).toBeNull();
    else expect(told).toMatch(REFUSED);
    const { id, order_id } = await startArenaSession(start);
    expect(server.business.hall.games).toMatchObject([{ id, orderIds: [order_id] }]);
    await expect(startArenaSession({ ...start, tamu_nama: 'Ani' })).rejects.toThrow('sedang dipakai');
    void server.disturb(`${PATH}/peta`, 'lost');
    await expect(startArenaSession(start)).rejects.toThrow(ARENA_MAYBE_THEIRS_MESSAGE);
  });

  test('an hour is added once, and the next one too', async () => {
    const { id } = await startArenaSession({ ...START, cara: 'paket', paket_id: 'paket-1' });
    const seen = async () => (await fetchArenaMap()).peta.unit[0]!.sesi!;
    const before = await seen();
    const add = (session = before) => addArenaSessionTime(session, 'paket-1', 'ibu');
    const told = await disturbed(`/sesi/${id}/tambah`, add);
    const UNSURE = [ARENA_ADD_TIME_UNCERTAIN_MESSAGE, 'Pusat menolak (kode 504).', 'Pusat sedang sibuk.'];
    expect(UNSURE).toContain(told);
    const after = await seen();
    expect(after.paket_menit).toBe(isObeyed ? 120 : 60);
    if (isObeyed) await expect(add(after)).rejects.toThrow(ARENA_TIME_KNOWN_MESSAGE);
    else await add(after);
    expect((await seen()).paket_menit).toBe(120);
    await add(await seen());
    expect((await seen()).paket_menit).toBe(180);
    expect(server.business.hall.games[0]!.orderIds).toHaveLength(3);
  });

  test('a game is paused, moved and finished once', async () => {
    const { id } = await startArenaSession(START);
    const path = `/sesi/${id}`;
    // What has been done isn't asked for again.
    const told = isObeyed ? null : expect.stringMatching(REFUSED);
    expect(await disturbed(`${path}/jeda`, () => setArenaSessionPaused(id, true, 'ibu'))).toEqual(told);
    await setArenaSessionPaused(id, true, 'ibu');
    expect(await disturbed(`${path}/pindah`, () => moveArenaSession(id, 'unit-2', 'ibu'))).toEqual(told);
    await moveArenaSession(id, 'unit-2', 'ibu');
    const finish = () => finishArenaSession(id, 'ibu', 'unit-2');
    expect(await disturbed(`${path}/selesai`, finish)).toEqual(told);
    const { order_id, rincian } = await finish();
    expect(await states()).toEqual(['kosong', 'selesai', 'kosong', 'kosong']);
    expect([server.business.hall.games[0]!.orderIds, rincian!.per_menit > 0]).toEqual([[order_id], true]);
  });

  test('a guest waits in the queue once, leaves it, and has their game called off', async () => {
    const { hall } = server.business;
    const told = isObeyed ? null : expect.stringMatching(REFUSED);
    const guest = { nama: 'Budi ', hp: '', jumlah_orang: 2, unit_id: '' };
    await addArenaQueueEntry(guest, []);
    const [before] = hall.queue;
    expect(await disturbed('/antrean', () => addArenaQueueEntry(guest, [before!]))).toEqual(told);
    expect(hall.queue).toHaveLength(isObeyed ? 2 : 1);
    const leave = () => removeArenaQueueEntry(before!.id);
    expect(await disturbed(`/antrean/${before!.id}`, leave)).toEqual(told);
    const { id } = await startArenaSession(START);
    const cancel = () => cancelArenaSession(id, 'Salah meja', 'ibu');
    expect(await disturbed(`/sesi/${id}/batal`, cancel)).toEqual(told);
    expect((await states())[0]).toBe(isObeyed ? 'kosong' : 'main');
  });
});

test.each([200, 204])('what the server does without a word (%i) is done', async (status) => {
  const session = await startArenaSession({ ...START, cara: 'paket', paket_id: 'paket-1' });
  const path = `/api/v1/mobile/sync/arena/meja/sesi/${session.id}`;
  const commands: [string, () => Promise<unknown>][] = [
    ['jeda', () => setArenaSessionPaused(session.id, true, 'ibu')],
    ['lanjut', () => setArenaSessionPaused(session.id, false, 'ibu')],
    ['pindah', () => moveArenaSession(session.id, 'unit-2', 'ibu')],
    ['tambah', () => addArenaSessionTime(session, 'paket-1', 'ibu')],
    ['batal', () => cancelArenaSession(session.id, 'Salah meja', 'ibu')],
    ['selesai', () => finishArenaSession(session.id, 'ibu', 'unit-1')],
  ];
  void server.disturb(`${path}/batal`, { body: '<html>Masuk ke Wi-Fi</html>' });
  await expect(cancelArenaSession(session.id, 'Salah meja', 'ibu')).rejects.toThrow('butuh internet');
  for (const [name, command] of commands) {
    void server.disturb(`${path}/${name}`, { status });
    server.calls.length = 0;
    await command();
    expect(server.calls.map((call) => call.path).filter((called) => called.startsWith(path))).toHaveLength(1);
  }
});

test('a bill is called off with its game, by whoever may and in the name of who allowed it', async () => {
  const { owner, seller: userId } = await openCounter(0, 'cashier');
  const { order_id: orderId } = await startArenaSession({ ...START, cara: 'paket', paket_id: 'paket-1' });
  await syncNow(true);
  const request = { orderId: orderId!, userId, reason: 'Salah meja', approvedBy: approvalBy(owner) };
  const forbid = (isForbidden: number) =>
    run('UPDATE user_permissions SET can_cancel_order = ? WHERE user_id = ?', [1 - isForbidden, userId]);
  await forbid(1);
  await expect(cancelBillAndGame([request.orderId], request)).rejects.toThrow('Persetujuan tidak sah');
  expect((await states())[0]).toBe('paket');
  await forbid(0);
  expect(await cancelBillAndGame([request.orderId], request)).toBe('Meja 1');
  expect((await states())[0]).toBe('kosong');
  expect(server.calls.find(({ path }) => path.endsWith('/batal'))!.body).toEqual({
    alasan: 'Salah meja',
    user_id: owner,
  });
  expect(await getFirst('SELECT status FROM orders')).toEqual({ status: 'cancelled' });
});

test('a game that was begun by mistake is called off with its bill, but not for ever', async () => {
  const { hall, sync } = server.business;
  const { id, order_id } = await startArenaSession({ ...START, cara: 'paket', paket_id: 'paket-1' });
  hall.games[0]!.enteredAt = new Date(Date.now() - 6 * 60_000).toISOString();
  await expect(cancelArenaSession(id, 'Salah meja', 'ibu')).rejects.toThrow('Lewat 5 menit');
  hall.games[0]!.enteredAt = new Date().toISOString();
  await cancelArenaSession(id, 'Salah meja', 'ibu');
  // On another tablet its screen may still be open.
  await expect(finishArenaSession(id, 'ibu', 'unit-1')).rejects.toThrow('sudah tidak berjalan');
  expect(sync.records.find('orders', order_id)?.data.status).toBe('cancelled');
  expect((await states())[0]).toBe('kosong');
});
