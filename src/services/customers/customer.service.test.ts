import { beforeEach, expect, test } from 'vitest';
import { customerNameSql } from '@/db/customer-name';
import { query, run, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow } from '@/db/statements';
import { customerMatchesSearch } from '@/lib/people/customer-rules';
import { addAccount } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { writtenBy } from '#test/written';
import { findActiveCustomer, listCustomers, saveCustomer } from './customer.service';

const OUTLET = 'outlet';
const ratna = {
  id: null,
  outletId: OUTLET,
  name: '  Ratna   Dewi ',
  phone: ' 0812 7000 055 ',
  userId: 'kasir',
};

beforeEach(async () => {
  await openTestDatabase();
  await addAccount({ id: 'kasir', role: 'cashier' });
});

test('a customer is stored tidily, with who did it', async () => {
  await runBatch([
    insertRow('loyalty_members', {
      id: 'anggota',
      outlet_id: OUTLET,
      name: 'Ratna',
      phone: '0812',
      joined_at: '2026-01-01',
    }),
  ]);
  const more = { address: ' Jl. Melati 2 ', notes: ' Tanpa gula ', memberId: 'anggota' };
  const { customers, audit_log } = await writtenBy(() => saveCustomer({ ...ratna, ...more }));
  expect(customers).toEqual([
    {
      outlet_id: OUTLET,
      name: 'Ratna Dewi',
      phone: '0812 7000 055',
      address: 'Jl. Melati 2',
      notes: 'Tanpa gula',
      member_id: 'anggota',
      is_active: 1,
      created_by: 'kasir',
    },
  ]);
  expect(audit_log).toMatchObject([{ action: 'pelanggan_baru', user_id: 'kasir', target_id: 'Ratna Dewi' }]);
});

test('only active customers of one outlet need names of their own', async () => {
  const id = await saveCustomer(ratna);
  await expect(saveCustomer({ ...ratna, name: 'ratna dewi' })).rejects.toThrow('Sudah ada pelanggan aktif');
  await saveCustomer({ ...ratna, outletId: 'lain' });
  await saveCustomer({ ...ratna, id, aktif: false });
  const heir = await saveCustomer({ ...ratna, name: 'RATNA DEWI' });
  await expect(saveCustomer({ ...ratna, id, aktif: true })).rejects.toThrow('Sudah ada pelanggan aktif');
  expect((await listCustomers(OUTLET)).map((customer) => customer.id)).toEqual([heir]);
  expect((await listCustomers(OUTLET, { nonaktif: true })).map((customer) => customer.id)).toEqual([
    heir,
    id,
  ]);
  const stored = await query<Tables['customers']>('SELECT * FROM customers');
  const customers = new Map(stored.map((customer) => [customer.id, customer]));
  expect(findActiveCustomer(customers, id, OUTLET)).toBeNull();
  expect(findActiveCustomer(customers, heir, OUTLET)).toMatchObject({ name: 'RATNA DEWI' });
});

test.each([
  [{ name: ' R ' }, 'Nama pelanggan 2 sampai 80 huruf.'],
  [{ name: '🙂'.repeat(81) }, 'Nama pelanggan 2 sampai 80 huruf.'],
  [{ phone: '0'.repeat(31) }, 'Nomor telepon paling panjang 30 huruf.'],
  [{ address: 'a'.repeat(301) }, 'Alamat paling panjang 300 huruf.'],
  [{ id: 'lain' }, 'Pelanggan tidak ditemukan di outlet ini.'],
  [{ memberId: 'asing' }, 'Member itu tidak ada di outlet ini.'],
  [{ userId: 'mantan' }, 'Akun Anda tidak aktif. Masuk ulang lalu coba lagi.'],
])('%o is refused', async (changes, message) => {
  await addAccount({ id: 'mantan', role: 'cashier', is_active: 0 });
  await expect(saveCustomer({ ...ratna, ...changes })).rejects.toThrow(message);
  expect(await query('SELECT id FROM customers')).toEqual([]);
  expect(await query('SELECT id FROM audit_log')).toEqual([]);
});

test('80 letters are enough for any name, however they are stored', async () => {
  await saveCustomer({ ...ratna, name: '🙂'.repeat(80) });
});

test('what is left out stays as somebody else has changed it meanwhile', async () => {
  const id = await saveCustomer({ ...ratna, phone: '0811' });
  const { outletId, userId } = ratna;
  await saveCustomer({ id, outletId, userId, phone: '0822' });
  await run('UPDATE customers SET is_dirty = 0');
  await saveCustomer({ id, outletId, userId });
  expect(await query('SELECT name, phone, is_dirty FROM customers')).toEqual([
    { name: 'Ratna Dewi', phone: '0822', is_dirty: 0 },
  ]);
});

test('the list shows what is still owed on account', async () => {
  const id = await saveCustomer(ratna);
  const bill = { outlet_id: OUTLET, customer_id: id, customer_name: 'Ratna lama', amount: 50_000 };
  await runBatch([
    insertRow('receivables', { ...bill, id: 'a', status: 'open' }),
    insertRow('receivables', { ...bill, id: 'b', status: 'open', paid_amount: 20_000 }),
    insertRow('receivables', { ...bill, id: 'c', status: 'settled', paid_amount: 50_000 }),
  ]);
  expect(await listCustomers(OUTLET)).toMatchObject([{ sisa_piutang: 80_000, bon_terbuka: 2 }]);

  await saveCustomer({ ...ratna, id, name: 'Ratna Baru' });
  await run("UPDATE receivables SET customer_id = 'belum-ditarik' WHERE id = 'c'");
  expect(await query(`SELECT ${customerNameSql('r')} AS name FROM receivables r ORDER BY id`)).toEqual([
    { name: 'Ratna Baru' },
    { name: 'Ratna Baru' },
    { name: 'Ratna lama' },
  ]);
});

test.each([
  ['', true],
  [' DEWI ', true],
  ['7000', true],
  ['budi', false],
])('searching for "%s" finds her: %s', (search, isFound) => {
  expect(customerMatchesSearch({ name: 'Ratna Dewi', phone: '0812 7000 055' }, search)).toBe(isFound);
});
