import { beforeEach, describe, expect, test, vi } from 'vitest';
import { connectTablet, OUTLET_ID, TENANT_ID } from '#test/accounts';
import { accessToken } from '#test/central-server/tokens';
import type { keepFilesInMemory } from '#test/files';
import { FakePrinter, plugInPrinters } from '#test/printer/fake-bluetooth';
import { cartOf, cashSale, type Counter } from '#test/sale';
import { secrets } from '#test/secure-store';
import { openTabletWithFiles } from '#test/tablet-with-files';
import { buildSettings } from '@/config/build-settings';
import { query, run, runBatch } from '@/db/database';
import { readDataEpoch, readPreviousDataEpoch } from '@/db/data-epoch';
import { readSetting, readSettings, settingUpsertStatement } from '@/db/settings';
import { insertRow } from '@/db/statements';
import { base64Text } from '@/lib/backup/base64';
import { openBackup, parseBackupEnvelope, sealBackup } from '@/lib/backup/backup-format';
import { passwordKey, unwrapBackupKey, validateBackupPassword } from '@/lib/backup/backup-key';
import { hashSecret } from '@/lib/people/secret';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { files, wholeOf } from '@/platform/files';
import { savePrinterConfig } from '@/printing/printer-configs';
import * as picker from '@/platform/pick';
import { secureStore } from '@/platform/secure-store';
import { PESAN_PIN_BAWAAN } from '@/services/accounts/rights/approval';
import { queueKitchenPrint } from '@/services/kitchen/kitchen-print.service';
import { listUnprintedKitchenOrders } from '@/services/kitchen/owed-prints';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { saveOrder } from '@/services/order/pay/save-paid';
import { pickBackupFile } from './backup-files';
import type { SavedFile } from './backup-folder';
import { finishRewrites, loadBackupKey, setBackupPassword, storeBackupKeyWithPassword } from './backup-keys';
import { createBackup } from './backup.service';
import {
  GalatBelumTerkirimPulih,
  GalatPinPulihkan,
  PerluSandiCadangan,
  restoreBackup,
  SandiTabletBelumAda,
  type RestoreOptions,
} from './restore.service';
import { GalatCadanganTakUtuh } from './restore-tables';

const PIN = '270915';
const PASSWORD = 'rahasia123';
let device: ReturnType<typeof keepFilesInMemory>;
let counter: Counter;

beforeEach(async () => {
  ({ device, counter } = await openTabletWithFiles());
  await run('UPDATE users SET pin_hash = ? WHERE id = ?', [await hashSecret(PIN), counter.owner]);
  await storeBackupKeyWithPassword(PASSWORD);
});

const backUp = () => createBackup(counter.outlet.id, counter.owner);
const restore = (file: SavedFile, options: Partial<RestoreOptions> = {}) =>
  restoreBackup({ ...file, fileName: file.namaBerkas }, counter.outlet.id, counter.owner, {
    pinPemilik: PIN,
    ...options,
  });
const everythingSent = () =>
  run('UPDATE orders SET is_dirty = 0').then(() => run('UPDATE shifts SET is_dirty = 0'));
const business = async () => ({
  orders: await query('SELECT * FROM orders ORDER BY id'),
  lines: await query('SELECT * FROM order_items ORDER BY id'),
  menu: await query('SELECT * FROM menu_items ORDER BY id'),
  triggers: await query("SELECT name, sql FROM sqlite_schema WHERE type = 'trigger' ORDER BY name"),
});

test('a backup from elsewhere never takes the place of one that lies here, and half a file is refused', async () => {
  const { namaBerkas } = await backUp();
  const [path, own] = [...device.kept][0]!;
  const pick = (parts: BlobPart[]) =>
    vi.spyOn(picker, 'pickFile').mockResolvedValueOnce(new File(parts, namaBerkas));
  pick([(own as Blob).slice(0, 5000)]);
  await expect(pickBackupFile()).rejects.toThrow('tidak valid atau rusak');
  pick([own as Blob]);
  expect(await pickBackupFile()).toBe(namaBerkas.replace('.svbackup', '_2.svbackup'));
  expect([device.kept.size, device.kept.get(path)]).toEqual([2, own]);
});

