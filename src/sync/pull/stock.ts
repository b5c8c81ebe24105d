import { query } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { isGivenUp } from '@/db/refused-rows';
import { textOf } from '@/lib/parse-object';
import type { PulledColumns } from '@/sync/ground/pulled-columns';
import { MAX_IMAGE_ACTION_ATTEMPTS } from '@/sync/pictures/photo-actions';
import { productionPushFilterSql } from '@/services/stock/held-productions';
import { STOCK_DECIMALS } from '@/services/stock/stock-movement';
import { nowIso } from '@/lib/time';
import { findExistingIds } from './existing';
import { newsAmong } from './news';
import { pendingRowUnit } from '@/sync/ground/pending-texts';
import {
  tagPullStatement,
  type PulledRow,
  type PulledTables,
  type PullStatement,
} from '@/sync/ground/statement';
import { buildUpsert, ifClean } from '@/sync/ground/upsert';

const HELD_PRODUCTION_MOVE = `(gerak.reference_type = 'production' AND EXISTS (
  SELECT 1 FROM productions AS produksi WHERE produksi.id = gerak.reference_id
    AND ${productionPushFilterSql('produksi')}))`;
/** Leaves with the next run. The others stay unknown to the server for now, or for good. */
export const IS_LEAVING = `(gerak.is_dirty = 1 AND NOT ${HELD_PRODUCTION_MOVE}
  AND NOT ${isGivenUp('stock_mutations', 'gerak')})`;

/** Only the answer to what was sent got lost: the server has it. */
const HAS_COME_BACK = `(gerak.id IN (SELECT value FROM json_each(?3))
  OR EXISTS (SELECT 1 FROM tarikan_tertunda WHERE unit = '${pendingRowUnit('stock_mutations', '')}' || gerak.id))`;

/**
 * Whoever has counted on another tablet since had it in the count, though not in the figure. Counts made here stand in the
 * log. The second word on the type makes SQLite take the index without sales.
 */
const COUNTED_ELSEWHERE = `EXISTS (SELECT 1 FROM stock_mutations AS hitungan
  WHERE hitungan.type = 'opname' AND hitungan.type <> 'order_deduct' AND hitungan.created_at > gerak.created_at
    AND hitungan.reference_type = 'opname' AND +hitungan.material_id = gerak.material_id
    AND +hitungan.outlet_id = gerak.outlet_id
    AND NOT EXISTS (SELECT 1 FROM audit_log WHERE target_id = hitungan.reference_id))`;

/**
 * Movements that are still to be sent: until then the local figure stays, and changes with each movement that comes. Their
 * material is named outside, where `gerak` may be another movement.
 */
export const unsentMove = (material: string) => `(SELECT EXISTS (SELECT 1 FROM stock_mutations AS gerak
  WHERE ${IS_LEAVING} AND gerak.material_id = bahan AND gerak.type NOT IN ('order_deduct', 'order_reversal'))
  FROM (SELECT ${material} AS bahan))`;

interface LocalStock {
  material_id: string;
  id: string | null;
  /** What was moved without the server's knowledge. */
  tertahan: number;
  /** The last movement that is in it. */
  terakhir: number;
}

/**
 * What is sold while the figure waits to be written is in neither: figure, material, outlet and the last movement in it. The
 * plus makes SQLite look among the unsent ones, not through all years.
 */
const WITH_MOVES_SINCE = `(SELECT ROUND(json_extract(isi, '$[0]') + COALESCE((SELECT SUM(quantity) FROM stock_mutations
    WHERE is_dirty = 1 AND material_id = json_extract(isi, '$[1]') AND +outlet_id = json_extract(isi, '$[2]')
      AND rowid > json_extract(isi, '$[3]')), 0), ${STOCK_DECIMALS}) FROM (SELECT ? AS isi))`;

