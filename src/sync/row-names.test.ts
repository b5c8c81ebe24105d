import { expect, test } from 'vitest';
import { OUTLET_ID } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { runBatch } from '@/db/database';
import { insertRow } from '@/db/statements';
import { formatRupiah } from '@/lib/money/money';
import { nameRows } from './row-names';

test('a row that gets stuck is called by what people know of it', async () => {
  await openTestDatabase();
  const day = '2026-12-23';
  await runBatch([
    insertRow('outlets', { id: OUTLET_ID, name: 'Pusat' }),
    insertRow('users', { id: 'dewi', name: 'Dewi', role: 'cashier' }),
    insertRow('inventory_materials', { id: 'beras', name: 'Beras', unit: 'kg' }),
    insertRow('expenses', {
      id: 'es',
      outlet_id: OUTLET_ID,
      description: 'Es batu',
      amount: 20_000,
      expense_date: day,
    }),
    insertRow('attendances', {
      id: 'hadir',
      outlet_id: OUTLET_ID,
      user_id: 'dewi',
      work_date: day,
      clock_in: day,
    }),
    insertRow('stock_mutations', {
      id: 'masuk',
      material_id: 'beras',
      type: 'purchase',
      quantity: 2,
      notes: 'Pagi',
    }),
    insertRow('user_permissions', { user_id: 'dewi' }),
  ]);
  const rows = [
    ['expenses', 'es'],
    ['attendances', 'hadir'],
    ['stock_mutations', 'masuk'],
    ['user_permissions', 'dewi'],
    ['expenses', 'hilang'],
  ].map(([tabel, baris_id]) => ({ tabel: tabel!, baris_id: baris_id! }));
  expect((await nameRows(rows)).map(({ nama }) => nama)).toEqual([
    `biaya Es batu, ${formatRupiah(20_000)}`,
    'absensi Dewi',
    'mutasi stok Beras',
    'hak staf Dewi',
    'biaya',
  ]);
});
