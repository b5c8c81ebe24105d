/*
 * Reads an outlet's production batches for a period: the list, the totals, the items of a batch
 * and how far each batch has got on its way to the central server. The query option builders only
 * pair a cache key with one of the reading functions. `IN_PERIOD` and `STATUS` are shared SQL
 * pieces, so that list, totals and statuses cover the same period, and the status of a batch is
 * decided alike for many and for one. `getBatchSyncStatus` adds the reason a batch is held.
 */
import { queryOptions } from '@tanstack/react-query';
import { getFirst, query, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { productionPushFilterSql } from './held-productions';

/**
 * The added names are null where the output material isn't found, or where nobody has cancelled
 * the batch.
 */
export type ProductionBatchRow = Tables['productions'] & {
  output_material_name: string | null;
  output_unit: string | null;
  voided_by_name: string | null;
};

export type BatchItemRow = Tables['production_items'] & { material_name: string; unit: string };

/** `tertahan`: what keeps it from the central server is not the network. */
export type BatchStatus = 'batal' | 'di_pusat' | 'tertahan' | 'antre';
export interface BatchSyncStatus {
  /**
   * The reason is filled only for `tertahan`; each other status comes with null.
   */
  status: BatchStatus;
  /** Why it is held. */
  alasan: string | null;
}

export const BATCH_NOT_FOUND = 'Batch produksi tidak ditemukan.';

/**
 * Spread straight into the bound values, so the order must match the three placeholders of
 * `IN_PERIOD`. Both dates are included.
 */
type Period = readonly [outletId: string, from: string, to: string];

/**
 * Expects the table under the alias `produksi`. It lets cancelled batches through; who doesn't
 * want them must exclude them.
 */
const IN_PERIOD = 'produksi.outlet_id = ? AND produksi.production_date BETWEEN ? AND ?';
/**
 * The first match wins. A cancelled batch is `batal` even if that change hasn't been sent, and a
 * missing `is_dirty` counts as sent. Only unsent batches are tested for being held; the rest wait
 * in the queue.
 */
const STATUS = `CASE WHEN produksi.voided_at IS NOT NULL THEN 'batal'
  WHEN COALESCE(produksi.is_dirty, 0) = 0 THEN 'di_pusat'
  WHEN ${productionPushFilterSql('produksi')} THEN 'tertahan' ELSE 'antre' END`;

export const productionsQuery = (...period: Period) =>
  queryOptions({
    queryKey: ['productions', ...period],
    queryFn: () => listProductionBatches(...period),
    enabled: period[0] !== '',
  });

export const productionSummaryQuery = (...period: Period) =>
  queryOptions({
    queryKey: ['production-summary', ...period],
    queryFn: () => summarizeProduction(...period),
    enabled: period[0] !== '',
  });

export const productionStatusesQuery = (...period: Period) =>
  queryOptions({
    queryKey: ['production-status', ...period],
    queryFn: () => mapBatchSyncStatuses(...period),
    enabled: period[0] !== '',
  });

/**
 * Shares the first part of its key with `productionStatusesQuery`, so invalidating
 * `production-status` refreshes both; `satu` keeps a batch id apart from an outlet id.
 */
export const batchStatusQuery = (id: string) =>
  queryOptions({
    queryKey: ['production-status', 'satu', id],
    queryFn: () => getBatchSyncStatus(id),
  });

export const batchItemsQuery = (id: string) =>
  queryOptions({
    queryKey: ['production-items', id],
    queryFn: () => listBatchItems(id),
  });

/** The newest first, those that were cancelled too. */
export function listProductionBatches(...period: Period): Promise<ProductionBatchRow[]> {
  return query(
    `SELECT produksi.*, bahan.name AS output_material_name, bahan.unit AS output_unit,
       users.name AS voided_by_name
     FROM productions AS produksi
     LEFT JOIN inventory_materials AS bahan ON bahan.id = produksi.output_material_id
     LEFT JOIN users ON users.id = produksi.voided_by
     WHERE ${IN_PERIOD} ORDER BY produksi.production_date DESC, produksi.created_at DESC`,
    period,
  );
}

/** Without the cancelled ones. */
export async function summarizeProduction(
  ...period: Period
): Promise<{ batch_count: number; total_cost: number }> {
  const sums = await getFirst<{ batch_count: number; total_cost: number }>(
    `SELECT COUNT(*) AS batch_count, COALESCE(SUM(total_cost), 0) AS total_cost
     FROM productions AS produksi WHERE ${IN_PERIOD} AND voided_at IS NULL`,
    period,
  );
  // A row is certain: an aggregate without GROUP BY returns one even if no batch matches, with a
  // count of 0 and, through COALESCE, a cost of 0.
  return sums!;
}

/**
 * The costliest items first. An item whose material isn't found is left out, which is why its name
 * and unit are never null.
 */
export function listBatchItems(id: string): Promise<BatchItemRow[]> {
  return query(
    `SELECT baris.*, bahan.name AS material_name, bahan.unit FROM production_items AS baris
     JOIN inventory_materials AS bahan ON bahan.id = baris.material_id
     WHERE baris.production_id = ? ORDER BY baris.subtotal DESC, baris.rowid`,
    [id],
  );
}

/**
 * Has an entry for each batch of the period, the cancelled ones included.
 */
export async function mapBatchSyncStatuses(...period: Period): Promise<Map<string, BatchStatus>> {
  const rows = await query<{ id: string; status: BatchStatus }>(
    `SELECT produksi.id, ${STATUS} AS status FROM productions AS produksi WHERE ${IN_PERIOD}`,
    period,
  );
  return new Map(rows.map(({ id, status }) => [id, status]));
}

export async function getBatchSyncStatus(id: string, read: Query = query): Promise<BatchSyncStatus> {
  // `?1` appears twice in the second query, so one bound id serves for both the ingredients and
  // the output material.
  const [[batch], unknown] = await Promise.all([
    read<{ status: BatchStatus; alasan: string | null }>(
      `SELECT ${STATUS} AS status, (SELECT alasan FROM tolakan_baris
         WHERE tabel = 'productions' AND baris_id = produksi.id) AS alasan
       FROM productions AS produksi WHERE produksi.id = ?`,
      [id],
    ),
    read<{ name: string }>(
      `SELECT name FROM inventory_materials AS bahan WHERE dikenal_pusat = 0 AND (
         id IN (SELECT material_id FROM production_items WHERE production_id = ?1)
         OR id = (SELECT output_material_id FROM productions WHERE id = ?1)) ORDER BY name`,
      [id],
    ),
  ]);
  if (!batch) throw new Error(BATCH_NOT_FOUND);
  const { status, alasan } = batch;
  // A stored rejection is ignored unless the batch is held now.
  if (status !== 'tertahan') return { status, alasan: null };
  // Unknown materials are named in preference to the server's own reason. That reason is used only
  // when each material is known, with a fallback text if it is empty or missing.
  if (unknown.length === 0) {
    return { status, alasan: `Pusat menolak batch ini: ${alasan || 'tanpa keterangan'}.` };
  }
  const names = unknown.map(({ name }) => name).join(', ');
  return {
    status,
    alasan: `Bahan ${names} belum ada di pusat. Biasanya karena bahan itu dibuat di tablet dan masih menunggu persetujuan owner di dasbor. Batch ini terkirim sendiri begitu bahannya disetujui.`,
  };
}