const PIECE = 768 * 1024;
test.each([0, 1, PIECE, PIECE + 17, 2 * PIECE + 1])(
  'what is sealed in pieces opens as a whole: %i bytes',
  async (size) => {
    const key = (await loadBackupKey())!;
    const payload = new Uint8Array(size).map((_, at) => at * 7 + at / 1000);
    const sealed = await wholeOf(sealBackup([payload.subarray(0, 1000), payload.subarray(1000)], key));
    const envelope = (await parseBackupEnvelope(sealed))!;
    const opened = (file: Blob) =>
      openBackup(file, envelope, key.dek, wholeOf).then(({ found }) => found.bytes());
    expect(Buffer.compare(await opened(sealed), payload)).toBe(0);
    // Other versions leave it to the browser.
    const text = await sealed.text();
    const data = Buffer.from(text.slice(envelope.start, -2), 'base64');
    const own = await crypto.subtle.importKey('raw', key.dek, 'AES-GCM', false, ['decrypt']);
    const iv = Buffer.from(envelope.iv, 'base64');
    const whole = await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, own, data);
    expect(Buffer.compare(new Uint8Array(whole), payload)).toBe(0);
    const at = envelope.start + 1;
    const changed = [text.slice(0, at), text[at] === 'A' ? 'B' : 'A', text.slice(at + 1)];
    await expect(opened(new Blob(changed))).rejects.toThrow('tidak valid atau rusak');
    const unread = openBackup(sealed, envelope, key.dek, async () => 'seadanya');
    await expect(unread).rejects.toThrow('tidak valid atau rusak');
  },
);

test('a backup brings the business back as it was, under a new epoch, and leaves the tablet what is its own', async () => {
  await saveOrder(cashSale(counter, await cartOf(2, 1)));
  await everythingSent();
  // Guards refuse such a row today: the recipe was withdrawn before the dish became a bundle.
  const [bundle] = await query<{ id: string }>('SELECT id FROM menu_items WHERE is_bundle = 1');
  const guard = "name = 'trg_bundle_no_recipe'";
  const [trigger] = await query<{ sql: string }>(`SELECT sql FROM sqlite_schema WHERE ${guard}`);
  await run('DROP TRIGGER trg_bundle_no_recipe');
  await runBatch([
    insertRow('inventory_materials', { id: 'gula', name: 'Gula "pasir" \\ {a]', unit: 'g', cost: 0.1 + 0.2 }),
    insertRow('item_recipes', { id: 'r', item_id: bundle!.id, material_id: 'gula', quantity: 1, dicabut: 1 }),
  ]);
  await run(trigger!.sql);
  await run('UPDATE inventory_materials SET is_dirty = 0');
  await run('UPDATE item_recipes SET is_dirty = 0');
  await runBatch([settingUpsertStatement('device_name', 'Kasir Depan')]);
  const [before, epoch] = [await business(), await readDataEpoch()];
  const file = await backUp();
  expect(file.namaBerkas).toMatch(/^backup_\d{8}_\d{6}\.svbackup$/);
  expect(await readSetting('last_backup_date')).toMatch(/^\d{4}-\d\d-\d\d$/);

  await run('DELETE FROM order_items');
  await run("UPDATE menu_items SET name = 'Rusak', base_price = 1");
  await runBatch([settingUpsertStatement('device_name', 'Kasir Belakang')]);
  const shares: number[] = [];
  await restore(file, { onProgress: (share) => shares.push(share) });

  expect(await business()).toEqual(before);
  expect(await query('SELECT name, cost FROM inventory_materials')).toEqual([
    { name: 'Gula "pasir" \\ {a]', cost: 0.1 + 0.2 },
  ]);
  expect(await query('SELECT 1 FROM backup_log')).toEqual([]);
  expect(await readSetting('device_name')).toBe('Kasir Belakang');
  expect(await readPreviousDataEpoch()).toBe(epoch);
  expect(await readDataEpoch()).not.toBe(epoch);
  expect(shares.toSorted((a, b) => a - b)).toEqual(shares);
  expect(await query('PRAGMA foreign_key_check')).toEqual([]);
});