/** The server's figures, with what only this tablet knows. */
export async function outletStockStatements(
  columns: PulledColumns,
  outletId: string,
  rows: readonly PulledRow[],
  pulledMaterials: ReadonlySet<string>,
  moves: readonly PulledRow[],
  figuresCame: string,
): Promise<PullStatement[]> {
  if (rows.length === 0) return [];
  const ids = rows.map(({ material_id }) => textOf(material_id));
  const known = await findExistingIds('inventory_materials', ids);
  const stored = await query<LocalStock>(
    `SELECT bahan.value AS material_id,
       (SELECT id FROM outlet_stocks WHERE outlet_id = ?1 AND material_id = bahan.value) AS id,
       (SELECT COALESCE(SUM(gerak.quantity), 0) FROM stock_mutations AS gerak
        WHERE gerak.is_dirty = 1 AND gerak.material_id = bahan.value AND COALESCE(gerak.outlet_id, ?1) = ?1
          AND NOT ${HAS_COME_BACK} AND (${IS_LEAVING} OR NOT ${COUNTED_ELSEWHERE})) AS tertahan,
       (SELECT COALESCE(MAX(rowid), 0) FROM stock_mutations) AS terakhir
     FROM json_each(?2) AS bahan`,
    [outletId, JSON.stringify(ids), JSON.stringify(moves.map(({ id }) => id))],
  );
  const local = new Map(stored.map((row) => [row.material_id, row]));
  const figures = rows.flatMap((row): PulledRow[] => {
    const material = textOf(row.material_id);
    const { id, tertahan } = local.get(material)!;
    if (!known.has(material) && !pulledMaterials.has(material)) return [];
    const last_synced_qty = Number(row.quantity ?? 0);
    const quantity = last_synced_qty + tertahan;
    return [{ ...row, id: id ?? row.id, outlet_id: outletId, quantity, last_synced_qty }];
  });
  const news = await newsAmong(columns, 'outlet_stocks', figures);
  return news.map((row) => {
    const material = textOf(row.material_id);
    const insertCondition = {
      syarat: `NOT ${unsentMove('?')}`,
      nilai: [material],
    };
    const since = [row.quantity, material, outletId, local.get(material)!.terakhir];
    const options = {
      insertCondition,
      // Compared with the time of counts.
      overrides: { quantity: JSON.stringify(since), synced_at: figuresCame },
      columnExpressions: { quantity: WITH_MOVES_SINCE },
    };
    return tagPullStatement(buildUpsert(columns, 'outlet_stocks', row, options), 'outlet_stocks', row);
  });
}

const CHILD_TABLES = {
  satuan_konversi: {},
  resep_tambahan: { modifier_option_id: 'modifier_options' },
  resep_varian: { variant_id: 'item_variants' },
} as const;

/** Units and recipes that hang on materials, options and variants, which may come in the same answer. */
export async function materialChildStatements(
  columns: PulledColumns,
  table: keyof typeof CHILD_TABLES,
  rows: readonly PulledRow[],
  pulledIds: (table: string) => ReadonlySet<string>,
): Promise<PullStatement[]> {
  if (rows.length === 0) return [];
  const idsOf = (column: string) => rows.map((row) => textOf(row[column]));
  const materials = await findExistingIds('inventory_materials', idsOf('material_id'));
  const [parent] = Object.entries(CHILD_TABLES[table]);
  const parents = parent && (await findExistingIds(parent[1], idsOf(parent[0])));
  const pulledMaterials = pulledIds('inventory_materials');
  const pulledParents = parent && pulledIds(parent[1]);
  const complete = rows.filter((row) => {
    const material = textOf(row.material_id);
    if (!materials.has(material) && !pulledMaterials.has(material)) return false;
    const id = parent && textOf(row[parent[0]]);
    return id === undefined || parents!.has(id) || pulledParents!.has(id);
  });
  const news = await newsAmong(columns, table, complete);
  return news.map((row) => tagPullStatement(buildUpsert(columns, table, row), table, row));
}

