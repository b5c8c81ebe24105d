import { deflateRawSync } from 'node:zlib';
import { CFB, utils, write, type WorkBook, type WorkSheet } from '@e965/xlsx';
import { describe, expect, test } from 'vitest';
import { startWork } from '#test/work-time';
import { GalatFormatImpor } from './format-error';
import { readGuardedImportFile } from './read-file';
import { MATERIAL_IMPORT_SPEC, MENU_IMPORT_SPEC } from './specs';
import { makeTemplate } from './templates';

type Bytes = Uint8Array<ArrayBuffer>;

const bytesOf = (text: string): Bytes => new TextEncoder().encode(text);
const read = (file: Bytes | string, spec = MENU_IMPORT_SPEC) =>
  readGuardedImportFile(typeof file === 'string' ? bytesOf(file) : file, spec);
/** Each row's number, name and price. */
async function named(file: Bytes | string) {
  return (await read(file)).map(({ nomor, nilai }) => [nomor, nilai.nama, nilai.harga]);
}
async function refusal(file: Bytes | string, spec = MENU_IMPORT_SPEC): Promise<GalatFormatImpor> {
  const error = await read(file, spec).then(
    () => undefined,
    (failure: unknown) => failure,
  );
  expect(error).toBeInstanceOf(GalatFormatImpor);
  return error as GalatFormatImpor;
}

function workbook(sheets: Record<string, unknown[][] | WorkSheet>): Bytes {
  const book: WorkBook = utils.book_new();
  for (const [name, content] of Object.entries(sheets)) {
    utils.book_append_sheet(book, Array.isArray(content) ? utils.aoa_to_sheet(content) : content, name);
  }
  return new Uint8Array(write(book, { type: 'array', bookType: 'xlsx', compression: true }) as ArrayBuffer);
}

const HEADER = ['Nama Menu', 'Harga Jual'];

describe('CSV of the usual programs', () => {
  const accented = bytesOf('Nama Menu,Harga Jual\nCafe,5000');
  accented[accented.indexOf(0x65, 20)] = 0xe9;
  test.each<[string, Bytes | string, unknown[]]>([
    ['semicolons and Windows line ends', 'Nama Menu;Harga Jual\r\nKopi;8.000\r\n', [[2, 'Kopi', '8.000']]],
    ['tabs with empty cells', 'Nama Menu\tKategori\tHarga Jual\nKopi\t\t8000', [[2, 'Kopi', '8000']]],
    ['a "sep=" line', 'sep=;\nNama Menu,Harga Jual\nKopi,1', [[3, 'Kopi', '1']]],
    ['a "sep=" line that names the tab', 'SEP=\t\r\nNama Menu\tHarga Jual\r\nKopi\t1', [[3, 'Kopi', '1']]],
    ['blank rows everywhere', '\n;;\nNama Menu;Harga Jual\n\n ; \nKopi;1\n', [[6, 'Kopi', '1']]],
    [
      'quoted cells over several lines',
      'Nama Menu,Harga Jual\n "Es ""Teh""\nmanis", "1,5"\nKopi,2',
      [
        [2, 'Es "Teh"\nmanis', '1,5'],
        [4, 'Kopi', '2'],
      ],
    ],
    [
      'quotes in the middle of a text',
      'Nama Menu,Harga Jual\n"Kopi "Tubruk" A",1',
      [[2, 'Kopi "Tubruk" A', '1']],
    ],
    [
      'a quote that is never closed',
      'Nama Menu,Harga Jual\nTeh,1\n"Kopi,2',
      [
        [2, 'Teh', '1'],
        [3, 'Kopi,2', ''],
      ],
    ],
    ['the old code page of Windows', accented, [[2, 'Café', '5000']]],
    ['titles as people write them', '\uFEFFNAMA_MENU *,harga jual (Rp)\nKopi,1', [[2, 'Kopi', '1']]],
    [
      'a heading above the titles',
      'DAFTAR MENU 2026,,\n\nNama Menu,Harga Jual,HPP\nKopi,1,',
      [[4, 'Kopi', '1']],
    ],
  ])('%s', async (_, file, rows) => {
    expect(await named(file)).toEqual(rows);
  });
});