test('what the kitchen had before a backup is not told again after it came back', async () => {
  const dapur = new FakePrinter();
  plugInPrinters({ dapur });
  await savePrinterConfig({ type: 'dapur', device_id: 'dapur' });
  const bill = { ...cashSale(counter, await cartOf(1), { customerName: 'Budi' }), deliveryPartnerId: null };
  const [printed, owed] = [await saveOrderOpen(bill), await saveOrderOpen(bill)];
  await queueKitchenPrint(printed.orderId);
  dapur.isOff = true;
  await queueKitchenPrint(owed.orderId);
  await everythingSent();
  const file = await backUp();
  for (const table of ['kot_tercetak', 'kot_nota']) await run(`DELETE FROM ${table}`);
  await restore(file);
  const listed = await listUnprintedKitchenOrders(counter.outlet.id);
  expect(listed.map(({ orderId }) => orderId)).toEqual([owed.orderId]);

  // An older file knows nothing of it.
  for (const table of ['kot_tercetak', 'kot_nota']) await run(`DELETE FROM ${table}`);
  expect(await listUnprintedKitchenOrders(counter.outlet.id)).toEqual([]);
  Object.assign(dapur, { isOff: false });
  expect(await queueKitchenPrint(printed.orderId)).toEqual({ status: 'tidak-ada' });
});

test('what was never sent is only replaced once it is saved itself', async () => {
  const file = await backUp();
  await saveOrder(cashSale(counter, await cartOf(1)));
  await expect(restore(file)).rejects.toThrow(GalatBelumTerkirimPulih);
  expect(await query('SELECT 1 FROM orders')).toHaveLength(1);
  vi.useFakeTimers({ now: Date.now() + 5000, toFake: ['Date'] });
  await restore(file, { cadangkanDulu: true }).finally(() => vi.useRealTimers());
  expect(await query('SELECT 1 FROM orders')).toEqual([]);
  expect(device.kept.size).toBe(2);
});

test('another tablet opens the file with the password, and goes on with its key', async () => {
  await everythingSent();
  const [file, key] = [await backUp(), await loadBackupKey()];
  secrets.clear();
  await expect(restore(file)).rejects.toThrow(PerluSandiCadangan);
  await expect(restore(file, { sandi: 'salah12345' })).rejects.toThrow('Sandi cadangan salah.');
  await restore(file, { sandi: PASSWORD });
  expect(await loadBackupKey()).toEqual(key);

  // Its own sales must be saved first, which takes a password of its own: nobody is asked for the file's before.
  await saveOrder(cashSale(counter, await cartOf(1)));
  secrets.clear();
  await expect(restore(file)).rejects.toThrow(SandiTabletBelumAda);
});

