/*
 * Tests switching the tablet to another outlet, against a real test database with one sample
 * outlet and a second one named "cabang". One test follows a switch that succeeds, the other runs
 * through the states that forbid it. Both compare the store with the settings table, since the two
 * must not drift apart.
 */
import { beforeEach, expect, test } from 'vitest';
import { getFirst, run, runBatch } from '@/db/database';
import { readSettings, settingUpsertStatement } from '@/db/settings';
import { insertQuietly } from '@/db/statements';
import { nowIso } from '@/lib/time';
import { addAccount } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { useAppStore } from './app.store';

let home: string;
const switchTo = (id: string) => useAppStore.getState().switchOutlet(id);

beforeEach(async () => {
  await openTestDatabase({ sample: true });
  // Read before the second outlet is added, so that it can only be the sample's own.
  home = (await getFirst<{ id: string }>('SELECT id FROM outlets'))!.id;
  await runBatch([insertQuietly('outlets', { id: 'cabang', name: 'Cabang' })]);
  await addAccount({ id: 'ani', role: 'cashier' });
  // Comes last, so that the store starts out from the finished database.
  await useAppStore.getState().hydrateFromDb();
});

test('the tablet goes on in another outlet, also after a restart', async () => {
  await switchTo('cabang');
  const stored = { outlet_id: 'cabang', outlet_name: 'Cabang' };
  expect(useAppStore.getState()).toMatchObject({ outlet: { id: 'cabang' }, settings: stored });
  expect(await readSettings(['outlet_id', 'outlet_name'])).toEqual(stored);
});

// Each row holds the name of the case, the step that brings it about and a part of the expected
// message. The open drawer belongs to the other outlet on purpose: a shift blocks the switch
// wherever it is.
test.each([
  [
    'a drawer is open',
    () =>
      runBatch([
        insertQuietly('shifts', {
          id: 'laci',
          outlet_id: 'cabang',
          user_id: 'ani',
          status: 'open',
          opened_at: nowIso(),
        }),
      ]),
    'Tutup shift dulu sebelum berpindah outlet.',
  ],
  [
    'a guest has not paid',
    () =>
      run(
        `INSERT INTO orders (id, local_order_number, outlet_id, user_id, order_type, status, created_at, updated_at)
         VALUES ('nota', 'T1-1', ?, 'ani', 'dine_in', 'open', ?, ?)`,
        [home, nowIso(), nowIso()],
      ),
    'Masih ada 1 order belum dibayar. Selesaikan dulu sebelum pindah outlet.',
  ],
  [
    'the central server has bound it',
    () =>
      runBatch([
        settingUpsertStatement('sync_server_ready', '1'),
        settingUpsertStatement('outlet_pusat_id', home),
      ]),
    'Tablet ini terdaftar di pusat untuk satu outlet',
  ],
])('it stays in its outlet while %s', async (_, happens, refusal) => {
  // Writes to the database behind the store's back, so the refusal has to come from a fresh read
  // and not from the held state.
  await happens();
  await expect(switchTo('cabang')).rejects.toThrow(refusal);
  expect(useAppStore.getState().outlet?.id).toBe(home);
  expect(await readSettings(['outlet_id'])).toEqual({ outlet_id: home });
});
