/*
 * Runs imports end to end through runImport against a fresh test database, first with the tablet
 * doing the work and then with a test central server in its place. The outer beforeEach stores a
 * small stock of users, categories, items and materials, active and inactive, that the expected
 * messages, positions and counts rest on. Linking the tablet in the inner beforeEach is what
 * switches the mode to "pusat". Changing the stored rows therefore changes expectations in several
 * tests.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { connectTablet } from '#test/accounts';
import { reachCentralServer } from '#test/central-server/reach';
import type { CentralServer, Trouble } from '#test/central-server/server';
import { openTestDatabase } from '#test/database';
import { query, run, runBatch } from '@/db/database';
import { insertRow } from '@/db/statements';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { lupakanSemuaDiJalan } from '@/lib/web/ambil-berbatas';
import { checkRows } from './check-rows';
import { PESAN_IMPOR_BELUM_DIJAWAB } from './centre';
import { checkImportFileName, runImport } from './import.service';
import type { ImporDitolakError } from './result';
import { MENU_IMPORT_SPEC, type ImportKind } from './specs';

beforeEach(async () => {
  await openTestDatabase();
  // Each id tells the case it stands for. "trusted" and "manager" have the same role, but only the
  // former gets permissions; "cashier" gets them too, so only the role can be what refuses it.
  const users = { owner: 'owner', trusted: 'manager', manager: 'manager', cashier: 'cashier' } as const;
  // The inactive category and item have the highest positions, 7 and 9, which shows that new ones
  // are numbered behind inactive rows too. The unit "karung" isn't among the built-in ones, so it
  // is known only through Gula.
  await runBatch([
    insertRow('outlets', { id: 'pusat', name: 'Pusat' }),
    ...Object.entries(users).map(([id, role]) => insertRow('users', { id, name: id, role, is_active: 1 })),
    insertRow('user_permissions', { user_id: 'trusted', can_add_edit_menu: 1, can_input_stock_mutation: 1 }),
    insertRow('user_permissions', { user_id: 'cashier', can_add_edit_menu: 1, can_input_stock_mutation: 1 }),
    insertRow('menu_categories', { id: 'minum', name: 'Minuman', sort_order: 4, is_active: 1 }),
    insertRow('menu_categories', { id: 'snack', name: 'Snack', sort_order: 7, is_active: 0 }),
    insertRow('menu_items', { id: 'teh', name: 'Es Teh', base_price: 1, sort_order: 2, is_active: 1 }),
    insertRow('menu_items', { id: 'lama', name: 'Soda', base_price: 1, sort_order: 9, is_active: 0 }),
    insertRow('inventory_materials', { id: 'gula', name: 'Gula', unit: 'karung', is_active: 1 }),
    insertRow('inventory_materials', { id: 'beras', name: 'Beras', unit: 'kg', is_active: 0 }),
  ]);
});

const fileOf = (...lines: string[]) => new File([lines.join('\n')], 'data.csv');
const runMenu = (file: File, save = false, userId = 'owner') =>
  runImport({ kind: 'menu', file, userId, save });
/**
 * Flattens each row to its line number, its name, then errors and notices in one list; a row with
 * two entries passed without remark. As save is false, rows with errors come back in the result
 * instead of being thrown.
 */
const problems = async (kind: ImportKind, ...lines: string[]) => {
  const { result } = await runImport({ kind, file: fileOf(...lines), userId: 'owner', save: false });
  return result.baris.map(({ baris, nama, pesan, info }) => [baris, nama, ...(pesan ?? []), ...(info ?? [])]);
};

