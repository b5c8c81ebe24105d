import { beforeEach, expect, test, vi } from 'vitest';
import { addAccount, connectTablet } from '#test/accounts';
import type { keepFilesInMemory } from '#test/files';
import { openTabletWithFiles } from '#test/tablet-with-files';
import { cartOf, cashSale, type Counter } from '#test/sale';
import { getFirst, query, run, runBatch } from '@/db/database';
import { readDataEpoch } from '@/db/data-epoch';
import { readSetting, readSettings, settingUpsertStatement } from '@/db/settings';
import { insertRow } from '@/db/statements';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { files } from '@/platform/files';
import { readOutletResetCounter } from '@/services/central/reset-counter';
import { saveOrder } from '@/services/order/pay/save-paid';
import { storeBackupKeyWithPassword } from './backup-keys';
import {
  clearOutletData,
  clearOutletFromTablet,
  countOutletRows,
  countUnsentOutletRows,
  GalatCadanganKosongkan,
} from './outlet-clearing';
import { describeOutletResetNotice, onOutletDataCleared, type OutletClearedEvent } from './outlet-cleared';

const NO_PASSWORD = 'Sandi cadangan belum disetel. Owner perlu menyetelnya di menu Backup & Restore.';
let device: ReturnType<typeof keepFilesInMemory>;
let counter: Counter;
let outletId: string;

beforeEach(async () => {
  ({ device, counter } = await openTabletWithFiles());
  outletId = counter.outlet.id;
});

const byServer = (kosongKe = 1) => clearOutletData({ outletId, kosongKe, userId: null, asal: 'pusat' });
const sell = async (changes = {}) => saveOrder(cashSale(counter, await cartOf(2, 1), changes));

test('the owner’s own clearing empties the till, frees the floor, and leaves the menu and other outlets', async () => {
  await storeBackupKeyWithPassword('rahasia123');
  const table = await getFirst<{ id: string }>('SELECT id FROM dining_tables');
  await sell({ tableId: table!.id, orderType: 'dine_in' });
  const member = { name: 'Rina', joined_at: 'x', total_spend: 90_000, visit_count: 3 };
  await runBatch([
    insertRow('outlets', { id: 'cabang', name: 'Cabang' }),
    insertRow('orders', {
      id: 'lain',
      local_order_number: 'T2-1',
      order_type: 'takeaway',
      outlet_id: 'cabang',
      shift_id: counter.shiftId,
    }),
    insertRow('orders', { id: 'lama', local_order_number: 'T1-0', order_type: 'takeaway' }),
    insertRow('vouchers', { id: 'v', code: 'V', used_count: 3 }),
    ...['lama', 'lain'].map((order) =>
      insertRow('voucher_usages', { id: `pakai-${order}`, voucher_id: 'v', order_id: order }),
    ),
    insertRow('loyalty_members', { id: 'm', outlet_id: outletId, phone: '081', ...member }),
    settingUpsertStatement(`hitung_laci:${counter.shiftId}`, '1'),
    settingUpsertStatement('pull_transaksi_since', 'x'),
  ]);
  await run("UPDATE dining_tables SET status = 'occupied', current_order_id = 'lama'");
  const [menu, epoch, unsent] = [
    await query('SELECT * FROM menu_items'),
    await readDataEpoch(),
    await countUnsentOutletRows(outletId),
  ];
  expect(unsent).toBe(4);

  const result = await clearOutletFromTablet({ userId: counter.owner, outletId });
  expect(result).toMatchObject({ belumTerkirim: unsent, dikarantina: 0, rincian: { orders: 2, shifts: 1 } });
  expect([...device.kept.keys()]).toEqual([`documents/Sorvena/${result.cadangan!.namaBerkas}`]);
  expect(await countOutletRows(outletId)).toEqual({ rincian: {}, total: 0 });
  expect(await query('SELECT id, shift_id FROM orders')).toEqual([{ id: 'lain', shift_id: null }]);
  expect(await query("SELECT used_count FROM vouchers WHERE id = 'v'")).toEqual([{ used_count: 2 }]);
  expect(await query("SELECT 1 FROM dining_tables WHERE status <> 'available'")).toEqual([]);
  expect(await query('SELECT total_spend, visit_count FROM loyalty_members')).toEqual([
    { total_spend: 0, visit_count: 0 },
  ]);
  expect(await readSettings([`hitung_laci:${counter.shiftId}`, 'pull_transaksi_since'])).toEqual({});
  expect([await query('SELECT * FROM menu_items'), await readDataEpoch()]).toEqual([menu, epoch]);
  expect(await query('PRAGMA foreign_key_check')).toEqual([]);
});

test('nothing is deleted here without a backup of what was never sent', async () => {
  await sell();
  const before = await countOutletRows(outletId);
  const refused = clearOutletFromTablet({ userId: counter.owner, outletId });
  await expect(refused).rejects.toThrow(GalatCadanganKosongkan);
  await expect(refused).rejects.toThrow(`karena cadangan gagal dibuat (${NO_PASSWORD})`);
  expect(await countOutletRows(outletId)).toEqual(before);
  expect(await query("SELECT 1 FROM audit_log WHERE action = 'outlet_data_clear_ditunda'")).toHaveLength(1);
});

