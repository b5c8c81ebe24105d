import { beforeEach, expect, test } from 'vitest';
import { chooseByPhone } from '#test/central-server/arena/games';
import { openConnectedTablet } from '#test/central-server/connected';
import type { CentralServer } from '#test/central-server/server';
import { getFirst } from '@/db/database';
import { arenaUnitState, readyUnits } from '@/lib/arena/unit-state';
import { syncNow } from '@/sync/sync.service';
import {
  fetchArenaMap,
  finishArenaSession,
  markQrStartOccupied,
  moveArenaSession,
  startArenaSession,
  type SessionStart,
} from './games';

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

  const { order_id, rincian } = await finishArenaSession(id, 'ibu');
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
  const { id, order_id } = chooseByPhone(business, 'unit-1', 'paket-1', 'kasir');
  expect((await fetchArenaMap()).qr).toMatchObject([
    { menahan_unit: true, status: 'menunggu', total: 28_000 },
  ]);
  await expect(markQrStartOccupied(id, 'ibu')).rejects.toThrow('belum dibayar');
  await expect(startArenaSession(START)).rejects.toThrow('Meja 1 sedang dipakai.');
  business.sync.records.change('orders', order_id, { status: 'paid' });
  expect((await states())[0]).toBe('tunggu');

  await startArenaSession(START);
  expect((await fetchArenaMap()).qr).toMatchObject([{ menahan_unit: false, status: 'bentrok' }]);
  await expect(markQrStartOccupied(id, 'ibu')).rejects.toThrow('Meja 1 sedang dipakai.');
  await markQrStartOccupied(id, 'ibu', 'unit-2');
  expect(await states()).toEqual(['main', 'paket', 'kosong', 'kosong']);
  expect((await fetchArenaMap()).qr).toEqual([]);
});
