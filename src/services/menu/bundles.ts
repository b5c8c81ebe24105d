/*
 * Keeps the contents of bundles, menu items made up of other menu items, and the cost that follows
 * from them. Saving first checks the bundle and its contents, then changes the flag, the links and
 * the cost in one batch, and logs only once that has succeeded. Whatever changes an item here also
 * sets is_dirty. A bundle's cost is stored in its own row, so a change to an item's cost needs the
 * rollup statement as well.
 */
import { logAction } from '@/db/audit';
import { getFirst, query, runBatch, type BatchStatement, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow, marks } from '@/db/statements';
import { groupBy } from '@/lib/group-by';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';

const MAX_COMPONENTS = 20;

/**
 * A link between a bundle and one item in it, with the item's present name, price and cost read
 * from the menu.
 */
export interface BundleComponent {
  parent_item_id: string;
  child_item_id: string;
  /** In one bundle. */
  quantity: number;
  /**
   * Null if the menu has no row for the item. Price, cost and the active flag are then 0, so such
   * an item reads as inactive.
   */
  child_name: string | null;
  child_price: number;
  child_hpp: number;
  child_is_active: number;
}

export type BundleComponentInput = Pick<BundleComponent, 'child_item_id' | 'quantity'>;

export async function listBundleComponents(bundleId: string): Promise<BundleComponent[]> {
  return (await loadBundleComponentsMap([bundleId])).get(bundleId) ?? [];
}

/**
 * Reads the contents of several bundles in one query, in the order in which they were saved. A
 * bundle without contents has no entry in the map, so callers need a fallback, as
 * listBundleComponents has.
 */
export async function loadBundleComponentsMap(
  bundleIds: readonly string[],
  read: Query = query,
): Promise<Map<string, BundleComponent[]>> {
  if (bundleIds.length === 0) return new Map();
  const rows = await read<BundleComponent>(
    `SELECT isi.parent_item_id, isi.child_item_id, isi.quantity, anak.name AS child_name,
       COALESCE(anak.base_price, 0) AS child_price, COALESCE(anak.hpp, 0) AS child_hpp,
       COALESCE(anak.is_active, 0) AS child_is_active
     FROM menu_item_components AS isi LEFT JOIN menu_items AS anak ON anak.id = isi.child_item_id
     WHERE isi.parent_item_id IN (${marks(bundleIds)}) ORDER BY isi.sort_order, anak.name`,
    bundleIds,
  );
  return groupBy(rows, (row) => row.parent_item_id);
}

/**
 * Goes by the links alone, so bundles that are inactive are listed too.
 */
export function listBundlesContaining(itemId: string): Promise<{ id: string; name: string }[]> {
  return query(
    `SELECT paket.id, paket.name FROM menu_item_components AS isi
     JOIN menu_items AS paket ON paket.id = isi.parent_item_id WHERE isi.child_item_id = ? ORDER BY paket.name`,
    [itemId],
  );
}

export async function bundleNamesContaining(itemId: string): Promise<string[]> {
  return (await listBundlesContaining(itemId)).map(({ name }) => name);
}

/** Replaces all that the bundle holds, and with it the bundle's cost. */
export async function saveBundleComponents(
  bundleId: string,
  components: readonly BundleComponentInput[],
  userId: string,
): Promise<void> {
  const bundle = await readBundleCandidate(bundleId);
  if (!bundle) throw new Error('Menu paket tidak ditemukan.');
  assertSoldByPiece(bundle);
  // The checks that need no database come first. They also ensure that the lookup after them gets
  // between 1 and 20 different ids.
  assertCountable(bundleId, components);
  await assertSingleActiveItems(components);

  const now = nowIso();
  // The order matters. The old links must go before the new ones are added, or the removal would
  // take both. The cost comes last, because it adds up the new links and only touches rows whose
  // is_bundle is already 1.
  await runBatch([
    ...becomeBundleStatements(bundleId),
    removeComponents(bundleId),
    ...components.map(({ child_item_id, quantity }, position) =>
      insertRow('menu_item_components', {
        id: newId(),
        parent_item_id: bundleId,
        child_item_id,
        quantity,
        sort_order: position,
        created_at: now,
      }),
    ),
    costStatement('id = ?', bundleId),
  ]);
  logBundleChange('save_bundle_components', bundleId, userId, { jumlahKomponen: components.length });
}

/** Makes a product a bundle, still an empty one. */
export async function markAsBundle(itemId: string, userId: string): Promise<void> {
  const item = await readBundleCandidate(itemId);
  if (!item) throw new Error('Menu tidak ditemukan.');
  // Marking twice is harmless: a bundle keeps its contents, and nothing is written or logged.
  if (item.is_bundle === 1) return;
  assertSoldByPiece(item);
  await runBatch(becomeBundleStatements(itemId));
  logBundleChange('mark_as_bundle', itemId, userId);
}

/** Makes a bundle a single product again. */
export async function clearBundle(itemId: string, userId: string): Promise<void> {
  // The cost isn't set here, so the item keeps the one last worked out from its contents. Links to
  // options that were deleted when it became a bundle don't come back either.
  await runBatch([
    removeComponents(itemId),
    {
      statement: "UPDATE menu_items SET is_bundle = 0, jenis_item = 'racikan', is_dirty = 1 WHERE id = ?",
      values: [itemId],
    },
  ]);
  logBundleChange('clear_bundle', itemId, userId);
}

