import { expect, test } from 'vitest';
import { buildDynamicQris, parseStaticQris, qrisAmountWarning, qrisCrc16 } from './qris';

const ISSUER = '26420016ID.CO.CONTOH.WWW0118936009990000000017';
const NATIONAL = '51440014ID.CO.QRIS.WWW0215ID10203040506070303UMI';
const STATIC = `000201010211${ISSUER}${NATIONAL}5204581253033605802ID5913KEDAI SERAMBI6007BANDUNG610540111`;
const GENUINE = `${STATIC}6304E27F`;

/** The genuine code with one piece replaced. The checksums were computed apart from this system. */
const code = (piece: string, other: string, checksum: string) => {
  expect(STATIC).toContain(piece);
  return `${STATIC.replace(piece, other)}6304${checksum}`;
};

test('the checksum is the published one', () => {
  expect(qrisCrc16('123456789')).toBe('29B1');
});

test('a static code tells its merchant', () => {
  const read = {
    ok: true,
    payload: GENUINE,
    nmid: 'ID1020304050607',
    nama: 'KEDAI SERAMBI',
    kota: 'BANDUNG',
    penerbit: ['ID.CO.CONTOH.WWW'],
    nominalTetap: null,
    biayaLayanan: null,
  };
  expect(parseStaticQris(`  ${GENUINE}\n`)).toEqual(read);
  expect(parseStaticQris(GENUINE.replace('E27F', 'e27f'))).toMatchObject({ ok: true });
});

test.each([
  ['nothing', '  ', 'QR kosong.'],
  ['a tab inside', code('KEDAI ', 'KEDAI\t', 'C8E0'), 'Ini bukan QRIS: ada karakter di luar standar.'],
  ['a web address', 'https://contoh.id/menu', 'Ini bukan QRIS: susunan datanya tidak dikenal.'],
  ['a cut end', GENUINE.slice(0, -1), 'Ini bukan QRIS: susunan datanya tidak dikenal.'],
  ['another format', code('000201', '000202', '4DAB'), 'Ini bukan QRIS: format awalnya tidak dikenal.'],
  ['no checksum', STATIC, 'Ini bukan QRIS: kode pemeriksa di ujungnya tidak ada.'],
  ['one misread letter', GENUINE.replace('SERAMBI', 'SERAMBL'), /^QR rusak atau terbaca sebagian/],
  ['an amount for one sale', code('010211', '010212', '8DA7'), /^Ini QRIS bernominal untuk satu transaksi/],
  ['no kind', code('010211', '', 'A7EE'), 'Jenis QRIS tidak dikenal.'],
  ['dollars', code('5303360', '5303840', '2DBC'), 'Mata uang QRIS ini bukan rupiah.'],
  ['Singapore', code('5802ID', '5802SG', 'C06A'), 'QRIS ini bukan terbitan Indonesia.'],
  [
    'no national data',
    code(NATIONAL, '', '84CE'),
    'QR ini tidak memuat data QRIS nasional. Pakai QRIS resmi yang dicetak penerbit.',
  ],
  ['no NMID', code(NATIONAL, '51180014ID.CO.QRIS.WWW', '82B5'), 'NMID tidak ada di QRIS ini.'],
  ['no issuer', code(ISSUER, '', 'B089'), /^Data akun merchant di penerbit tidak ada/],
  ['a blank city', code('6007BANDUNG', '6001 ', 'F745'), 'Nama atau kota merchant tidak ada di QRIS ini.'],
])('%s is refused with the reason', (_, text, reason) => {
  const read = parseStaticQris(text);
  expect(read.ok ? 'accepted' : read.alasan).toMatch(reason);
});

test.each([
  ['a fixed amount', '5405150005802ID', '3568', /nominal tetap Rp 15\.000\./],
  ['a fixed fee', '55020256035005802ID', '3E5A', /biaya layanan Rp 500 ke/],
  ['a fee in percent', '55020357030.75802ID', '184D', /biaya layanan 0,7% ke/],
  ['a question for a tip', '5502015802ID', 'C6A1', null],
])('%s in a static code is warned of, and gives way to the bill', (_, extra, checksum, warning) => {
  const text = code('5802ID', extra, checksum);
  const read = parseStaticQris(text);
  if (!read.ok) throw new Error(read.alasan);
  if (warning) expect(qrisAmountWarning(read)).toMatch(warning);
  else expect(qrisAmountWarning(read)).toBeNull();
  expect(buildDynamicQris(text, 15_000)).toBe(
    `${STATIC.replace('010211', '010212').replace('5303360', '5303360540515000')}63047D26`,
  );
});

test.each([0, -1, 1500.5, 10_000_000_000_000, Number.NaN])('%s is no amount for a code', (amount) => {
  expect(() => buildDynamicQris(GENUINE, amount)).toThrow('Nominal QRIS harus rupiah bulat lebih dari nol.');
});

test('a code with an amount is not taken for a static one', () => {
  const read = parseStaticQris(buildDynamicQris(GENUINE, 9_999_999_999_999));
  expect(read).toMatchObject({ ok: false, alasan: expect.stringContaining('bernominal') });
});
