import { beforeEach, describe, expect, test, vi } from 'vitest';
import { addAccount, approvalBy } from '#test/accounts';
import { databaseFrom, databaseImage } from '#test/database';
import { standInForSync } from '#test/sync-engine';
import type { keepFilesInMemory } from '#test/files';
import { cartOf, cashSale, type Counter } from '#test/sale';
import { openTabletWithFiles } from '#test/tablet-with-files';
import { getFirst, query, run, runBatch } from '@/db/database';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import { insertQuietly, insertRow } from '@/db/statements';
import { refundOrder } from '@/services/order/undo/refund-order';
import { setShareSheet } from '@/platform/share-sheet';
import { files } from '@/platform/files';
import { saveOrder } from '@/services/order/pay/save-paid';
import { listBackupFiles, deleteBackupFile, runAutoBackupIfDue, setAutoBackupSchedule } from './backup-files';
import { hasBackupPassword, storeBackupKeyWithPassword } from './backup-keys';
import { createBackup } from './backup.service';
import { exportDatabaseFile } from './database-export';
import { clearOutletData } from './outlet-clearing';
import {
  exportQuarantineRows,
  ignoreQuarantineGroup,
  listQuarantineGroups,
  PESAN_KARANTINA_SUDAH_ADA,
  sendQuarantineGroup,
} from './quarantine-decisions';
import {
  deleteLocalData,
  pesanKarantinaMenunggu,
  PESAN_SINKRON_BERJALAN,
  resetPenuh,
} from './reset-perangkat.service';
import { hitungBelumTerkirim } from './unsent-counts';

let device: ReturnType<typeof keepFilesInMemory>;
let counter: Counter;
let ids: { userId: string; outletId: string };
let isSyncing = false;

beforeEach(async () => {
  standInForSync({ sinkronSedangBerjalan: () => isSyncing });
  isSyncing = false;
  ({ device, counter } = await openTabletWithFiles());
  ids = { userId: counter.owner, outletId: counter.outlet.id };
});

const sell = async () => (await saveOrder(cashSale(counter, await cartOf(2)))).orderId;
const everythingSent = async () => {
  for (const table of ['orders', 'shifts', 'stock_mutations']) await run(`UPDATE ${table} SET is_dirty = 0`);
};