describe('a restore refuses', () => {
  const OTHER = '0b1c7a52-6f0e-4d53-9a53-3c7b1f0f6a99';
  const sealed = async (payload: unknown) => {
    const text = typeof payload === 'string' ? payload : JSON.stringify(payload);
    const data = sealBackup([new TextEncoder().encode(text)], (await loadBackupKey())!);
    await files.write('documents', 'Sorvena/uji.svbackup', data);
    return { filePath: 'Sorvena/uji.svbackup', namaBerkas: 'uji', direktori: 'documents' } as SavedFile;
  };
  const head = { version: '1.0', createdAt: '', outletId: OUTLET_ID, usaha: null, tables: {} };

  test.each([
    ['no JSON', 'bukan', 'File backup tidak valid — JSON rusak.'],
    [
      'half a text',
      '{"version":"1.0","tables":{"orders":[{"id":"a"}',
      'File backup tidak valid — JSON rusak.',
    ],
    [
      'rows without an end',
      JSON.stringify({ ...head, tables: { orders: [] } }).replace('[]', '[:]'),
      'File backup tidak valid — JSON rusak.',
    ],
    ['another version', { ...head, version: '2.0' }, 'Versi backup tidak didukung: 2.0'],
    ['no tables', { ...head, tables: null }, 'File backup tidak valid — isi tabelnya tidak ada.'],
    ['another business', { ...head, usaha: OTHER }, 'milik usaha lain'],
    ['another outlet', { ...head, outletId: OTHER }, 'milik outlet lain'],
    [
      'a row that names nobody',
      {
        ...head,
        tables: {
          orders: [{ id: 'a', local_order_number: '1', order_type: 'x', shift_id: 'tidak ada' }],
          shifts: [],
        },
      },
      'merujuk shifts yang tidak ada di berkas',
    ],
  ])('%s', async (_case, payload, message) => {
    await everythingSent();
    await connectTablet(ALAMAT_SERVER_BAWAAN);
    await runBatch([settingUpsertStatement('device_token', accessToken(TENANT_ID, { oid: OUTLET_ID }))]);
    const before = await business();
    await expect(restore(await sealed(payload))).rejects.toThrow(message);
    expect(await business()).toEqual(before);
  });

  test('to lose what rows of other tables hang on, but lets go what can be', async () => {
    await everythingSent();
    await saveOrder(cashSale(counter, await cartOf(1)));
    await everythingSent();
    const orders = await query('SELECT * FROM orders');
    // The file knows no lines and no shifts: the lines of orders that are gone go, the shift is let go.
    await restore(
      await sealed({ ...head, tables: { orders: [{ ...orders[0], id: 'baru', shift_id: 'hilang' }] } }),
    );
    expect(await query('SELECT id, shift_id FROM orders')).toEqual([{ id: 'baru', shift_id: null }]);
    expect(await query('SELECT 1 FROM order_items')).toEqual([]);
    const attendance = { id: 'a', outlet_id: 'x', user_id: 'hilang', work_date: 'x', clock_in: 'x' };
    await expect(restore(await sealed({ ...head, tables: { attendances: [attendance] } }))).rejects.toThrow(
      GalatCadanganTakUtuh,
    );
  });

  test('a wrong PIN, the fifth for five minutes, and one that every tablet knows', async () => {
    const file = await backUp();
    const builtIn = buildSettings.builtInAccounts.find(({ role }) => role === 'owner')!;
    await run('UPDATE users SET pin_hash = ? WHERE id = ?', [await hashSecret(builtIn.pin), counter.owner]);
    await expect(restore(file, { pinPemilik: builtIn.pin })).rejects.toThrow(PESAN_PIN_BAWAAN);
    const tries = [];
    for (let time = 0; time < 5; time += 1) {
      tries.push(await restore(file, { pinPemilik: '111222' }).catch((error: Error) => error));
    }
    expect(tries.every((error) => error instanceof GalatPinPulihkan)).toBe(true);
    expect((tries[4] as Error).message).toContain('Coba lagi dalam 5 menit');
  });
});