export async function menuPhotoStatements(
  columns: PulledColumns,
  rows: readonly PulledRow[],
  pulledItems: ReadonlySet<string>,
): Promise<PullStatement[]> {
  const items = await findExistingIds(
    'menu_items',
    rows.map(({ item_id }) => textOf(item_id)),
  );
  // Until the server has heard what was chosen or removed here, it would only undo that.
  const isTold = (item: string) => ({
    syarat: `NOT EXISTS (SELECT 1 FROM gambar_antrian
      WHERE item_id = ? AND percobaan < ${MAX_IMAGE_ACTION_ATTEMPTS})`,
    nilai: [item],
  });
  const ofItems = rows.filter(
    ({ item_id }) => items.has(textOf(item_id)) || pulledItems.has(textOf(item_id)),
  );
  return (await newsAmong(columns, 'menu_images', ofItems)).map((row) => {
    const options = { insertCondition: isTold(textOf(row.item_id)) };
    return tagPullStatement(buildUpsert(columns, 'menu_images', row, options), 'menu_images', row);
  });
}

/** A recipe that somebody is changing here stays, and a bundle has none of its own. */
export async function recipeStatements(
  columns: PulledColumns,
  outletId: string,
  data: PulledTables,
  isDirty: (table: string, row: PulledRow) => boolean,
): Promise<PullStatement[]> {
  const rows = data.item_recipes ?? [];
  if (rows.length === 0) return [];
  const items = new Map((data.menu_items ?? []).map((item) => [textOf(item.id), item]));
  const pulledMaterials = new Set((data.inventory_materials ?? []).map(({ id }) => textOf(id)));
  const stored = await query<{ id: string; is_bundle: number }>(
    'SELECT id, is_bundle FROM menu_items WHERE id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(rows.map(({ item_id }) => item_id))],
  );
  const local = new Map(stored.map(({ id, is_bundle }) => [id, is_bundle === 1]));
  const materials = await findExistingIds(
    'inventory_materials',
    rows.map(({ material_id }) => textOf(material_id)),
  );
  const isBundle = (id: string) => {
    const item = items.get(id);
    return item && !isDirty('menu_items', item) ? Boolean(Number(item.is_bundle ?? 0)) : local.get(id);
  };
  const recipes = rows.flatMap(({ created_at: _created, updated_at: _updated, ...row }): PulledRow[] => {
    const [item, material] = [textOf(row.item_id), textOf(row.material_id)];
    const hasParents =
      (items.has(item) || local.has(item)) && (materials.has(material) || pulledMaterials.has(material));
    return hasParents && !isBundle(item) ? [{ ...row, outlet_id: outletId, dicabut: 0 }] : [];
  });
  const now = nowIso();
  return (await newsAmong(columns, 'item_recipes', recipes)).map((row) => {
    const built = buildUpsert(columns, 'item_recipes', row, {
      overrides: { created_at: now, updated_at: now },
      // Of a dish and its material there is one: what this tablet says of them counts until the owner has decided.
      insertCondition: {
        syarat: `NOT EXISTS (SELECT 1 FROM item_recipes AS sini WHERE item_id = ? AND material_id = ?
          AND (is_dirty = 1 OR id <> ? AND EXISTS (SELECT 1 FROM usulan_tertunda
            WHERE tabel = 'item_recipes' AND baris_id = sini.id AND status = 'menunggu')))`,
        nilai: [textOf(row.item_id), textOf(row.material_id), textOf(row.id)],
      },
      updateCondition: ifClean('item_recipes'),
    });
    return tagPullStatement(built, 'item_recipes', row);
  });
}

/** Productions that use anything else wait for the owner's approval of it. */
export function knownMaterialsStatements(materials: readonly PulledRow[] | undefined): BatchStatement[] {
  if (!materials) return [];
  return [
    {
      statement: `UPDATE inventory_materials
        SET dikenal_pusat = CASE WHEN id IN (SELECT value FROM json_each(?)) THEN 1 ELSE 0 END
        WHERE dikenal_pusat IS NOT CASE WHEN id IN (SELECT value FROM json_each(?)) THEN 1 ELSE 0 END`,
      values: [ids(materials), ids(materials)],
    },
  ];
}

function ids(rows: readonly PulledRow[]): string {
  return JSON.stringify(rows.map(({ id }) => id));
}