describe('quarantined data', () => {
  const clearByServer = () => clearOutletData({ ...ids, kosongKe: 1, userId: null, asal: 'pusat' });
  const groupOf = async (table: string) =>
    (await listQuarantineGroups()).find(({ tabel }) => tabel === table)!;

  test('comes back complete, as unsent, without what has gone since', async () => {
    const orderId = await sell();
    const payment = { metode: 'cash', jumlah: 1000, urutan: 1 } as const;
    await runBatch([insertRow('order_payments', { id: 'b', order_id: orderId, ...payment })]);
    await run("UPDATE orders SET push_gagal = 3, push_alasan = 'ditolak'");
    const [before, lines] = [
      await getFirst('SELECT * FROM orders'),
      await query('SELECT * FROM order_items'),
    ];
    await clearByServer();
    const group = await groupOf('orders');
    expect(group).toMatchObject({ jumlahBaris: 3, keputusan: null, total: before!.total });

    expect(await sendQuarantineGroup(group.kelompok, ids.userId)).toBe(3);
    expect(await getFirst('SELECT * FROM orders')).toEqual({
      ...before,
      shift_id: null,
      shift_id_asal: counter.shiftId,
      push_gagal: 0,
      push_alasan: null,
      is_dirty: 1,
      versi_lokal: expect.any(Number),
    });
    expect(await query('SELECT 1 FROM order_payments')).toHaveLength(1);
    expect((await query('SELECT id, quantity FROM order_items')).length).toBe(lines.length);
    await expect(sendQuarantineGroup(group.kelompok, ids.userId)).rejects.toThrow('sudah diputuskan');
    expect((await exportQuarantineRows())[0]).toMatchObject({ Keputusan: expect.any(String) });
  });

  test('overwrites what was pulled again only when the owner says so', async () => {
    const orderId = await sell();
    await clearByServer();
    const { kelompok } = await groupOf('orders');
    const line = { order_id: orderId, name: 'Pusat', quantity: 9, unit_price: 1, subtotal: 9 };
    await runBatch([
      insertRow('orders', { id: orderId, local_order_number: 'pusat', order_type: 'takeaway' }),
      insertRow('order_items', { id: 'pusat', ...line }),
    ]);
    await expect(sendQuarantineGroup(kelompok, ids.userId)).rejects.toThrow(PESAN_KARANTINA_SUDAH_ADA);
    await sendQuarantineGroup(kelompok, ids.userId, { timpa: true });
    expect(await query("SELECT 1 FROM order_items WHERE name = 'Pusat'")).toEqual([]);
  });

  test('brings a refund back whose dishes wait for nothing of their own', async () => {
    const orderId = await sell();
    const [line] = await query<{ id: string }>('SELECT id FROM order_items');
    const money = { method: 'cash', amount: 1, refund_at: '', created_at: '' } as const;
    const refund = { id: 'retur', outlet_id: ids.outletId, order_id: orderId, ...money };
    const dish = { id: 'porsi', refund_id: 'retur', order_item_id: line!.id, quantity: 1, amount: 1 };
    await runBatch([insertRow('refunds', refund), insertQuietly('refund_items', dish)]);
    await clearByServer();
    await sendQuarantineGroup((await groupOf('orders')).kelompok, ids.userId);
    // They travel with their refund, and nobody would ever mark them as sent.
    expect(await query('SELECT id, is_dirty FROM refund_items')).toEqual([{ id: 'porsi', is_dirty: 0 }]);
  });

  test('takes the place of a refund that came from elsewhere meanwhile', async () => {
    const orderId = await sell();
    const { userId, outletId: outlet_id } = ids;
    const undoing = { orderId, userId, activeShiftId: counter.shiftId, approvedBy: approvalBy(userId) };
    await refundOrder({ ...undoing, reason: 'Basi' });
    const ownRefund = await query('SELECT id FROM refunds');
    const [sold] = await query('SELECT * FROM orders');
    await clearByServer();
    const { kelompok } = await groupOf('orders');
    const money = { method: 'cash', amount: 1, refund_at: '', created_at: '' } as const;
    await runBatch([
      insertQuietly('orders', { ...sold, shift_id: null }),
      insertRow('refunds', { id: 'pusat', outlet_id, order_id: orderId, jenis: 'penuh', ...money }),
    ]);
    await expect(sendQuarantineGroup(kelompok, userId)).rejects.toThrow(PESAN_KARANTINA_SUDAH_ADA);
    await sendQuarantineGroup(kelompok, userId, { timpa: true });
    expect(await query('SELECT id FROM refunds')).toEqual(ownRefund);
  });

  test('brings a discount back whose dish has moved to another bill', async () => {
    const [orderId, other] = [await sell(), await sell()];
    await run(
      `INSERT INTO order_discounts (id, order_id, type, value_type, value, amount, order_item_id)
       SELECT 'potongan', ?, 'discount_item', 'nominal', 500, 500, id FROM order_items WHERE order_id = ?`,
      [orderId, other],
    );
    await run('UPDATE orders SET is_dirty = 0 WHERE id = ?', [other]);
    await clearByServer();
    await sendQuarantineGroup((await groupOf('orders')).kelompok, ids.userId);
    expect(await query('SELECT amount, order_item_id FROM order_discounts')).toEqual([
      { amount: 500, order_item_id: null },
    ]);
  });

  test.each([
    { what: 'alone stays where it is', moved: [] },
    { what: 'goes without it', moved: [{ id: 'setor', is_dirty: 1 }] },
  ])('of a drawer that was counted since $what', async ({ moved }) => {
    const [open] = await query('SELECT * FROM shifts');
    const cash = { type: 'cash_out', amount: 5000, created_at: '', shift_id: counter.shiftId } as const;
    await runBatch(moved.map(({ id }) => insertRow('cash_mutations', { id, ...cash })));
    await clearByServer();
    const { kelompok } = await groupOf('shifts');
    await runBatch([insertQuietly('shifts', { ...open, status: 'closed', closing_cash_actual: 5000 })]);
    const sending = sendQuarantineGroup(kelompok, ids.userId);
    await (moved.length > 0 ? sending : expect(sending).rejects.toThrow('sudah dihitung'));
    expect(await query('SELECT status, closing_cash_actual FROM shifts')).toEqual([
      { status: 'closed', closing_cash_actual: 5000 },
    ]);
    expect(await query('SELECT id, is_dirty FROM cash_mutations')).toEqual(moved);
  });

  test('that names what is gone stays where it is', async () => {
    await sell();
    await clearByServer();
    const { kelompok } = await groupOf('orders');
    const [sold] = await query<{ isi: string }>(
      "SELECT isi FROM karantina_kosong WHERE tabel = 'order_items'",
    );
    const isi = JSON.stringify({ ...JSON.parse(sold!.isi), menu_item_id: 'hilang' });
    await run("UPDATE karantina_kosong SET isi = ? WHERE tabel = 'order_items'", [isi]);
    await expect(sendQuarantineGroup(kelompok, ids.userId)).rejects.toThrow('pilih Abaikan (order_items)');
    expect(await query('SELECT 1 FROM orders')).toEqual([]);
    await ignoreQuarantineGroup(kelompok, ids.userId);
    await expect(ignoreQuarantineGroup(kelompok, ids.userId)).rejects.toThrow('sudah diputuskan');
  });

  test('is the owner’s matter alone, and holds up a full reset', async () => {
    await clearByServer();
    const { kelompok } = await groupOf('shifts');
    await addAccount({ id: 'manajer', role: 'manager', rights: ['can_delete_local_data'] });
    await expect(ignoreQuarantineGroup(kelompok, 'manajer')).rejects.toThrow('Hanya owner');
    await expect(resetPenuh(ids)).rejects.toThrow(pesanKarantinaMenunggu(1));
  });
});

