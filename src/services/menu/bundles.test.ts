/*
 * Runs the bundle service against a test database that is opened and filled anew before each test.
 * The tests follow a product as it becomes a bundle, gets its contents and cost, and turns back
 * into a product. They also try each refusal and look afterwards at what is stored, since a
 * refused change must leave contents and options as they were.
 */
import { beforeEach, expect, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import { getFirst, query, run, runBatch } from '@/db/database';
import { insertRow, updateRow } from '@/db/statements';
import {
  bundleNamesContaining,
  clearBundle,
  listBundleComponents,
  markAsBundle,
  saveBundleComponents,
} from './bundles';

// Besides the usual items there is one that is inactive, one that is already a bundle and one sold
// by weight, each to provoke its own refusal. The 21 plain items are one more than a bundle may
// hold.
beforeEach(async () => {
  await openTestDatabase();
  await runBatch([
    insertRow('users', { id: 'u', name: 'Rani', role: 'owner' }),
    ...[
      { id: 'paket', hpp: 0 },
      { id: 'nasi', hpp: 3333 },
      { id: 'teh', hpp: 1250 },
      { id: 'lama', hpp: 1, is_active: 0 },
      { id: 'lain', hpp: 1, is_bundle: 1 },
      { id: 'buah', hpp: 1, jual_pecahan: 1 },
    ].map((row) => insertRow('menu_items', { name: row.id.toUpperCase(), base_price: 10_000, ...row })),
    ...Array.from({ length: 21 }, (_, index) =>
      insertRow('menu_items', { id: `n${index}`, name: `N${index}`, base_price: 1 }),
    ),
    insertRow('modifiers', { id: 'pedas', name: 'Pedas' }),
    insertRow('item_modifiers', { item_id: 'paket', modifier_id: 'pedas' }),
  ]);
});

const part = (child_item_id: string, quantity = 1) => ({ child_item_id, quantity });
/**
 * Gives the first items of the n series, up to the 21 that exist, so a refusal of 21 can't come
 * from an unknown id.
 */
const many = (count: number) => Array.from({ length: count }, (_, index) => part(`n${index}`));
const item = (id: string) =>
  getFirst('SELECT is_bundle, jenis_item, hpp, is_dirty FROM menu_items WHERE id = ?', [id]);

test('a bundle costs what it holds, is sold without options, and becomes a product again', async () => {
  await saveBundleComponents('paket', [part('teh', 3)], 'u');
  // The second save replaces the first instead of adding to it: teh ends at 2, not 5, and stands
  // second because it was given second.
  await saveBundleComponents('paket', [part('nasi', 0.5), part('teh', 2)], 'u');
  expect(await listBundleComponents('paket')).toMatchObject([
    { child_item_id: 'nasi', quantity: 0.5, child_name: 'NASI', child_hpp: 3333, child_is_active: 1 },
    { child_item_id: 'teh', quantity: 2, child_price: 10_000 },
  ]);
  // 0.5 × 3333 + 2 × 1250 = 4166.5, which is rounded to 4167.
  expect(await item('paket')).toEqual({ is_bundle: 1, jenis_item: 'paket', hpp: 4167, is_dirty: 1 });
  expect(await query('SELECT * FROM item_modifiers')).toEqual([]);
  expect(await bundleNamesContaining('teh')).toEqual(['PAKET']);

  await clearBundle('paket', 'u');
  expect(await listBundleComponents('paket')).toEqual([]);
  expect(await item('paket')).toMatchObject({ is_bundle: 0, jenis_item: 'racikan' });
  // Saves log how many contents there were, not which ones. Clearing has no detail, which is
  // stored as null.
  expect(await query('SELECT action, target_type, detail FROM audit_log ORDER BY rowid')).toEqual([
    { action: 'save_bundle_components', target_type: 'menu_item', detail: '{"jumlahKomponen":1}' },
    { action: 'save_bundle_components', target_type: 'menu_item', detail: '{"jumlahKomponen":2}' },
    { action: 'clear_bundle', target_type: 'menu_item', detail: null },
  ]);
});

const BY_WEIGHT =
  '"BUAH" dijual per berat atau ukuran, jadi tidak bisa dijadikan paket. Matikan dulu penjualan per berat di dashboard.';

// Each row gives a bundle id, its contents and the full message. The order of the checks matters
// for "itself": paket is a bundle by then, yet the message about holding itself comes first,
// because that check runs before the contents are looked up.
test.each([
  ['nothing', 'tidak-ada', [part('teh')], 'Menu paket tidak ditemukan.'],
  ['what is weighed', 'buah', [part('teh')], BY_WEIGHT],
  [
    'no contents',
    'paket',
    [],
    'Paket harus berisi minimal satu menu. Paket kosong akan terjual tanpa memotong stok.',
  ],
  ['21 contents', 'paket', many(21), 'Isi paket maksimal 20 menu.'],
  [
    'one twice',
    'paket',
    [part('teh'), part('teh', 2)],
    'Ada menu yang tercantum dua kali. Gabungkan jumlahnya jadi satu baris.',
  ],
  ['itself', 'paket', [part('teh'), part('paket')], 'Paket tidak boleh memuat dirinya sendiri.'],
  ['none of one', 'paket', [part('teh', 0)], 'Jumlah tiap komponen harus lebih dari nol.'],
  ['no number', 'paket', [part('teh', Number.NaN)], 'Jumlah tiap komponen harus lebih dari nol.'],
  ['an unknown one', 'paket', [part('entah')], 'Salah satu komponen tidak ditemukan di daftar menu.'],
  ['a bundle', 'paket', [part('lain')], '"LAIN" adalah paket. Komponen paket harus menu satuan.'],
  [
    'a deleted one',
    'paket',
    [part('lama')],
    '"LAMA" sudah dinonaktifkan, jadi tidak bisa dijadikan isi paket.',
  ],
])('a bundle can not be or hold %s', async (_, bundle, contents, message) => {
  // Twenty is the most that is accepted, so this save must succeed. It is also what the refused
  // save has to leave in place.
  await saveBundleComponents('paket', many(20), 'u');
  // An Error object makes the whole message count, where a plain string would also match a part of
  // it.
  await expect(saveBundleComponents(bundle, contents, 'u')).rejects.toThrow(new Error(message));
  expect(await listBundleComponents('paket')).toHaveLength(20);
});

test('a product becomes a bundle unless its options or its place in another forbid it', async () => {
  await markAsBundle('paket', 'u');
  expect(await item('paket')).toMatchObject({ is_bundle: 1, jenis_item: 'paket' });
  expect(await query('SELECT * FROM item_modifiers')).toEqual([]);
  // Marking a bundle again returns before anything is written, so the log keeps a single entry.
  await markAsBundle('paket', 'u');
  expect(await query('SELECT action FROM audit_log')).toEqual([{ action: 'mark_as_bundle' }]);

  await expect(markAsBundle('entah', 'u')).rejects.toThrow('Menu tidak ditemukan.');
  await expect(markAsBundle('buah', 'u')).rejects.toThrow(BY_WEIGHT);
  await runBatch([
    insertRow('item_variants', { id: 'v', item_id: 'nasi', name: 'Jumbo', price: 1 }),
    insertRow('item_modifiers', { item_id: 'nasi', modifier_id: 'pedas' }),
  ]);
  // markAsBundle itself looks only at whether the item exists, is a bundle already or is sold by
  // weight. This refusal therefore comes while its batch runs, the same batch that deletes the
  // links to options.
  await expect(markAsBundle('nasi', 'u')).rejects.toThrow('Menu ini punya varian.');
  // Refused, it keeps its options.
  expect(await query('SELECT item_id FROM item_modifiers')).toEqual([{ item_id: 'nasi' }]);
});

test('contents and cost change together or not at all', async () => {
  await saveBundleComponents('paket', [part('teh')], 'u');
  await runBatch([updateRow('menu_items', 'nasi', { hpp: 9000 })]);
  // Fails only updates that set hpp. The switch to a bundle, the removal and the insert get
  // through, and the cost at the end of the batch breaks it. The change to nasi has to come before
  // this trigger, as it sets hpp too.
  await run(`CREATE TRIGGER gagal BEFORE UPDATE OF hpp ON menu_items BEGIN SELECT RAISE(ABORT, 'mati'); END`);
  await expect(saveBundleComponents('paket', [part('nasi')], 'u')).rejects.toThrow('mati');
  // The old contents had already been deleted within the batch, so finding teh here shows that the
  // batch was rolled back.
  expect(await listBundleComponents('paket')).toMatchObject([{ child_item_id: 'teh' }]);
});