describe('workbooks', () => {
  test('numbers and errors come as they are stored, from the sheet that holds the data', async () => {
    const sheet = utils.aoa_to_sheet([[...HEADER, 'HPP'], [], ['Kopi', 15_000.5, true]]);
    sheet.A4 = { t: 'e', v: 7 };
    sheet.B4 = { t: 's', v: 'Rp 8.000,00' };
    sheet['!ref'] = 'A1:C4';
    const rows = await read(workbook({ Petunjuk: [['x']], _lain: [['y']], Sheet1: sheet, Lain: [['z']] }));
    expect(rows).toMatchObject([
      {
        nomor: 3,
        nilai: { nama: 'Kopi', harga: '15000.5', hpp: '1' },
        numerik: { nama: false, harga: true },
      },
      { nomor: 4, nilai: { nama: '#DIV/0!', harga: 'Rp 8.000,00', hpp: '' }, numerik: { harga: false } },
    ]);
    expect(await named(workbook({ Data: [['x']], ' menu ': [HEADER, ['Teh', 1]] }))).toEqual([
      [2, 'Teh', '1'],
    ]);
  });

  test('a stray cell in the last column costs nothing', async () => {
    const rows = Array.from({ length: 1000 }, (_, row) => [`Menu ${row}`, row]);
    const sheet = utils.aoa_to_sheet([HEADER, ...rows], { dense: true });
    for (const cells of sheet['!data']!.slice(1)) cells[16_383] = { t: 'n', v: 1 };
    sheet['!ref'] = 'A1:XFD1001';
    const file = workbook({ Menu: sheet });
    const workedMs = startWork();
    expect(await read(file)).toHaveLength(1000);
    expect(workedMs()).toBeLessThan(2000);
  });

  test('the templates are read back, and each only by its own import', async () => {
    const templates = [await makeTemplate('menu', 'xlsx'), await makeTemplate('menu', 'csv')];
    for (const template of templates) {
      expect((await refusal(template as Bytes)).message).toBe('Belum ada data di bawah judul kolom.');
    }
    const other = (await makeTemplate('bahan', 'xlsx')) as Bytes;
    expect((await refusal(other)).message).toBe('Ini template impor bahan baku, bukan template impor menu.');
    expect((await refusal(other, MATERIAL_IMPORT_SPEC)).rincian.kolom_template).toContain('Satuan (wajib)');
  });
});

test.each<[string, Bytes | string, string]>([
  ['nothing in it', ' \r\n ', 'Berkasnya kosong.'],
  ['too many bytes', 'x'.repeat(2 * 1024 * 1024 + 1), 'Berkas terlalu besar. Maksimal 2 MB per unggahan.'],
  ['another kind of content', '%PDF-1.7', 'Ini berkas PDF, bukan template impor.'],
  ['bytes that are no text', 'a\0b', 'Berkas ini bukan CSV atau Excel.'],
  [
    'titles nobody knows',
    'Foo,Bar\n1,2',
    'Judul kolom tidak dikenali. Baris pertama berkas harus berisi judul kolom template menu.',
  ],
  [
    'one line of prose',
    'Halo apa kabar',
    'Judul kolom tidak dikenali. Baris pertama berkas harus berisi judul kolom template menu.',
  ],
  [
    'other columns',
    'Nama Menu,Stok,Warna\nKopi,1,2',
    'Susunan kolom tidak sesuai template menu. Kolom wajib yang tidak ada: Harga Jual. Kolom yang tidak dikenal: Stok, Warna.',
  ],
  ['one column twice', 'Nama,Harga,Harga Jual\nKopi,1,2', 'Kolom Harga Jual muncul dua kali di baris judul.'],
  [
    'rows with another delimiter than the titles',
    'Nama Menu,Harga Jual\nKopi;1\nTeh;2\nSusu,3',
    'Judul kolom dipisah dengan koma tetapi isi barisnya dipisah dengan titik koma. Biasanya ini terjadi kalau template CSV dibuka lalu disimpan ulang di Excel.',
  ],
  [
    'a row too many',
    `Nama Menu,Harga Jual\n${'Kopi,1\n'.repeat(1001)}`,
    'Berkas berisi lebih dari 1000 baris data. Pecah menjadi beberapa berkas lalu unggah satu per satu.',
  ],
])('a file with %s is refused as a whole', async (_, file, message) => {
  expect((await refusal(file)).message).toBe(message);
});