test('a price that the spreadsheet has read as twenty-five is pointed out', () => {
  // numerik tells that the cell held a number rather than text. A "25.000" read with a decimal
  // point arrives as 25, and its thousands are gone.
  const row = (harga: string, numerik: boolean) => ({
    nomor: 2,
    nilai: { nama: `Kopi ${harga}`, harga },
    numerik: { harga: numerik },
  });
  const rules = { takenMessage: () => undefined, repeatedMessage: () => '' };
  const { lines } = checkRows(
    [row('25', true), row('25000', true), row('50', false)],
    MENU_IMPORT_SPEC,
    rules,
  );
  // Only the first row gets the notice: 25000 is a plausible price, and the 50 was written as
  // text, so no spreadsheet has changed it. The notice leaves the status at "siap".
  expect(lines.map(({ status, info }) => [status, info])).toEqual([
    ['siap', ['Harga Jual tertulis 25 rupiah. Pastikan bukan ribuan.']],
    ['siap', []],
    ['siap', []],
  ]);
});

test('menus are added behind the others, with the categories that were missing', async () => {
  // Soda and Snack exist only as inactive rows, so both are made anew. The double blank in "Kopi
  // Susu" and the stray ones around the categories must vanish, and two spellings of Snack must
  // give one category.
  const file = fileOf(
    'Nama Menu;Kategori;Harga Jual;HPP;Deskripsi',
    'Kopi  Susu;minuman ;Rp 18.000,00;6.000;Dingin',
    'Soda;Snack;8000;;',
    'Keripik; SNACK;5000;;',
    'Air;;3000;;',
  );
  const { result, mode } = await runMenu(file, true);
  expect(mode).toBe('lokal');
  // Kategori_baru lists Snack alone: "minuman " finds the existing Minuman, and Air has no
  // category.
  expect(result).toMatchObject({ total: 4, siap: 4, galat: 0, tersimpan: 4, kategori_baru: ['Snack'] });
  // The left join keeps Air, which has no category, in the list. New items start at 10, behind the
  // inactive one at 9, and Snack gets 8, behind the inactive one at 7.
  expect(
    await query(
      `SELECT item.name, kategori.name AS kategori, kategori.sort_order AS urutan, base_price, hpp, description,
         item.sort_order, jenis_item, item.is_dirty
       FROM menu_items AS item LEFT JOIN menu_categories AS kategori ON kategori.id = category_id
       WHERE item.id NOT IN ('teh', 'lama') ORDER BY item.sort_order`,
    ),
  ).toEqual(
    [
      ['Kopi Susu', 'Minuman', 4, 18_000, 6000, 'Dingin', 10],
      ['Soda', 'Snack', 8, 8000, 0, null, 11],
      ['Keripik', 'Snack', 8, 5000, 0, null, 12],
      ['Air', null, null, 3000, 0, null, 13],
    ].map(([name, kategori, urutan, base_price, hpp, description, sort_order]) => ({
      name,
      kategori,
      urutan,
      base_price,
      hpp,
      description,
      sort_order,
      jenis_item: null,
      is_dirty: 1,
    })),
  );
  expect(await query("SELECT detail FROM audit_log WHERE action = 'impor_menu'")).toEqual([
    { detail: '{"jumlah":4,"kategori_baru":["Snack"],"sumber":"tablet-mandiri"}' },
  ]);
});

test('every row tells all that is wrong with it', async () => {
  expect(
    await problems('menu', 'Nama,Harga', 'ES  TEH,1', 'Kopi,dua', 'kopi,2', ',-1', 'Teh Tarik,5000'),
  ).toEqual([
    [2, 'ES TEH', 'Menu dengan nama ini sudah ada. Ubah namanya atau hapus baris ini.'],
    [3, 'Kopi', 'Harga Jual harus berupa angka rupiah, misalnya 15000. Tertulis "dua".'],
    [4, 'kopi', 'Nama ini sudah dipakai di baris 3. Setiap menu cukup ditulis sekali.'],
    [5, '', 'Nama Menu wajib diisi.', 'Harga Jual tidak boleh minus.'],
    [6, 'Teh Tarik'],
  ]);
  // "Kg" passes because case is ignored, and "karung" because Gula has it. An inactive name gets
  // its own advice, to activate it again.
  expect(
    await problems('bahan', 'Nama,Satuan', 'Gula,kg', 'beras,kg', 'Garam,Kg', 'Terigu,karung', 'Kopi,kgs'),
  ).toEqual([
    [2, 'Gula', 'Bahan dengan nama ini sudah ada. Ubah namanya atau hapus baris ini.'],
    [3, 'beras', 'Bahan dengan nama ini sudah ada tetapi nonaktif. Aktifkan lagi dari daftar bahan.'],
    [4, 'Garam'],
    [5, 'Terigu'],
    [6, 'Kopi', 'Satuan kgs belum pernah dipakai. Pastikan tidak salah ketik.'],
  ]);
});

