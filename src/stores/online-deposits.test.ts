import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { query, run } from '@/db/database';
import {
  depositHoldsOf,
  formatHoldSchedule,
  onlineReservationSettingsFromServer,
  parseOnlineReservationSettings,
  pendingHoldsByTable,
  splitUniqueDigits,
} from '@/lib/floor/online-deposit';
import { onIncomingChange } from '@/lib/incoming-change';
import { syncNow } from '@/sync/sync.service';
import { startSale } from '#test/cashier';
import { connectToServer } from '#test/central-server/connected';
import { bookOnline } from '#test/central-server/online-bookings';
import type { CentralServer } from '#test/central-server/server';
import { useAppStore } from './app.store';
import { useAuthStore } from './auth.store';
import {
  __ulangReservasiOnline,
  muatSetelanTersimpan,
  periksaReservasiOnline,
  terimaDpReservasi,
  tolakDpReservasi,
  uangAdaDpReservasi,
} from './online-deposits';
import { useReservasiOnlineStore } from './online-deposits.store';

const PATH = '/api/v1/mobile/sync/reservasi-online';

let server: CentralServer;
let now = Date.now();
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now });
  await startSale([1], {});
  server = await connectToServer();
  __ulangReservasiOnline();
  useReservasiOnlineStore.setState({ menunggu: [], tahananHariIni: [], keadaan: {}, kabar: null });
});
afterEach(async () => {
  vi.useRealTimers();
  await server.close();
});

const state = () => useReservasiOnlineStore.getState();
const names = () => state().menunggu.map(({ nama }) => nama);
const asked = () => server.calls.filter(({ path }) => path === PATH).length;

async function look(): Promise<void> {
  now += 60_000;
  vi.setSystemTime(now);
  await periksaReservasiOnline();
}

test('only what is new rings, and never the first list', async () => {
  const ring = vi.fn();
  const stop = onIncomingChange(ring);
  // A first look that fails leaves the silence to the next.
  void server.disturb(PATH, { status: 500 });
  await look();
  bookOnline(server.business, { nama: 'Ratna' });
  await look();
  expect([names(), ring.mock.calls.length]).toEqual([['Ratna'], 0]);
  bookOnline(server.business, { nama: 'Budi' });
  await periksaReservasiOnline();
  expect(names()).toEqual(['Ratna']);
  await look();
  await look();
  expect([names(), ring.mock.calls.length]).toEqual([['Ratna', 'Budi'], 1]);
  stop();
});

test('a found deposit makes the booking a reservation, with the money that came', async () => {
  await run('DELETE FROM dining_reservations');
  bookOnline(server.business, { nama: 'Ratna', nominal_penyedia: 150_000 });
  await look();
  const [hold] = state().menunggu;
  const decisions = [terimaDpReservasi(hold!), terimaDpReservasi(hold!)];
  expect(await Promise.all(decisions)).toEqual([true, false]);
  expect([names(), state().kabar]).toEqual([[], expect.stringMatching(/^DP Ratna Rp\s150.000 diterima/)]);
  await syncNow(true);
  expect(
    await query('SELECT customer_name, deposit_amount, deposit_method FROM dining_reservations'),
  ).toEqual([{ customer_name: 'Ratna', deposit_amount: 150_000, deposit_method: 'qris' }]);
});

test('a list that was asked for before the decision brings nothing back', async () => {
  bookOnline(server.business);
  await look();
  const [hold] = state().menunggu;
  now += 60_000;
  vi.setSystemTime(now);
  const list = periksaReservasiOnline();
  await Promise.all([list, tolakDpReservasi(hold!, '  ')]);
  expect(names()).toEqual([]);
  expect(server.business.holds[0]).toMatchObject({
    keputusan: 'tolak',
    alasan: 'DP tidak ditemukan di mutasi',
  });
});

test('what stands in the way of a decision is told, and it can be tried again', async () => {
  const booked = bookOnline(server.business);
  await look();
  const [hold] = state().menunggu;
  const reason = () => state().keadaan[hold!.id]?.alasan;
  const { currentUser } = useAuthStore.getState();
  useAuthStore.setState({ currentUser: null });
  expect([await terimaDpReservasi(hold!), reason()]).toEqual([false, expect.stringContaining('Minta kasir')]);
  useAuthStore.setState({ currentUser });
  void server.disturb(`/api/v1/mobile/sync/reservasi-tahan/${hold!.id}/uang-ada`, 'answer lost');
  expect([await uangAdaDpReservasi(hold!), reason()]).toEqual([
    false,
    expect.stringContaining('Tidak ada koneksi'),
  ]);
  // The server had heard it all the same.
  expect(booked.keputusan).toBe('uang-ada');
  expect([await uangAdaDpReservasi(hold!), reason()]).toEqual([
    false,
    expect.stringContaining('sudah diputuskan'),
  ]);
  await look();
  expect(names()).toEqual([]);
});

test('a tablet in the kitchen asks for nothing, and one without its server remembers the rules', async () => {
  const { settings } = useAppStore.getState();
  useAppStore.setState({ settings: { ...settings, device_kind: 'dapur' } });
  await look();
  expect(asked()).toBe(0);
  useAppStore.setState({ settings });
  await look();
  state().setSetelan(parseOnlineReservationSettings(null));
  expect(await muatSetelanTersimpan()).toMatchObject({ aktif: true, lamaMakanMenit: 90, jedaMenit: 15 });
});

test.each([
  [{ lama_makan_hari_ini: 90, setelan: { lama_makan_menit: 120 } }, 90],
  [{ lama_makan_hari_ini: -5, setelan: { lama_makan_menit: 100 } }, 100],
  [{ lama_makan_hari_ini: 0, setelan: { lama_makan_menit: 100 } }, 120],
  [{}, 120],
])('of %j, a meal takes %i minutes', (answer, minutes) => {
  expect(onlineReservationSettingsFromServer(answer).lamaMakanMenit).toBe(minutes);
});

test('a deposit is named by its last digits and its day, and a table by its first guest', () => {
  expect(splitUniqueDigits(150_140)).toEqual({ start: expect.stringMatching(/^Rp\s150\.1$/), unique: '40' });
  expect(splitUniqueDigits(150_100).unique).toBe('');
  expect(formatHoldSchedule({ tanggal: '2026-12-05', jam: '19:30' })).toBe('Sabtu 5 Des 19.30');
  expect(formatHoldSchedule({ tanggal: 'besok', jam: '19:30' })).toBe('19.30');
  const holds = depositHoldsOf([
    { id: 'a', table_id: 't', jam: '20:00', status: 'menunggu_bayar' },
    { id: 'b', table_id: 't', jam: '18:00', status: 'menunggu_konfirmasi' },
    { id: 'c', table_id: 't', jam: '12:00', status: 'selesai' },
  ]);
  expect(pendingHoldsByTable(holds).get('t')?.id).toBe('b');
});