describe('the backup password', () => {
  const change = (bukti?: string, sandiBaru = 'lebihbaru9') =>
    setBackupPassword({ userId: counter.owner, outletId: counter.outlet.id, sandiBaru, bukti });

  test.each([
    ['abc1234', 'Sandi cadangan minimal 8 karakter.'],
    ['abcdefgh', 'Sandi cadangan wajib memuat huruf dan angka.'],
    ['abcdefg1', null],
  ])('%s: %s', (password, refusal) => {
    expect(validateBackupPassword(password)).toBe(refusal);
  });

  test('is changed by whoever proves to be the owner, in every file of this tablet', async () => {
    const file = await backUp();
    const key = { ...(await loadBackupKey())!, sidik: 'lain' };
    const foreign = await wholeOf(sealBackup([new Uint8Array(1)], key));
    await files.write('app', 'Sorvena/lain.svbackup', foreign);
    await run('UPDATE users SET password_hash = ? WHERE id = ?', [
      await hashSecret('sandi akun'),
      counter.owner,
    ]);

    await expect(change()).rejects.toThrow('Sandi cadangan saat ini, sandi akun owner atau PIN owner salah.');
    await expect(change('salah')).rejects.toThrow('salah');
    for (const proof of [PASSWORD, 'sandi akun', PIN]) {
      const result = await change(proof, proof === PIN ? 'terakhir9' : 'sementara9');
      expect(result).toEqual({ diamankan: 0, gagal: 0, dibungkusUlang: 1, gagalBungkus: 0 });
    }
    expect(await files.read('app', 'Sorvena/lain.svbackup').then((kept) => kept?.text())).toBe(
      await foreign.text(),
    );
    await everythingSent();
    secrets.clear();
    await expect(restore(file, { sandi: PASSWORD })).rejects.toThrow('Sandi cadangan salah.');
    await restore(file, { sandi: 'terakhir9' });
    expect(device.kept.size).toBe(2);
  });

  test('changes a file only when that can’t cost it', async () => {
    const file = await backUp();
    const before = await files.read('documents', file.filePath).then((kept) => kept!.text());
    device.broken.add('-baru.svbackup');
    expect(await change(PASSWORD)).toMatchObject({ dibungkusUlang: 0, gagalBungkus: 1 });
    expect(await files.read('documents', file.filePath).then((kept) => kept!.text())).toBe(before);
  });

  test('reaches all files at the next start when its change was broken off', async () => {
    const torn = await backUp();
    const whole = { ...torn, filePath: 'Sorvena/utuh.svbackup' };
    const content = (await files.read('documents', torn.filePath))!;
    await files.write('documents', whole.filePath, content);
    await files.write('documents', torn.filePath.replace('.svbackup', '-baru.svbackup'), content);
    await files.write('documents', torn.filePath, 'setengah');
    await storeBackupKeyWithPassword('lebihbaru9');
    await finishRewrites(counter.outlet.id);
    expect(device.kept.size).toBe(2);
    for (const file of [torn, whole]) {
      await everythingSent();
      secrets.clear();
      await restore(file, { sandi: 'lebihbaru9' });
    }
  });

  test('renews files of the older form that this tablet can open', async () => {
    await everythingSent();
    const legacy = async (name: string) => {
      const salt = new TextEncoder().encode('qomvelt-cadrif-ponerux');
      const key = await passwordKey(`${name}:${counter.outlet.id}`, salt, 100_000);
      const iv = crypto.getRandomValues(new Uint8Array(16));
      const text = JSON.stringify({ version: '1.0', outletId: 'x', tables: { menu_items: [] } });
      const data = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, new TextEncoder().encode(text));
      return base64Text(new Uint8Array([...iv, ...new Uint8Array(data)]));
    };
    await files.write('documents', 'Sorvena/lama.svbackup', await legacy('Tablet Kasir 1'));
    await files.write('documents', 'Sorvena/asing.svbackup', await legacy('Tablet lain'));
    expect(await change(PASSWORD)).toMatchObject({ diamankan: 1, gagal: 1 });
    expect(await readSettings(['cadangan_lama_selesai', 'cadangan_lama_gagal'])).toEqual({
      cadangan_lama_selesai: '1',
      cadangan_lama_gagal: '1',
    });
    const renewed = await files.read('documents', 'Sorvena/lama.svbackup');
    expect(await parseBackupEnvelope(renewed!)).toMatchObject({ kunci: (await loadBackupKey())!.sidik });
  });

  test.each([99_999, 5_000_001, 200_000.5])('is never tried %d times', async (iter) => {
    const { bungkus } = (await loadBackupKey())!;
    await expect(unwrapBackupKey({ ...bungkus, iter }, PASSWORD)).rejects.toThrow(
      'Berkas cadangan tidak valid atau rusak.',
    );
  });
});

test('a backup that isn’t read back whole is none: it goes to the other folder, or fails', async () => {
  const read = vi.mocked(files.read).getMockImplementation()!;
  const cutOff = vi.mocked(files.read).mockImplementation(async (place, path) => {
    const data = await read(place, path);
    return place === 'documents' ? (data?.slice(0, -5) ?? null) : data;
  });
  expect(await backUp()).toMatchObject({ direktori: 'app' });
  cutOff.mockImplementation(async () => new Blob(['x']));
  await expect(backUp()).rejects.toThrow(
    /^Berkas tidak bisa disimpan di perangkat ini\. documents → .* \| app → /,
  );
});

test('a backup in which the browser itself reads something else is none', async () => {
  vi.spyOn(crypto.subtle, 'decrypt').mockResolvedValue(new ArrayBuffer(5));
  await expect(backUp()).rejects.toThrow('Berkas tidak bisa disimpan');
});

test('a key that the browser gives out no more until the next start still locks backups', async () => {
  vi.spyOn(secureStore, 'get').mockRejectedValue(new Error('Connection to Indexed Database server lost'));
  await expect(backUp()).resolves.toMatchObject({ direktori: 'documents' });
});
