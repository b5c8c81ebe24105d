/*
 * Checks how the tablet finds, notes and activates a customer by phone number, with a test version
 * of the central server answering. One server runs for the whole file, so its customers, member
 * facts and recorded calls are emptied before each test. Tests put customers on it, make it answer
 * badly, or disconnect the tablet to see what is known locally. The recorded calls prove when no
 * request was sent at all.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { getFirst, runBatch } from '@/db/database';
import { insertQuietly, insertRow } from '@/db/statements';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { connectTablet, OUTLET_ID } from '#test/accounts';
import { reachCentralServer } from '#test/central-server/reach';
import type { CentralServer } from '#test/central-server/server';
import { openTestDatabase } from '#test/database';
import { aktifkanKodePelanggan } from './pelanggan-pusat';
import { catatPelangganDiNota, cekPelangganHP, pelangganUntukNota, teksMember } from './pelanggan.service';

const PATH = '/api/v1/mobile/sync/pelanggan';
const HP = '081270000055';
/**
 * The same number as typed by a cashier. The server's data is kept under the tidied form, so a
 * match shows that the number was tidied before it was sent.
 */
const TYPED = '+62 812-7000-0055';
const ratna = { hp: HP, nama: 'Ratna', kode: '4821', terverifikasi: false };
let server: CentralServer;

beforeAll(async () => {
  server = await reachCentralServer();
});
beforeEach(async () => {
  await openTestDatabase();
  await connectTablet(ALAMAT_SERVER_BAWAAN);
  server.business.customers = [];
  server.business.memberFacts = {};
  // Empties the server's own array in place instead of putting another in its stead.
  server.calls.length = 0;
});
afterAll(() => server.close());

test('the server tells who a number belongs to', async () => {
  // Too short to be a phone number, so the answer comes without a request.
  expect(await cekPelangganHP('0812')).toEqual({ st: 'kosong' });
  expect(server.calls).toHaveLength(0);
  expect(await cekPelangganHP(TYPED)).toEqual({ st: 'baru' });
  server.business.customers = [ratna];
  // The second outlet has no name, so its entry is dropped and leaves no line in the text below.
  server.business.memberFacts[HP] = {
    loyalty: { nama: 'Ratna', tier: 'Gold', poin: 1250 },
    loyalty_lain: [{ outlet: 'Cabang', poin: 40 }, { outlet: '' }],
    arena: { nomor: 'A-7', saldo: 50_000 },
  };
  const found = await cekPelangganHP(TYPED);
  expect(found).toMatchObject({ st: 'lama', p: ratna });
  expect(teksMember('member' in found ? found.member : null)).toEqual([
    'Member Loyalty · Gold · 1.250 poin',
    'Member Loyalty di Cabang: 40 poin',
    'Member Arena A-7 · saldo Rp\u00a050.000',
  ]);
  // Membership without a name counts as none. No other fact is left, so the result has no member
  // key at all.
  server.business.memberFacts[HP] = { loyalty: { nama: '' } };
  expect(await cekPelangganHP(TYPED)).not.toHaveProperty('member');
});

test.each([
  ['a refusal', { status: 500, body: { error: 'sibuk' } }, 'baru'],
  ['half an answer', 'cut off', 'tanpa-koneksi'],
  ['an answer that says nothing', { body: 'halaman masuk wifi' }, 'baru'],
] as const)('%s never stops the cashier', async (_what, trouble, st) => {
  // The server does know this number, so 'baru' below comes from the failed answer and not from a
  // missing customer.
  server.business.customers = [ratna];
  void server.disturb(PATH, trouble);
  expect(await cekPelangganHP(HP)).toEqual({ st });
});

test('without a connection the tablet knows its own members and codes', async () => {
  const member = { outlet_id: OUTLET_ID, name: 'Ratna', total_points: 12, joined_at: '2026-01-01' };
  // All three phones end in 70000055 and so pass the search by last eight digits. Member b falls
  // out when the full numbers are compared, member c because it belongs to another outlet.
  await runBatch([
    insertRow('loyalty_members', { ...member, id: 'a', phone: '6281270000055', pelanggan_kode: '1111' }),
    insertRow('loyalty_members', { ...member, id: 'b', phone: '081370000055' }),
    insertRow('loyalty_members', { ...member, id: 'c', phone: HP, outlet_id: 'lain', name: 'Asing' }),
  ]);
  // An empty address leaves the tablet without a server to reach.
  await connectTablet('');
  // The phone is given as stored, with its country code, and the tier is left out because the
  // member has none.
  const known = { loyalty: { nama: 'Ratna', poin: 12, hp: '6281270000055' } };
  expect(await cekPelangganHP(TYPED)).toEqual({
    st: 'tanpa-koneksi',
    member: known,
    lokal: { nama: 'Ratna', kode: '1111' },
  });

  await addOrder('nota', HP);
  await catatPelangganDiNota('nota', { ...ratna, nama: 'Ratna Dewi' });
  // The code noted on the order now takes the place of the member's own 1111.
  expect(await cekPelangganHP(TYPED)).toMatchObject({ lokal: { nama: 'Ratna Dewi', kode: '4821' } });
  // Noting the customer must not mark the order as changed.
  expect(await getFirst('SELECT is_dirty FROM orders')).toEqual({ is_dirty: 0 });
});

test('a bill gets its customer with one registration at most', async () => {
  const found = await pelangganUntukNota(TYPED, ' Ratna ', { st: 'baru' });
  expect(found).toMatchObject({ hp: HP, nama: 'Ratna' });
  // The earlier lookup already holds the customer, so the same object comes back and the name
  // typed now is ignored.
  expect(await pelangganUntukNota(TYPED, 'Lain', { st: 'lama', p: found! })).toBe(found);
  expect(await pelangganUntukNota(TYPED, 'Lain', { st: 'tanpa-koneksi' })).toBeNull();
  expect(await pelangganUntukNota('0812', 'Lain')).toBeNull();
  // Of the four calls above only the first reached the server. The others ended at a known
  // customer, a missing connection and an invalid number.
  expect(server.calls.map(({ method }) => method)).toEqual(['PUT']);
  void server.disturb(PATH, { status: 500 });
  expect(await pelangganUntukNota('081270000066', 'Lain')).toBeNull();
});

test('activating a code unlocks it, or says why not', async () => {
  // This wording is the server's own, which goes before the general message for a failed
  // activation.
  await expect(aktifkanKodePelanggan(TYPED)).rejects.toThrow('Nomor ini belum punya kode pribadi.');
  // A copy keeps the shared constant out of the server's hands when the code is activated.
  server.business.customers = [{ ...ratna }];
  expect(await aktifkanKodePelanggan(TYPED)).toEqual({ ...ratna, terverifikasi: true });
  await connectTablet('');
  await expect(aktifkanKodePelanggan(TYPED)).rejects.toThrow('Tidak ada koneksi ke pusat.');
});

/**
 * The order starts with a phone but no code, and with is_dirty at 0 so that a test can see whether
 * a later write changes it.
 */
const addOrder = (id: string, phone: string) =>
  runBatch([
    insertQuietly('orders', {
      id,
      local_order_number: id,
      order_type: 'takeaway',
      customer_phone: phone,
      created_at: '2026-01-01',
      is_dirty: 0,
    }),
  ]);
