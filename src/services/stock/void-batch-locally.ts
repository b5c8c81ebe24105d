/*
 * Cancels a production batch on the tablet alone, without asking the central server. The right to
 * cancel and the reason are checked first; then readFacts collects the batch, its sync state and
 * the net movement of each material, and decide turns these into either an error or the list of
 * statements to write. The SQL condition in ONLY_HERE serves both as a fact that decide judges and
 * as an obstacle handed to writeChecked with the statements. The follow-up in afterBatchVoid comes
 * last, once the write has gone through.
 */
import { writeChecked } from '@/db/checked-change';
import type { BatchStatement, Query } from '@/db/database';
import { insertQuietly } from '@/db/statements';
import { formatQtyUnit } from '@/lib/money/quantity';
import { sinkronSedangBerjalan } from '@/lib/sync-request';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { assertCanCancelBatch } from '@/services/accounts/rights/goods';
import {
  afterBatchVoid,
  loadBatchHead,
  StokMinusBatalError,
  validateBatchCancelReason,
  voidedBatchStatements,
  type BatchCancelRequest,
} from './batch-void';
import { productionPushFilterSql } from './held-productions';
import { getBatchSyncStatus } from './production-history';
import { stockChangeStatements } from './stock-movement';

/**
 * The central server has never seen the batch and won't: what holds it back lasts, or the tablet has no server
 * any more.
 */
const ONLY_HERE = `EXISTS (SELECT 1 FROM productions AS produksi WHERE produksi.id = ?
  AND produksi.is_dirty = 1 AND produksi.voided_at IS NULL AND (${productionPushFilterSql('produksi')}
    OR produksi.synced_at IS NULL AND NOT EXISTS (
      SELECT 1 FROM app_settings WHERE key = 'sync_server_ready' AND value = '1')))`;
/**
 * Numbered as ?1 because one statement below uses the batch id three times while its values hold
 * it once. The reversals written here have the type production_void, so they never match.
 */
const MOVED_BY_IT = `reference_type = 'production' AND reference_id = ?1
  AND type IN ('production_out', 'production_in')`;
/**
 * Sums of fractions leave tiny remainders: 0.1 + 0.2 - 0.3 gives about 5.6e-17, which has to count
 * as nothing moved.
 */
const TOLERANCE = 1e-9;

/**
 * One material with the sum of the batch's movements that have not been synced, next to the stock
 * it has now.
 */
interface Moved {
  id: string;
  name: string;
  unit: string;
  /** By the batch as a whole; what it made is above zero. */
  quantity: number;
  /**
   * Zero when the outlet has no stock row for the material.
   */
  stock: number;
}

/** Takes back what the batch has moved, and keeps it from ever being sent. */
export async function voidBatchLocally(request: BatchCancelRequest): Promise<void> {
  const { productionId } = request;
  await assertCanCancelBatch(request.userId);
  const alasan = validateBatchCancelReason(request.alasan);
  await writeChecked(
    (read) => readFacts(read, productionId),
    (facts) => ({
      obstacles: [{ condition: `NOT ${ONLY_HERE}`, values: [productionId] }],
      statements: decide(facts, { ...request, alasan }),
      result: undefined,
    }),
  );
  afterBatchVoid(request, 'perangkat', alasan);
}

/** Whether a batch can be cancelled without the central server. */
export async function isBatchOnlyHere(id: string, read: Query): Promise<boolean> {
  return (await read(`SELECT 1 WHERE ${ONLY_HERE}`, [id])).length > 0;
}

type Facts = Awaited<ReturnType<typeof readFacts>>;