describe('a file made to harm costs a sentence', () => {
  const UNREADABLE =
    'Berkas Excel tidak bisa dibaca. Pastikan berkasnya .xlsx yang utuh dan tidak dikunci kata sandi.';
  const zeros = (megabytes: number) => new Uint8Array(megabytes * 1024 * 1024);
  test.each<[string, () => Bytes | string, string | RegExp]>([
    ['a million columns', () => `Nama Menu${',x'.repeat(900_000)}\nKopi`, /x, dan 899980 kolom lain\.$/],
    ['a million empty rows', () => `Nama Menu,Harga Jual\n${',\n'.repeat(900_000)}`, /Belum ada data/],
    ['a million quotes', () => '"'.repeat(2_000_000), /Judul kolom tidak dikenali/],
    ['a line of blanks', () => `${' '.repeat(2_000_000)}x`, /Judul kolom tidak dikenali/],
    ['an entry that says it is huge', () => zip([{ data: zeros(17) }]), UNREADABLE],
    ['an entry that hides how huge it is', () => zip([{ data: zeros(17), claims: 1000 }]), UNREADABLE],
    [
      'many large entries',
      () => zip(Array.from({ length: 5 }, () => ({ data: zeros(15), claims: 9 }))),
      UNREADABLE,
    ],
    ['ten thousand and one entries', () => zip([], 10_001), UNREADABLE],
    ['half a file', () => workbook({ Menu: [HEADER, ['Kopi', 1]] }).slice(0, 3000), UNREADABLE],
  ])('%s', async (_, file, message) => {
    const start = process.cpuUsage();
    expect((await refusal(file())).message).toMatch(message);
    // Of its own: a busy machine may let it wait.
    expect(process.cpuUsage(start).user).toBeLessThan(10_000_000);
  });
});

/** A zip file with these entries, whose directory may claim other sizes and another count. */
function zip(entries: { data: Bytes; claims?: number }[], count = entries.length): Bytes {
  const parts: Buffer[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const { data, claims = data.length } of entries) {
    const packed = deflateRawSync(data);
    const local = Buffer.alloc(30);
    local.writeUInt32LE(0x04034b50, 0);
    const central = Buffer.alloc(46);
    central.writeUInt32LE(0x02014b50, 0);
    central.writeUInt16LE(8, 10);
    central.writeUInt32LE(packed.length, 20);
    central.writeUInt32LE(claims, 24);
    central.writeUInt32LE(offset, 42);
    parts.push(local, packed);
    directory.push(central);
    offset += local.length + packed.length;
  }
  const end = Buffer.alloc(22);
  end.writeUInt32LE(0x06054b50, 0);
  end.writeUInt16LE(count, 10);
  end.writeUInt32LE(offset, 16);
  const signature = entries.length === 0 ? [Buffer.from([0x50, 0x4b, 3, 4])] : [];
  return new Uint8Array(Buffer.concat([...signature, ...parts, ...directory, end]));
}

test('a sign that another program has written by its number is read whole', async () => {
  const book = CFB.read(workbook({ Menu: [HEADER, ['Kopi A', 8000], ['Teh B', 5000]] }), { type: 'buffer' });
  for (const file of book.FileIndex) {
    const text = new TextDecoder().decode(Uint8Array.from(file.content ?? []));
    const numbered = text.replace('Kopi A', 'Kopi &#127861;').replace('Teh B', 'Teh &#x1F375; &amp; &#xE9;');
    if (numbered !== text) file.content = new TextEncoder().encode(numbered);
  }
  const file = new Uint8Array(CFB.write(book, { fileType: 'zip', type: 'array' }));
  expect(await named(file)).toEqual([
    [2, 'Kopi 🍵', '8000'],
    [3, 'Teh 🍵 & é', '5000'],
  ]);
});