test('one row that is wrong keeps all out, and a check stores nothing', async () => {
  // The catch turns the refusal into a value whose fields can be compared. If the import went
  // through, the value would lack them and the test would fail.
  const refused = await runMenu(fileOf('Nama,Harga', 'A,1', 'B,1', 'C,x'), true).catch(
    (error: ImporDitolakError) => error,
  );
  expect(refused).toMatchObject({
    jenisGalat: 'baris',
    message: '1 baris belum sesuai format.',
    about: { hasil: { total: 3, siap: 2, galat: 1, tersimpan: 0 } },
  });
  await runMenu(fileOf('Nama,Harga,Kategori', 'A,1,Baru'));
  // Four are the two categories and two items stored beforehand. UNION ALL is needed, since UNION
  // would fold the equal rows into one.
  expect(await query('SELECT 1 FROM menu_items UNION ALL SELECT 1 FROM menu_categories')).toHaveLength(4);
});

test('materials begin with an empty stock here', async () => {
  // The delimiter is a comma, so the quotes are what keeps "2,5" in one cell.
  const file = fileOf('Nama Bahan,Satuan,Harga Beli per Satuan,Stok Minimum', 'Susu,liter,"18.000","2,5"');
  await runImport({ kind: 'bahan', file, userId: 'trusted', save: true });
  // The inner join drops materials without a stock row. Gula and Beras were stored without one, so
  // Susu alone comes back, with the quantity 0.
  expect(
    await query(
      `SELECT name, unit, bahan.cost, min_stock, quantity, outlet_id FROM inventory_materials AS bahan
       JOIN outlet_stocks ON material_id = bahan.id`,
    ),
  ).toEqual([{ name: 'Susu', unit: 'liter', cost: 18_000, min_stock: 2.5, quantity: 0, outlet_id: 'pusat' }]);
});

// The two refusals differ in their cause: the cashier has the permissions but not the role, the
// manager has the role but not the permissions.
test.each([
  ['cashier', 'Hanya owner dan manajer yang boleh mengimpor data.'],
  ['manager', 'Anda belum punya hak untuk mengimpor data ini. Minta owner membukanya di menu Karyawan.'],
])('a %s without the right is refused', async (userId, message) => {
  for (const kind of ['menu', 'bahan'] as const) {
    // Even a check is refused. The rights are asked before the file is read, so it doesn't matter
    // that these columns suit only the menu.
    const request = { kind, file: fileOf('Nama,Harga', 'A,1'), userId, save: false };
    await expect(runImport(request)).rejects.toThrow(message);
  }
});

// The second size is one byte above 2 × 1024 × 1024. Its upper-case ending passes the name check,
// so the size is what refuses it.
test.each([
  [{ name: 'menu.xls', size: 1 }, 'Berkas menu.xls bukan .xlsx atau .csv.'],
  [{ name: 'MENU.CSV', size: 2_097_153 }, 'Berkas terlalu besar. Maksimal 2 MB per unggahan.'],
])('%o is refused as soon as it is picked', (file, message) => {
  expect(() => checkImportFileName(file)).toThrow(message);
});