describe('deleting the tablet’s own data', () => {
  test('is refused while something would be lost, and says what', async () => {
    await everythingSent();
    await runBatch([
      insertRow('orders', {
        id: 'a',
        local_order_number: '1',
        order_type: 'takeaway',
        outlet_id: null,
        push_gagal: 3,
      }),
      insertRow('expenses', {
        id: 'e',
        outlet_id: 'lain',
        amount: 1,
        description: 'es',
        expense_date: 'x',
        created_at: 'x',
        updated_at: 'x',
      }),
    ]);
    await expect(deleteLocalData(ids)).rejects.toThrow(
      'Masih ada 2 data yang belum terkirim ke pusat (1 nota, 1 biaya). 1 di antaranya ditolak pusat berulang kali',
    );
    await addAccount({ id: 'manajer', role: 'manager' });
    await expect(deleteLocalData({ ...ids, userId: 'manajer' })).rejects.toThrow('Anda tidak berhak');
    isSyncing = true;
    await expect(deleteLocalData(ids)).rejects.toThrow(PESAN_SINKRON_BERJALAN);
  });

  test('frees the floor and forgets where the pull stood, so that everything comes back', async () => {
    await sell();
    await everythingSent();
    await run("UPDATE dining_tables SET status = 'occupied', current_order_id = 'x'");
    await runBatch([
      settingUpsertStatement('pull_transaksi_since', 'x'),
      settingUpsertStatement('device_id', 'x'),
    ]);
    await deleteLocalData(ids);
    expect(await query('SELECT 1 FROM orders')).toEqual([]);
    expect(await query("SELECT 1 FROM dining_tables WHERE status = 'occupied'")).toEqual([]);
    expect([await readSetting('pull_transaksi_since'), await readSetting('device_id')]).toEqual([null, null]);
    expect(await query('SELECT 1 FROM menu_items')).not.toEqual([]);
  });

  test('a photo of the menu that was never uploaded counts as unsent', async () => {
    const { total, perTabel } = await hitungBelumTerkirim();
    const [dish] = await query<{ id: string }>('SELECT id FROM menu_items');
    await runBatch([insertRow('menu_images', { id: 'foto', item_id: dish!.id, local_path: 'foto.jpg' })]);
    expect(await hitungBelumTerkirim()).toEqual({
      total: total + 1,
      perTabel: { ...perTabel, menu_images: 1 },
    });
  });

  test('a full reset saves what was never sent, and leaves only running locks', async () => {
    await sell();
    await expect(resetPenuh(ids)).rejects.toThrow('Sandi cadangan belum disetel');
    await storeBackupKeyWithPassword('rahasia123');
    await runBatch([settingUpsertStatement('rem_percobaan:x', '{"gagal":2}')]);
    const { cadangan, belumTerkirim } = await resetPenuh(ids);
    expect([belumTerkirim > 0, device.kept.size]).toEqual([true, 1]);
    expect(cadangan!.ukuranBytes).toBeGreaterThan(1000);
    expect(await query('SELECT key FROM app_settings')).toEqual([{ key: 'rem_percobaan:x' }]);
    for (const table of ['orders', 'users', 'outlets', 'audit_log']) {
      expect(await query(`SELECT 1 FROM ${table}`), table).toEqual([]);
    }
    expect(await hasBackupPassword()).toBe(false);
    expect(Buffer.from(databaseImage()).includes('Owner Sorvena')).toBe(false);
  });

  test('a full reset waits for the backup that is being made, which has a copy of everything', async () => {
    await storeBackupKeyWithPassword('rahasia123');
    await everythingSent();
    const backup = vi.fn<() => void>();
    await new Promise<void>((resolve) => {
      void createBackup(ids.outletId, ids.userId, () => resolve()).then(backup);
    });
    expect(await resetPenuh(ids)).toEqual({ cadangan: null, belumTerkirim: 0 });
    expect(backup).toHaveBeenCalled();
  });

  test('a full reset deletes the photos, unless its backup may need them here', async () => {
    const photo = 'payment_proofs/a.jpg';
    for (const path of [photo, 'Sorvena/lama.svbackup']) await files.write('app', path, 'x');
    await files.write('cache', photo, 'x');
    await storeBackupKeyWithPassword('rahasia123');
    await resetPenuh(ids);
    expect(device.kept.has(photo)).toBe(true);
    await addAccount({ id: ids.userId, role: 'owner', dikenal_pusat: 1 });
    await run('UPDATE users SET is_dirty = 0');
    await resetPenuh(ids);
    expect([...device.kept.keys()].filter((path) => !path.startsWith('documents/'))).toEqual([
      'Sorvena/lama.svbackup',
    ]);
  });
});