async function readFacts(read: Query, id: string) {
  // A batch that has moved nothing still yields a head and a status; moved is then empty and no
  // reversals are written.
  const [{ status }, isOnlyHere, head, moved] = await Promise.all([
    getBatchSyncStatus(id, read),
    isBatchOnlyHere(id, read),
    loadBatchHead(id, read),
    // What the server has taken in stays moved: it counts there too.
    read<Moved>(
      `SELECT bahan.id, bahan.name, bahan.unit, gerak.quantity, COALESCE(stok.quantity, 0) AS stock
       FROM (SELECT outlet_id, material_id, SUM(quantity) AS quantity FROM stock_mutations
         WHERE ${MOVED_BY_IT} AND synced_at IS NULL GROUP BY outlet_id, material_id) AS gerak
       JOIN inventory_materials AS bahan ON bahan.id = gerak.material_id
       LEFT JOIN outlet_stocks AS stok ON stok.material_id = bahan.id AND stok.outlet_id = gerak.outlet_id`,
      [id],
    ),
  ]);
  return { status, isOnlyHere, head, moved };
}

function decide(
  { status, isOnlyHere, head, moved }: Facts,
  { userId, alasan, paksa }: BatchCancelRequest,
): BatchStatement[] {
  // Comes before the next check because a batch with voided_at set also fails ONLY_HERE, and would
  // then be reported as one that the server knows.
  if (status === 'batal') throw new Error('Batch ini sudah dibatalkan.');
  if (!isOnlyHere) {
    throw new Error('Batch ini dikenal pusat atau masih akan dikirim. Pembatalannya harus dicatat di pusat.');
  }
  // A run that has collected the batch would deliver it after all.
  if (sinkronSedangBerjalan()) {
    throw new Error('Sinkron sedang berjalan. Tunggu sebentar lalu coba lagi.');
  }
  // With paksa the stock may go below zero; the checks above hold all the same.
  if (!paksa) refuseShortage(moved);
  const { id, outlet_id: outletId } = head;
  const now = nowIso();
  // Each reversal is the negated sum: a batch that took 2 of one material (-2) and made 10 of
  // another (+10) writes +2 and -10, both to the movements and to the stock. The reversals start
  // with is_dirty 0 and the original movements are set to 0 too, so neither side is left marked as
  // waiting to be sent.
  return [
    ...moved
      .filter(({ quantity }) => Math.abs(quantity) >= TOLERANCE)
      .flatMap((material) => [
        insertQuietly('stock_mutations', {
          id: newId(),
          outlet_id: outletId,
          material_id: material.id,
          type: 'production_void',
          quantity: -material.quantity,
          notes: `Batal produksi: ${alasan}`,
          reference_id: id,
          reference_type: 'production',
          created_at: now,
          created_by: userId,
          is_dirty: 0,
        }),
        ...stockChangeStatements(outletId, material.id, -material.quantity),
      ]),
    {
      statement: `DELETE FROM tolakan_baris WHERE baris_id = ?1
        OR baris_id IN (SELECT id FROM production_items WHERE production_id = ?1)
        OR baris_id IN (SELECT id FROM stock_mutations WHERE ${MOVED_BY_IT})`,
      values: [id],
    },
    { statement: `UPDATE stock_mutations SET is_dirty = 0 WHERE ${MOVED_BY_IT}`, values: [id] },
    ...voidedBatchStatements(head, { voided_at: now, voided_by: userId, void_reason: alasan }),
  ];
}

function refuseShortage(moved: readonly Moved[]): void {
  // Only what the batch made can run short, since used materials come back. With 10 made and 4
  // left, 4 - 10 = -6 is refused; with 10 left the result is 0 and passes.
  const short = moved
    .filter(({ quantity, stock }) => quantity > 0 && stock - quantity < -TOLERANCE)
    .map(({ name, unit, quantity, stock }) => ({
      nama: name,
      satuan: unit,
      stok: stock,
      sesudah: stock - quantity,
    }));
  if (short.length === 0) return;
  const told = short.map(
    ({ nama, satuan, stok, sesudah }) =>
      `${nama} tinggal ${formatQtyUnit(stok, satuan)} dan akan menjadi ${formatQtyUnit(sesudah, satuan)}`,
  );
  // The list goes along with the text, so that a caller can show the materials and ask whether to
  // cancel anyway.
  throw new StokMinusBatalError(
    `Hasil batch ini sudah terpakai: ${told.join('; ')}. Batalkan tetap bila memang itu yang terjadi.`,
    short,
  );
}