/** For the batch that changes an item's cost: the bundles that hold it cost something else then. */
export function bundleCostRollupStatement(childId: string): BatchStatement {
  // Place it after the statement that sets the child's cost, since it reads that cost from the
  // table. One level is enough for contents that saveBundleComponents accepted, because it refuses
  // bundles within bundles.
  return costStatement(
    'id IN (SELECT parent_item_id FROM menu_item_components WHERE child_item_id = ?)',
    childId,
  );
}

type Candidate = Pick<Tables['menu_items'], 'id' | 'name' | 'is_bundle' | 'jual_pecahan'>;

function readBundleCandidate(id: string): Promise<Candidate | null> {
  return getFirst('SELECT id, name, is_bundle, jual_pecahan FROM menu_items WHERE id = ?', [id]);
}

function assertSoldByPiece({ name, jual_pecahan }: Candidate): void {
  if (jual_pecahan === 1) {
    throw new Error(
      `"${name}" dijual per berat atau ukuran, jadi tidak bisa dijadikan paket. Matikan dulu penjualan per berat di dashboard.`,
    );
  }
}

function assertCountable(bundleId: string, components: readonly BundleComponentInput[]): void {
  if (components.length === 0) {
    throw new Error('Paket harus berisi minimal satu menu. Paket kosong akan terjual tanpa memotong stok.');
  }
  if (components.length > MAX_COMPONENTS) throw new Error(`Isi paket maksimal ${MAX_COMPONENTS} menu.`);
  // A set drops repeats, so two lines for the same item leave one id for two components, and the
  // sizes differ.
  const ids = new Set(components.map(({ child_item_id }) => child_item_id));
  if (ids.size < components.length) {
    throw new Error('Ada menu yang tercantum dua kali. Gabungkan jumlahnya jadi satu baris.');
  }
  if (ids.has(bundleId)) throw new Error('Paket tidak boleh memuat dirinya sendiri.');
  // Fractions such as 0.5 are allowed. Number.isFinite is there for Infinity, which would pass the
  // comparison with zero.
  if (!components.every(({ quantity }) => Number.isFinite(quantity) && quantity > 0)) {
    throw new Error('Jumlah tiap komponen harus lebih dari nol.');
  }
}

async function assertSingleActiveItems(components: readonly BundleComponentInput[]): Promise<void> {
  const ids = components.map(({ child_item_id }) => child_item_id);
  const rows = await query<Pick<Tables['menu_items'], 'id' | 'name' | 'is_bundle' | 'is_active'>>(
    `SELECT id, name, is_bundle, is_active FROM menu_items WHERE id IN (${marks(ids)})`,
    ids,
  );
  // The query may return rows in any order and leaves out unknown ids. Looking them up by id finds
  // the gaps and reports the first problem in the order the user gave.
  const items = new Map(rows.map((row) => [row.id, row]));
  for (const id of ids) {
    const item = items.get(id);
    if (!item) throw new Error('Salah satu komponen tidak ditemukan di daftar menu.');
    if (item.is_bundle === 1)
      throw new Error(`"${item.name}" adalah paket. Komponen paket harus menu satuan.`);
    if (item.is_active !== 1) {
      throw new Error(`"${item.name}" sudah dinonaktifkan, jadi tidak bisa dijadikan isi paket.`);
    }
  }
}

/** A bundle is sold without options: links left behind would make it unsellable. */
function becomeBundleStatements(id: string): BatchStatement[] {
  return [
    {
      statement: "UPDATE menu_items SET is_bundle = 1, jenis_item = 'paket', is_dirty = 1 WHERE id = ?",
      values: [id],
    },
    { statement: 'DELETE FROM item_modifiers WHERE item_id = ?', values: [id] },
  ];
}

function removeComponents(bundleId: string): BatchStatement {
  return { statement: 'DELETE FROM menu_item_components WHERE parent_item_id = ?', values: [bundleId] };
}

/** Whole rupiah, as the central server adds it up. */
function costStatement(which: string, id: string): BatchStatement {
  // Inside the subquery menu_items.id is the bundle being updated, as the contents go by the name
  // anak. For 1.5 of an item that costs 2333 the sum is 3499.5, stored as 3500. Without contents
  // SUM gives null, which becomes 0. The is_bundle condition keeps the cost of single products
  // from being overwritten.
  return {
    statement: `UPDATE menu_items SET is_dirty = 1, hpp = (
        SELECT ROUND(COALESCE(SUM(isi.quantity * COALESCE(anak.hpp, 0)), 0)) FROM menu_item_components AS isi
        JOIN menu_items AS anak ON anak.id = isi.child_item_id WHERE isi.parent_item_id = menu_items.id
      ) WHERE is_bundle = 1 AND ${which}`,
    values: [id],
  };
}

function logBundleChange(
  action: string,
  bundleId: string,
  userId: string,
  detail?: Record<string, unknown>,
): void {
  // Not awaited, so the caller gets its result without waiting for the log.
  void logAction({ category: 'menu', action, userId, targetId: bundleId, targetType: 'menu_item', detail });
}