describe('the daily backup', () => {
  const at = async (time: string, day = '2026-12-23') => {
    vi.useFakeTimers({ now: new Date(`${day}T${time}:00`), toFake: ['Date'] });
    await runAutoBackupIfDue(ids.outletId, ids.userId).finally(() => vi.useRealTimers());
    return device.kept.size;
  };

  test('is made once a day, from the chosen hour on', async () => {
    expect(await at('09:00')).toBe(0);
    await storeBackupKeyWithPassword('rahasia123');
    expect(await at('01:59')).toBe(0);
    // Somebody unlocks the tablet again before the first one is made.
    await Promise.all([at('02:00'), runAutoBackupIfDue(ids.outletId, ids.userId)]);
    expect(await query('SELECT 1 FROM backup_log')).toHaveLength(1);
    expect(await at('23:00')).toBe(1);
    await run("UPDATE app_settings SET value = '' WHERE key = 'last_backup_date'");
    await setAutoBackupSchedule(true, '', ids.userId);
    expect(await at('00:01')).toBe(2);
    await run("UPDATE app_settings SET value = '' WHERE key = 'last_backup_date'");
    await setAutoBackupSchedule(false, '02:00', ids.userId);
    expect(await at('10:00')).toBe(2);
  });

  test('goes to the downloads once a month, and whatever people ask for always does', async () => {
    await storeBackupKeyWithPassword('rahasia123');
    const handOut = vi.mocked(files.handOut);
    for (const day of ['2026-11-30', '2026-12-01', '2026-12-02']) await at('09:00', day);
    expect(handOut.mock.calls).toEqual([
      [expect.stringContaining('_20261130_')],
      [expect.stringContaining('_20261201_')],
    ]);
    const { filePath } = await createBackup(ids.outletId, ids.userId);
    expect(handOut).toHaveBeenLastCalledWith(filePath);
  });

  test('that ends the app isn’t begun at each start', async () => {
    await storeBackupKeyWithPassword('rahasia123');
    const brokenOff = (value: string) =>
      runBatch([settingUpsertStatement('cadangan_otomatis_terputus', value)]);
    await brokenOff('2026-12-23 2');
    expect(await at('09:00')).toBe(0);
    await brokenOff('2026-12-22 2');
    expect(await at('09:00')).toBe(1);
    expect(await readSetting('cadangan_otomatis_terputus')).toBeNull();
  });

  test('for which there is no room is tried twice a day', async () => {
    await storeBackupKeyWithPassword('rahasia123');
    device.broken.add('.svbackup');
    for (const hour of ['09:00', '10:00']) expect(await at(hour)).toBe(0);
    device.broken.clear();
    expect(await at('11:00')).toBe(0);
    await run("UPDATE app_settings SET value = '2026-12-22 2' WHERE key = 'cadangan_otomatis_terputus'");
    expect(await at('12:00')).toBe(1);
  });

  test('keeps the last seven whole ones, and everything that people have asked for', async () => {
    await storeBackupKeyWithPassword('rahasia123');
    const made = async (day: number, make: () => Promise<unknown>) => {
      vi.useFakeTimers({ now: new Date(2026, 10, day, 9), toFake: ['Date'] });
      await make().finally(() => vi.useRealTimers());
    };
    const days = () => [...device.kept.keys()].map((path) => Number(/_202611(\d\d)_/.exec(path)![1]));
    const nightly = () => runAutoBackupIfDue(ids.outletId, ids.userId);
    await made(1, () => createBackup(ids.outletId, ids.userId));
    for (let day = 2; day <= 8; day += 1) await made(day, nightly);
    expect(days()).toEqual([1, 2, 3, 4, 5, 6, 7, 8]);
    const [path, file] = [...device.kept].at(-1)!;
    device.kept.set(path, (file as Blob).slice(0, 2000));
    await made(9, nightly);
    expect(days()).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9]);
    await made(10, nightly);
    expect(days()).toEqual([1, 3, 4, 5, 6, 7, 8, 9, 10]);
    // A clock that was set back makes the newest look like the oldest.
    await made(2, nightly);
    expect(days()).toEqual([1, 4, 5, 6, 7, 8, 9, 10, 2]);
  });

  test('removes readable copies of earlier versions, and what ended apps have left of theirs', async () => {
    await files.write('documents', 'Sorvena/sorvena_20260101_020000.db', 'x');
    await files.write('documents', 'Sorvena/backup_20260101_020000.svbackup.crswap', 'x');
    await files.write('documents', 'Sorvena/backup_20260101_020000-baru.svbackup', '');
    await files.write('documents', 'Sorvena/sorvena_catatan.db', 'x');
    expect(await at('01:00')).toBe(1);
  });
});

