/*
 * Runs the seeding and the PIN renewal against a test database opened before each test, and judges
 * them by the rows they leave behind.
 */
import { beforeEach, expect, test } from 'vitest';
import { buildSettings } from '@/config/build-settings';
import { verifySecret } from '@/lib/people/secret';
import { openTestDatabase } from '#test/database';
import { getFirst, query, run } from './database';
import { ensureSampleData, rehashSamplePins } from './sample-data';

beforeEach(() => openTestDatabase());

test('an empty tablet gets a whole sample business, and only once', async () => {
  // Both calls start before either has written an outlet. Without the shared promise each could
  // find the table empty and seed a business of its own.
  await Promise.all([ensureSampleData(), ensureSampleData()]);
  const counts = await getFirst(`SELECT
    (SELECT COUNT(*) FROM outlets) AS outlets, (SELECT COUNT(*) FROM users) AS users,
    (SELECT COUNT(*) FROM user_permissions) AS rights, (SELECT COUNT(*) FROM menu_items) AS items,
    (SELECT COUNT(*) FROM menu_item_components) AS contents, (SELECT COUNT(*) FROM item_modifiers) AS links,
    (SELECT COUNT(*) FROM dining_tables) AS tables, (SELECT COUNT(*) FROM dining_reservations) AS guests`);
  expect(counts).toEqual({
    outlets: 1,
    users: 3,
    rights: 3,
    items: 15,
    contents: 7,
    links: 6,
    tables: 5,
    guests: 3,
  });
  // The menu lists these bundles with cost 0, so the figures must come from their contents: the
  // second is 2 × 9000 + 12000 + 3 × 2000 = 36000.
  expect(await query('SELECT hpp FROM menu_items WHERE is_bundle = 1 ORDER BY sort_order')).toEqual([
    { hpp: 11000 },
    { hpp: 36000 },
    { hpp: 10000 },
  ]);
  expect(await query('SELECT 1 FROM promotions WHERE is_dirty = 1')).toEqual([]);
});

test('the PINs of older built-in accounts are renewed once; a PIN of the user stays', async () => {
  const [owner] = buildSettings.builtInAccounts;
  // Inserted without the seeding, which would have set the marker and left the re-hash nothing to
  // do.
  await run(`INSERT INTO users (id, name, email, role, pin_hash) VALUES ('o', 'Lama', ?, 'owner', 'usang')`, [
    owner.email,
  ]);
  const pinHash = async () => (await getFirst<{ pin_hash: string }>('SELECT pin_hash FROM users'))!.pin_hash;
  await rehashSamplePins();
  expect(await verifySecret(owner.pin, await pinHash())).toBe(true);
  // Plays the part of a PIN chosen later; the marker must stop the second run before it reaches
  // this row.
  await run(`UPDATE users SET pin_hash = 'baru'`);
  await rehashSamplePins();
  expect(await pinHash()).toBe('baru');
});
