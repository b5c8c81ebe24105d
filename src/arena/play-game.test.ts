import { beforeEach, expect, test } from 'vitest';
import { openConnectedTablet } from '#test/central-server/connected';
import type { CentralServer, Trouble } from '#test/central-server/server';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { getFirst, query, run } from '@/db/database';
import type { OpenCentralBill } from '@/services/bills/central-bill';
import type { BillMergeChoice } from '@/services/bills/merge-bills';
import { daftarOpenBill } from '@/services/bills/open-bills';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { syncNow } from '@/sync/sync.service';
import { fetchArenaMap } from './hall';
import { finishGame, startGame, type GameStart } from './play-game';

const GAMES = '/api/v1/mobile/sync/arena/meja/sesi';
const IS_ON = 'Main di Meja 1 sudah dimulai';
const NOT_HERE = 'Nota sewa belum sampai ke tablet.';

let server: CentralServer;
let counter: Counter;
/** What the counter was led to. */
let opened: string[];

beforeEach(async () => {
  server = await openConnectedTablet();
  counter = await openCounter();
  opened = [];
});

const open: OpenCentralBill = async (orderId) => {
  opened.push(orderId);
  return null;
};
const refuse: OpenCentralBill = async () => NOT_HERE;

async function packageOn(changes: Partial<GameStart> = {}): Promise<GameStart> {
  const [unit] = (await fetchArenaMap()).peta.unit;
  return {
    unit: unit!.unit,
    start: {
      cara: 'paket',
      paket_id: 'paket-1',
      tamu_nama: 'Budi',
      tamu_hp: '081234567890',
      antrean_id: '',
      user_id: counter.owner,
    },
    food: null,
    paysNow: true,
    ...changes,
  };
}

async function eat(): Promise<{ orderId: string; food: BillMergeChoice }> {
  const { payment: _, ...sale } = cashSale(counter, await cartOf(2, 1), { customerName: 'Budi' });
  const { orderId } = await saveOrderOpen({ ...sale, deliveryPartnerId: null });
  const cards = await daftarOpenBill(counter.outlet.id, { semuaNota: true });
  const kartu = cards.find(({ orderIds }) => orderIds.includes(orderId))!;
  return { orderId, food: { kartu, cara: 'semua', asalId: null, pilihan: [] } };
}

/** Dishes were chosen that are called off by the time they are to move. */
async function eatLess(): Promise<{ orderId: string; food: BillMergeChoice }> {
  const { orderId, food } = await eat();
  const [line] = await query<{ id: string }>('SELECT id FROM order_items WHERE order_id = ? ORDER BY rowid', [
    orderId,
  ]);
  await run('UPDATE order_items SET cancelled = 1 WHERE id = ?', [line!.id]);
  return {
    orderId,
    food: { ...food, cara: 'sebagian', asalId: orderId, pilihan: [{ id: line!.id, jumlah: 1 }] },
  };
}

const gameOf = async (orderId: string) =>
  (await getFirst<{ sesi: string | null }>('SELECT arena_sesi_id AS sesi FROM orders WHERE id = ?', [
    orderId,
  ]))!.sesi;

test.each<[string, Trouble | null]>([
  ['', null],
  [', also where the answer got lost', 'answer lost'],
])(
  'a game begins with the food that its guest has eaten, and its rent is paid at once%s',
  async (_, trouble) => {
    const { orderId, food } = await eat();
    const start = await packageOn({ food });
    if (trouble) void server.disturb(GAMES, trouble);
    const { session, ...outcome } = await startGame(start, open);
    expect(outcome).toEqual({ warning: null, wasBillOpened: true });
    expect(server.business.hall.games).toMatchObject([{ id: session.id, orderIds: opened }]);
    expect(await gameOf(orderId)).toBe(session.id);
  },
);

