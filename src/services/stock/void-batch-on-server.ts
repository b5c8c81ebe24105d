/*
 * Cancels a batch through the central server and then repeats the result in the local database.
 * The request goes out only after the right, the reason and the connection have been checked, and
 * until the server agrees nothing is written here. From the answer, applyServerBatchVoid takes the
 * server's own movements, leaves out those already stored, and writes the rest together with the
 * changed stock and the voided batch. A failure in that last part is only logged, because the
 * server's decision stands.
 */
import { writeChecked } from '@/db/checked-change';
import type { Query } from '@/db/database';
import { insertQuietly } from '@/db/statements';
import { messageOf } from '@/lib/message-of';
import { recordOf, textOf } from '@/lib/parse-object';
import { picuSinkronSegera } from '@/lib/sync-request';
import { nowIso } from '@/lib/time';
import { assertCanCancelBatch } from '@/services/accounts/rights/goods';
import { askServer, serverRefusalText, type Refused } from '@/services/central/ask-server';
import { sambunganPusat, syncTersambung } from '@/services/central/server-connection';
import {
  afterBatchVoid,
  loadBatchHead,
  StokMinusBatalError,
  validateBatchCancelReason,
  voidedBatchStatements,
  type BatchCancelRequest,
} from './batch-void';
import { stockChangeStatements } from './stock-movement';

export const PESAN_BATCH_HANYA_DI_PUSAT =
  'Perangkat ini belum tersambung ke pusat. Batch yang sudah ada di pusat hanya bisa dibatalkan di pusat.';

const ANSWER_MS = 30_000;

/** Cancels a batch that the central server has, and stores here what it did. */
export async function voidBatchOnServer(request: BatchCancelRequest): Promise<void> {
  const { productionId, userId, paksa } = request;
  await assertCanCancelBatch(userId);
  const alasan = validateBatchCancelReason(request.alasan);
  if (!(await sambunganPusat(true))) throw new Error(PESAN_BATCH_HANYA_DI_PUSAT);
  if (!(await syncTersambung())) {
    throw new Error(
      'Perangkat dalam mode offline. Batch yang sudah ada di pusat hanya bisa dibatalkan saat tersambung.',
    );
  }
  // The id is encoded so that it stays a single segment of the path, whatever characters it holds.
  const answer = await askServer({
    path: `/api/v1/mobile/sync/produksi/${encodeURIComponent(productionId)}/batal`,
    method: 'POST',
    body: { alasan, paksa, user_id: userId },
    withEmptiedCount: true,
    limitMs: ANSWER_MS,
  });
  // Nothing has been stored at this point, so both kinds of failure leave the local batch as it
  // was.
  if (answer.kind === 'unreachable') {
    throw new Error(
      'Pusat tidak terjangkau. Batch yang sudah ada di pusat hanya bisa dibatalkan saat tersambung; coba lagi sebentar.',
      { cause: answer.error },
    );
  }
  if (answer.kind === 'refused') throw refusalOf(answer);
  // The batch is cancelled by now: what can't be stored here comes with the next pull.
  await applyServerBatchVoid(productionId, userId, answer.data ?? answer.reply).catch((error: unknown) =>
    console.warn('[stok] pembatalan produksi dari pusat belum tersimpan:', messageOf(error)),
  );
  // Reached even when storing has failed above, as the catch only warns: for the user the batch is
  // cancelled either way.
  afterBatchVoid(request, 'pusat', alasan);
  picuSinkronSegera();
}

/** The answer holds the cancelled batch and what the server has moved back. */
export async function applyServerBatchVoid(
  productionId: string,
  userId: string,
  answer: unknown,
): Promise<void> {
  const { produksi, mutasi } = recordOf(answer);
  // A movement without an id could not be recognised when it comes again, and one without a
  // material could not be booked, so both are dropped.
  const moves = listOf(mutasi).filter(({ id, material_id }) => textOf(id) && textOf(material_id));
  const ids = JSON.stringify(moves.map(({ id }) => id));
  await writeChecked(
    (read) => readFacts(read, productionId, ids, JSON.stringify(moves.map((move) => move.material_id))),
    ({ head, stored, materials }) => {
      const now = nowIso();
      // Stock changes along with each movement, so one that is already stored must not be booked
      // again. If the server names m1 and m2 and a pull has brought m1, only m2 is written.
      // Movements of materials that this tablet doesn't have are left out as well.
      const fresh = moves.filter(
        ({ id, material_id }) => !stored.has(textOf(id)) && materials.has(textOf(material_id)),
      );
      // Time and reason are taken from the server's batch; without them the time is now and the
      // reason null.
      const { voided_at: voidedAt, void_reason: reason } = recordOf(produksi);
      return {
        // A pull may bring the same movements at any moment.
        obstacles: fresh.map(({ id }) => ({
          condition: 'EXISTS (SELECT 1 FROM stock_mutations WHERE id = ?)',
          values: [textOf(id)],
        })),
        statements: [
          ...fresh.flatMap((move) => {
            const materialId = textOf(move.material_id);
            // The server's quantity already has the sign of the reversal and is added as it
            // stands. What is missing or not a number counts as 0 and leaves the stock unchanged.
            const quantity = Number(move.quantity) || 0;
            return [
              insertQuietly('stock_mutations', {
                id: textOf(move.id),
                outlet_id: head.outlet_id,
                material_id: materialId,
                type: 'production_void',
                quantity,
                notes: textOf(move.notes) || null,
                reference_id: productionId,
                reference_type: 'production',
                created_at: textOf(move.created_at) || now,
                created_by: userId,
                synced_at: now,
                is_dirty: 0,
              }),
              ...stockChangeStatements(head.outlet_id, materialId, quantity),
            ];
          }),
          ...voidedBatchStatements(head, {
            voided_at: textOf(voidedAt) || now,
            voided_by: userId,
            void_reason: textOf(reason) || null,
          }),
        ],
        result: undefined,
      };
    },
  );
}

/**
 * Both lists come as JSON arrays in one parameter each, which json_each unfolds into rows. The SQL
 * therefore stays the same for any number of ids, and an empty array simply finds nothing.
 */
async function readFacts(read: Query, productionId: string, moves: string, materials: string) {
  const idsIn = async (table: string, ids: string) => {
    // The table name becomes part of the SQL text, so it must be a fixed name as in the two calls
    // below, never a value from the answer.
    const sql = `SELECT id FROM ${table} WHERE id IN (SELECT value FROM json_each(?))`;
    return new Set((await read<{ id: string }>(sql, [ids])).map(({ id }) => id));
  };
  const [head, stored, known] = await Promise.all([
    loadBatchHead(productionId, read),
    idsIn('stock_mutations', moves),
    idsIn('inventory_materials', materials),
  ]);
  return { head, stored, materials: known };
}

function refusalOf(answer: Refused): Error {
  // Only a 409 is read as a shortage of stock, which the caller can tell apart by its error class;
  // any other status becomes a plain error with the server's text.
  if (answer.status !== 409) return new Error(serverRefusalText(answer));
  const short = listOf(recordOf(answer.reply.data).stok_minus);
  return new StokMinusBatalError(
    answer.message || 'Hasil batch ini sudah terpakai.',
    short.map(({ nama, satuan, stok, sesudah }) => ({
      nama: textOf(nama),
      satuan: textOf(satuan),
      stok: Number(stok),
      sesudah: Number(sesudah),
    })),
  );
}

/**
 * Anything but an array counts as an empty list, so an answer without movements still voids the
 * batch.
 */
function listOf(value: unknown): Record<string, unknown>[] {
  return Array.isArray(value) ? value.map(recordOf) : [];
}