describe('on a linked tablet the central server reads, checks and stores', () => {
  const PATH = '/api/v1/mobile/sync/impor/menu';
  const result = { jenis: 'menu', simpan: true, total: 1, siap: 1, galat: 0, tersimpan: 1, baris: [] };
  let server: CentralServer;
  // Runs after the outer beforeEach, so the test database is already open when the tablet is
  // linked.
  beforeEach(async () => {
    await connectTablet(ALAMAT_SERVER_BAWAAN);
    server = await reachCentralServer();
  });
  afterEach(async () => {
    lupakanSemuaDiJalan();
    await server.close();
  });

  test('the file goes there as it is', async () => {
    // The answer carries null for catatan, and the import has to hand on an empty list instead.
    void server.disturb(PATH, { body: { data: { ...result, catatan: null } } });
    expect(await runMenu(fileOf('Nama,Harga', 'Ñ,1'), true)).toEqual({
      mode: 'pusat',
      result: { ...result, catatan: [] },
    });
    const [{ query: asked, bytes }] = server.calls as [CentralServer['calls'][number]];
    expect(asked.get('simpan')).toBe('1');
    expect(bytes.toString()).toMatch(
      /name="berkas"; filename="data.csv"[\s\S]*Ñ,1[\s\S]*name="user_id"\s+owner/,
    );
    // Still the two items stored beforehand: the tablet keeps no copy of what the central server
    // has stored.
    expect(await query('SELECT 1 FROM menu_items')).toHaveLength(2);
  });

  // Pairs an answer of the server with the error it must become. A missing text is replaced by a
  // default, a 422 without a kind becomes "lain", and a 500 is a plain Error rather than a refusal
  // of the import.
  test.each<[Trouble, object]>([
    [
      {
        status: 422,
        body: { error: 'Tidak cocok.', data: { jenis_galat: 'format', rincian: { saran: 'x' } } },
      },
      { jenisGalat: 'format', message: 'Tidak cocok.', about: { rincian: { saran: 'x' } } },
    ],
    [
      { status: 422, body: { data: { jenis_galat: 'baris', hasil: result } } },
      { jenisGalat: 'baris', message: 'Berkas ditolak pusat.', about: { hasil: result } },
    ],
    [
      { status: 422, body: { error: 'Penuh.' } },
      { jenisGalat: 'lain', message: 'Penuh.' },
    ],
    [{ status: 403 }, { jenisGalat: 'akses', message: 'Hanya owner dan manajer yang boleh mengimpor data.' }],
    [{ status: 500 }, { name: 'Error', message: 'Pusat menolak impor (500).' }],
    ['cut off', { message: PESAN_IMPOR_BELUM_DIJAWAB }],
  ])('%o', async (trouble, refused) => {
    void server.disturb(PATH, trouble);
    // The file holds just "x", which is no usable table. It is sent all the same, because in this
    // mode the tablet doesn't read the content.
    expect(await runMenu(fileOf('x'), true).catch((error: unknown) => error)).toMatchObject(refused);
  });

  test('while one save is on its way, no second one leaves', async () => {
    // Resolves once the first upload has reached the server, which then stays silent. Without
    // waiting for it, the second save could start before the first is under way.
    const arrived = server.disturb(PATH, 'silent');
    // The catch is attached at once because this upload fails later, when the server closes;
    // otherwise that would count as an unhandled rejection.
    const first = runMenu(fileOf('x'), true).catch(() => undefined);
    await arrived;
    await expect(runMenu(fileOf('x'), true)).rejects.toThrow(PESAN_IMPOR_BELUM_DIJAWAB);
    expect(server.calls).toHaveLength(1);
    // Ends the upload that hangs, so that first can settle. The afterEach closes the server again,
    // so close has to bear a second call.
    await server.close();
    await first;
  });

  test('a tablet that isn’t registered is told so', async () => {
    // The tablet stays linked but loses its token, so the import must fail with this sentence and
    // not fall back to local reading.
    await run("DELETE FROM app_settings WHERE key = 'device_token'");
    await expect(runMenu(fileOf('x'))).rejects.toThrow('Perangkat ini belum didaftarkan ke pusat.');
  });
});