test('only an owner clears, and not behind the back of the server', async () => {
  await addAccount({ id: 'manajer', role: 'manager' });
  await expect(clearOutletFromTablet({ userId: 'manajer', outletId })).rejects.toThrow('Hanya owner');
  await connectTablet(ALAMAT_SERVER_BAWAAN);
  await expect(clearOutletFromTablet({ userId: counter.owner, outletId })).rejects.toThrow('lewat pusat');
});

test('what the server clears waits in quarantine, whole orders together, when nothing else holds it', async () => {
  const heard = vi.fn<(event: OutletClearedEvent) => void>();
  const stop = onOutletDataCleared(heard);
  const half = { metode: 'cash' as const, jumlah: 1000 };
  const { orderId } = await sell();
  await sell();
  await runBatch(
    [1, 2].map((urutan) =>
      insertRow('order_payments', { id: `b${urutan}`, order_id: orderId, urutan, ...half }),
    ),
  );
  // Sent already, but for one line that was changed since.
  await run('UPDATE orders SET is_dirty = 0, synced_at = updated_at');
  await run('UPDATE order_items SET is_dirty = (id = (SELECT MIN(id) FROM order_items WHERE order_id = ?))', [
    orderId,
  ]);
  const epoch = await readDataEpoch();
  const result = await byServer(4);
  stop();

  expect(result).toMatchObject({ cadangan: null, cadanganGagal: NO_PASSWORD });
  expect(await readOutletResetCounter(outletId)).toBe(4);
  expect(await readDataEpoch()).not.toBe(epoch);
  expect(await query('SELECT 1 FROM orders')).toEqual([]);
  const groups = await query(
    `SELECT SUBSTR(kelompok, 38) AS root, GROUP_CONCAT(tabel) AS tables FROM
       (SELECT * FROM karantina_kosong WHERE kelompok LIKE '%|orders:%' ORDER BY urutan) GROUP BY kelompok`,
  );
  expect(groups).toEqual([
    { root: `orders:${orderId}`, tables: 'orders,order_items,order_items,order_payments,order_payments' },
  ]);
  expect(await query('SELECT DISTINCT kosong_ke_asal AS n FROM karantina_kosong')).toEqual([{ n: 4 }]);
  expect(describeOutletResetNotice(heard.mock.calls[0]![0])).toEqual({
    title: 'Data outlet dikosongkan',
    text: `Owner mengosongkan data outlet ini. Transaksi lama di tablet ini sudah dihapus. Buka shift baru sebelum berjualan lagi. ${result.belumTerkirim} data yang belum terkirim tetap disimpan di tablet ini. Owner memutuskannya di Koneksi Server.`,
  });
});

test('what the server clears goes also where the browser can’t load what writes backups', async () => {
  await storeBackupKeyWithPassword('rahasia123');
  await sell();
  // The app's own way, which needs a worker that can't start here.
  vi.mocked(files.write).mockRestore();
  const { cadanganGagal, dikarantina } = await byServer();
  expect(cadanganGagal).toContain('Berkas tidak bisa disimpan. Tutup Sorvena, buka lagi, lalu coba lagi.');
  expect(dikarantina).toBeGreaterThan(0);
  expect(await query('SELECT 1 FROM orders')).toEqual([]);
});

test('points that came ahead of their order go with it, and those that the owner gave stay', async () => {
  const member = { name: 'Rina', phone: '081', joined_at: 'x', total_points: 250 };
  const points = { member_id: 'm', created_at: 'x' };
  const waiting = { pernyataan: '[]', pertama: 'x', terakhir: 'x', gagal: 0, pesan: '' };
  await runBatch([
    insertRow('loyalty_members', { id: 'm', outlet_id: outletId, ...member }),
    insertRow('loyalty_point_logs', { ...points, id: 'beli', points_delta: 150, reason: 'purchase' }),
    insertRow('loyalty_point_logs', { ...points, id: 'hadiah', points_delta: 100, reason: 'adjustment' }),
    insertRow('tarikan_tertunda', { ...waiting, unit: 'u', tabel: 'loyalty_point_logs', baris: 'beli' }),
  ]);
  await byServer();
  expect(await query('SELECT id FROM loyalty_point_logs')).toEqual([{ id: 'hadiah' }]);
  expect(await query('SELECT total_points FROM loyalty_members')).toEqual([{ total_points: 100 }]);
});

test('a clearing that breaks off changes nothing, so that the next pull orders it again', async () => {
  await sell();
  const before = await countOutletRows(outletId);
  await run(`CREATE TRIGGER rusak BEFORE DELETE ON shifts BEGIN SELECT RAISE(ABORT, 'rusak'); END`);
  await expect(byServer()).rejects.toThrow('rusak');
  expect(await countOutletRows(outletId)).toEqual(before);
  expect(await query('SELECT 1 FROM karantina_kosong')).toEqual([]);
  expect(await readSetting(`kosong_ke:${outletId}`)).toBeNull();
});
