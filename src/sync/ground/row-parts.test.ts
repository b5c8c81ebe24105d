import { expect, test } from 'vitest';
import { query, run, runBatch } from '@/db/database';
import { insertQuietly } from '@/db/statements';
import { openTestDatabase } from '#test/database';
import { partsOf, SHARED_TABLES } from './row-parts';

test('the first unsent change of a row keeps all that is joined of it', async () => {
  await openTestDatabase();
  const known = { id: 'sri', is_dirty: 0 };
  await runBatch([
    insertQuietly('customers', { ...known, outlet_id: 'pusat', name: 'Sri' }),
    insertQuietly('loyalty_members', {
      ...known,
      outlet_id: 'pusat',
      name: 'Sri',
      phone: '1',
      joined_at: '2026',
    }),
    insertQuietly('dining_reservations', {
      ...known,
      customer_name: 'Sri',
      reservation_date: '2026-05-01',
      arrival_time: '12:00',
    }),
  ]);
  for (const table of SHARED_TABLES) {
    await run(`UPDATE ${table} SET is_dirty = 1`);
    const [kept] = await query<{ isi: string }>('SELECT isi FROM baris_pusat WHERE tabel = ?', [table]);
    expect(Object.keys(JSON.parse(kept!.isi) as object)).toEqual(partsOf(table).flat());
  }
});