test('files are listed as they lie in the folders, the newest first', async () => {
  await storeBackupKeyWithPassword('rahasia123');
  const { namaBerkas } = await createBackup(ids.outletId, ids.userId);
  await files.write('app', `Sorvena/${namaBerkas}`, 'salinan');
  await files.write('app', 'Sorvena/asing.svbackup', 'abc');
  const [ours, foreign, ...more] = await listBackupFiles();
  expect([ours, foreign, more]).toMatchObject([
    { fileName: namaBerkas, direktori: 'documents', logId: expect.any(String) },
    { fileName: 'asing.svbackup', fileSizeBytes: 3, createdAt: '' },
    [],
  ]);
  // The browser may still be reading it for its download, which would end early and pass for whole.
  await expect(deleteBackupFile(ours!, ids.userId)).rejects.toThrow('baru saja diunduh');
  expect(await listBackupFiles()).toHaveLength(2);
  vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 60_000);
  await deleteBackupFile(ours!, ids.userId);
  expect(await getFirst('SELECT status FROM backup_log')).toEqual({ status: 'deleted' });
});

test('a readable copy of the database can’t act as the tablet', async () => {
  await expect(exportDatabaseFile(ids.userId)).rejects.toThrow('hanya tersedia di perangkat Android');
  setShareSheet({ tersedia: true, open: async () => undefined });
  const secret = 'rahasia-perangkat-yang-panjang';
  await runBatch([settingUpsertStatement('device_token', secret)]);
  const copy = await exportDatabaseFile(ids.userId).finally(() =>
    setShareSheet({ tersedia: false, open: async () => undefined }),
  );
  const bytes = new Uint8Array(await (await files.read('cache', copy.filePath))!.arrayBuffer());
  expect(Buffer.from(bytes).includes(secret)).toBe(false);
  const db = databaseFrom(bytes);
  expect(db.selectValue('SELECT COUNT(*) FROM menu_items')).toBeGreaterThan(10);
  db.close();
});
