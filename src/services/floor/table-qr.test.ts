import { beforeEach, expect, test } from 'vitest';
import { fromBase64 } from '@/lib/backup/base64';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { connectTablet } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { codeIn } from '#test/printer/read-code';
import { generateQRPrintable, tableOrderAddress, urlPesanMeja } from './table-qr';

beforeEach(() => openTestDatabase());

test("a table's address stands up to what is in its code", () => {
  expect(urlPesanMeja('https://pusat.example// ', ' a b/c ')).toBe('https://pusat.example/order/a%20b%2Fc');
});

test('a table without a code, and a tablet without its server, have no address', async () => {
  await expect(tableOrderAddress({ qr_token: 'kode' })).rejects.toThrow('belum punya kode QR');
  await connectTablet(ALAMAT_SERVER_BAWAAN);
  expect(await tableOrderAddress({ qr_token: 'kode' })).toBe(`${ALAMAT_SERVER_BAWAAN}/order/kode`);
  await expect(tableOrderAddress({ qr_token: null })).rejects.toThrow('belum punya kode QR');
});

test('a card shows its code and its names as text, whatever they contain', async () => {
  const page = await generateQRPrintable('https://pusat.example/order/a', '<b>1</b>', 'Kopi "A" & <script>');
  expect(page).not.toMatch(/<b>|<script/);
  const [, picture] = /base64,([^"]+)/.exec(page)!;
  expect(await codeIn(fromBase64(picture!))).toBe('https://pusat.example/order/a');
  expect(page).toContain('Kopi &#34;A&#34; &#38; &#60;script&#62;');
});