test.each<[string, RegExp, (orderId: string) => Promise<unknown>]>([
  [
    'its food was paid meanwhile',
    /sudah dibayar atau ditutup/,
    (id) => run("UPDATE orders SET status = 'paid' WHERE id = ?", [id]),
  ],
  [
    'its food has a deposit',
    /Bill dengan DP/,
    (id) => run('UPDATE orders SET deposit_amount = 5000 WHERE id = ?', [id]),
  ],
  ['the request got lost', /butuh internet/, async () => void server.disturb(GAMES, 'lost')],
  [
    'others have taken the table',
    /Meja 1 sedang dipakai/,
    async () => {
      const other = await packageOn({ paysNow: false });
      await startGame({ ...other, start: { ...other.start, tamu_nama: 'Ani' } }, open);
    },
  ],
])('no game begins where %s, and the food stays where it was', async (_, refusal, happen) => {
  const { orderId, food } = await eat();
  const start = await packageOn({ food });
  await happen(orderId);
  await expect(startGame(start, open)).rejects.toThrow(refusal);
  expect(server.business.hall.games.filter(({ guest }) => guest.name === 'Budi')).toEqual([]);
  expect([opened, await gameOf(orderId)]).toEqual([[], null]);
});

test('a game that has begun runs on, and what is left to do by hand is told', async () => {
  const { orderId, food } = await eatLess();
  const unjoined = new RegExp(`${IS_ON}, tetapi bill kafe belum tergabung: .+ Gabungkan nanti`);
  const begin = async (changes: Partial<GameStart>, openBill = open) => {
    server.business.hall.games = [];
    const { warning, wasBillOpened } = await startGame(await packageOn(changes), openBill);
    expect(server.business.hall.games).toMatchObject([{ status: 'main' }]);
    return { warning, wasBillOpened };
  };
  const told = { warning: expect.stringMatching(unjoined), wasBillOpened: false };
  expect(await begin({ food, paysNow: false })).toEqual(told);
  expect(opened).toEqual([]);
  expect(await begin({ food })).toEqual({ ...told, wasBillOpened: true });
  expect(await begin({}, refuse)).toEqual({ warning: `${IS_ON}. ${NOT_HERE}`, wasBillOpened: false });
  const both = await begin({ food }, refuse);
  expect(both.warning).toMatch(unjoined);
  expect(both.warning).toContain(`${IS_ON}. ${NOT_HERE} ${IS_ON}`);
  expect(await gameOf(orderId)).toBeNull();
});

test('the end of a game leads to what is still owed for it', async () => {
  const end = (id: string, openBill = open) => finishGame(id, counter.owner, openBill, 'unit-1');
  const free = await packageOn({ paysNow: false });
  const byMinute = { ...free, start: { ...free.start, cara: 'menit', paket_id: '' } } as const;
  const { session: timed } = await startGame(byMinute, open);
  expect(await end(timed.id)).toBeNull();
  const [rent] = server.business.hall.games[0]!.orderIds;
  expect(opened).toEqual([rent]);
  server.business.sync.records.change('orders', rent, { status: 'paid' });

  // A package that was paid before leaves the food, or nothing.
  for (const { food, orderId } of [await eat(), { food: null, orderId: null }]) {
    opened = [];
    const { session } = await startGame({ ...free, food }, open);
    server.business.sync.records.change('orders', session.order_id, { status: 'paid' });
    await syncNow(true);
    expect(await end(session.id)).toBeNull();
    expect(opened).toEqual(orderId ? [orderId] : []);
  }
});

test('a game that the server could not end goes on; one whose bill is not here is over', async () => {
  const free = await packageOn({ paysNow: false });
  const { session } = await startGame(free, open);
  const stateOf = () => server.business.hall.games[0]!.status;
  void server.disturb(`${GAMES}/${session.id}/selesai`, 'lost');
  const end = (openBill = open) => finishGame(session.id, counter.owner, openBill, 'unit-1');
  await expect(end()).rejects.toThrow('butuh internet');
  expect([stateOf(), opened]).toEqual(['main', []]);
  await syncNow(true);
  expect(await end(refuse)).toBe(NOT_HERE);
  expect(stateOf()).toBe('selesai');
});
