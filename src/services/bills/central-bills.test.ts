import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { connectTablet } from '#test/accounts';
import { reachCentralServer } from '#test/central-server/reach';
import type { CentralServer, Trouble } from '#test/central-server/server';
import { openTestDatabase } from '#test/database';
import { standInForSync } from '#test/sync-engine';
import { getFirst, run, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { asTask, GaveUpWaiting, latestTask } from '@/lib/server-wait';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { gantiRahasiaTagihan, infoTagihanNota, siapkanTagihanQr } from './guest-bill';
import { ensureOrderOwnership, holdOrder } from './take-over';

const TAKE_OVER = '/api/v1/mobile/sync/orders/nota/ambil-alih';
const GUEST_BILL = '/api/v1/mobile/sync/orders/nota/tagihan-tamu';

let server: CentralServer;
/** What the sync brings when it is asked to run. */
let pull: () => Promise<boolean>;

beforeEach(async () => {
  await openTestDatabase({ sample: true });
  await connectTablet(ALAMAT_SERVER_BAWAAN);
  await runBatch([settingUpsertStatement('device_id', 'ini')]);
  await run(
    `INSERT INTO orders (id, outlet_id, local_order_number, status, order_type, owner_device_id, is_dirty, created_at)
     SELECT 'nota', id, 'A-1', 'open', 'takeaway', 'lain', 0, '2026-01-01T00:00:00.000Z' FROM outlets`,
  );
  server = await reachCentralServer();
  pull = () => run("UPDATE orders SET owner_device_id = 'ini'").then(() => true);
  standInForSync({ sinkronSegeraDanTunggu: () => pull() });
});
afterEach(() => server.close());

describe('a bill that another tablet holds', () => {
  test('changes hands at the server, and may be changed once a sync has brought it', async () => {
    void server.disturb(TAKE_OVER, { body: {} });
    expect(await ensureOrderOwnership('nota')).toEqual({ ok: true });
    await holdOrder('nota');
    expect(server.calls).toHaveLength(1);
  });

  test.each<[string, Trouble, string]>([
    ['unknown there', { status: 404 }, 'Nota tidak ditemukan di outlet ini. Coba sinkronkan dulu.'],
    ['refused', { status: 409, body: { error: 'Sedang dibayar.' } }, 'Sedang dibayar.'],
    [
      'no answer',
      'cut off',
      'saat daring. Sambil menunggu, buka dan bayar nota ini di perangkat yang terakhir',
    ],
    ['still elsewhere', { body: {} }, 'Nota belum berpindah ke perangkat ini.'],
  ])('%s', async (_, trouble, message) => {
    pull = () => Promise.resolve(true);
    void server.disturb(TAKE_OVER, trouble);
    await expect(holdOrder('nota')).rejects.toThrow(message);
  });

  test('whoever waits for it in vain may give that up, and nothing follows, whatever is answered later', async () => {
    const sync = vi.fn(pull);
    pull = sync;
    const isAsked = server.disturb(TAKE_OVER, 'answer silent');
    const held = asTask(() => holdOrder('nota')).catch((error: unknown) => error);
    await isAsked;
    latestTask().giveUp();
    expect(await held).toBeInstanceOf(GaveUpWaiting);
    expect([latestTask().isWaiting(), sync.mock.calls]).toEqual([false, []]);
  });

  test('a payment that waits for it goes on, whatever is given up elsewhere', async () => {
    const mayAnswer = server.disturb(TAKE_OVER, 'answer silent');
    const paid = asTask(() => holdOrder('nota', 'money'), 'money');
    await mayAnswer;
    const isAsked = server.disturb(TAKE_OVER, 'answer silent');
    const other = asTask(() => holdOrder('nota')).catch((error: unknown) => error);
    await isAsked;
    latestTask().giveUp();
    expect(await other).toBeInstanceOf(GaveUpWaiting);
    expect(latestTask().isWaiting()).toBe(true);
    latestTask().giveUp();
    await expect(paid).rejects.toBeInstanceOf(GaveUpWaiting);
  });

  test('is not changed before all of its news has come', async () => {
    pull = () => run("UPDATE orders SET owner_device_id = 'ini'").then(() => false);
    void server.disturb(TAKE_OVER, { body: {} });
    await expect(holdOrder('nota')).rejects.toThrow('versi terbarunya belum tertarik');
  });

  test('nobody asks the server for what is held here, or while the tablet works offline', async () => {
    await runBatch([settingUpsertStatement('mode', 'offline')]);
    await expect(holdOrder('nota')).rejects.toThrow('Nyalakan mode online');
    await run("UPDATE orders SET owner_device_id = ''");
    await holdOrder('nota');
    expect(server.calls).toEqual([]);
  });
});

describe('guests join a bill with their phones', () => {
  const REPLY = {
    tagihan_tamu_id: 't',
    tagihan_kode: 'T-182',
    tagihan_rahasia: 'RAHASIA',
    tagihan_jalur: '/t/182',
  };

  test('a bill that the server has not seen is sent first; its link admits nobody new after a renewal', async () => {
    await run('UPDATE orders SET is_dirty = 1');
    void server.disturb(GUEST_BILL, { body: REPLY });
    const progress: string[] = [];
    await siapkanTagihanQr('nota', (text) => progress.push(text));
    expect(progress).toEqual(['Mengirim bill ke pusat…', 'Membuat QR…']);
    expect(await infoTagihanNota('nota')).toMatchObject({
      kode: 'T-182',
      tautanGabung: `${ALAMAT_SERVER_BAWAAN}/t/182#gabung=182-RAHASIA`,
    });
    await siapkanTagihanQr('nota');
    expect(server.calls).toHaveLength(1);

    void server.disturb('/api/v1/mobile/sync/tagihan-tamu/t/rahasia', { body: { rahasia: 'BARU' } });
    expect(await gantiRahasiaTagihan('t')).toBe('BARU');
    expect((await infoTagihanNota('nota'))!.tautanGabung).toContain('#gabung=182-BARU');
  });

  test.each<[string, Trouble, string]>([
    ['cut off', 'cut off', 'Sambungkan internet sebentar untuk membuat QR.'],
    ['incomplete', { body: { ...REPLY, tagihan_jalur: '' } }, 'Jawaban pusat tidak lengkap.'],
    ['unknown', { status: 404 }, 'Bill ini belum tersimpan di pusat.'],
  ])('%s: nothing is stored', async (_, trouble, message) => {
    void server.disturb(GUEST_BILL, trouble);
    await expect(siapkanTagihanQr('nota')).rejects.toThrow(message);
    expect(await getFirst('SELECT tagihan_tamu_id FROM orders')).toEqual({ tagihan_tamu_id: null });
  });

  test('a paid bill and a game have none', async () => {
    await run("UPDATE orders SET status = 'paid'");
    await expect(siapkanTagihanQr('nota')).rejects.toThrow('Bill ini sudah dibayar atau dibatalkan.');
    await run("UPDATE orders SET arena_sesi_id = 's'");
    await expect(siapkanTagihanQr('nota')).rejects.toThrow('Bill Arena memakai QR meja Arena');
  });
});
