/*
 * Moves the stock of an order and keeps a note, per order and kind, of whether that has happened.
 * A request passes through `runPosting`, which lines up the postings of one order, to `post`,
 * which works out the movements and writes them together with the done mark. A deduction is
 * computed from what was sold, a reversal mirrors the recorded movements, and a partial return is
 * computed from recipes but capped by those movements. What fails is noted in
 * `inventory_postings`, from where `retryPendingPostings` takes it up again. A deduction has to be
 * finished before anything can be given back.
 */
import { queryOptions } from '@tanstack/react-query';
import { resolveOutletId } from '@/db/current-outlet';
import { writeChecked } from '@/db/checked-change';
import { query, runBatch, type BatchStatement, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { marks } from '@/db/statements';
import { createSequences } from '@/lib/one-at-a-time';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { expandOrderLinesForStock, type StockItemLine } from '@/services/menu/sold-bundles';
import { refreshLowStockAlertCount } from './low-stock';
import { readPaymentGoods, returnIdOf } from './payment-goods';
import { computeModifierRecipeNeeds, computeRecipeNeeds, isRecipeFeatureEnabled, sumNeeds } from './recipes';
import { stockMovementStatements } from './stock-movement';

/**
 * Followed by the refund's id, so that each partial return of an order gets its own row under the
 * unique pair of order and kind. The prefix is stored in the database; postings saved with another
 * one would be treated as full reversals.
 */
const RETUR_POSTING_PREFIX = 'retur:';
/**
 * Below this a remainder is floating-point noise: 0.1 + 0.2 - 0.3 leaves about 5.6e-17, which must
 * not become a movement.
 */
const TOLERANCE = 1e-9;

export interface PostingRequest {
  orderId: string;
  outletId: string;
  /** "deduct", "reversal", or of a partial return `jenisPostingRetur`. */
  kind: string;
  /**
   * Read for a deduction only. If missing or empty, nothing is moved; if given, the order's own
   * lines still take precedence over it.
   */
  items?: readonly { item_id: string; quantity: number }[];
  userId: string;
}

/**
 * The order number is null where the posting's order isn't in this database.
 */
export type OutstandingPosting = Tables['inventory_postings'] & { local_order_number: string | null };

export const outstandingPostingsQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['inventory-postings', outletId],
    queryFn: () => listOutstandingPostings(outletId),
    enabled: outletId !== '',
  });

const POSTING_KIND_LABELS: Partial<Record<string, string>> = {
  deduct: 'Potong stok penjualan',
  reversal: 'Kembalikan stok (batal/refund)',
};

/**
 * The prefix is tested first because such a kind ends in a refund's id and can't be looked up. A
 * kind without a label is shown as it is.
 */
export function postingKindLabel(kind: string): string {
  if (kind.startsWith(RETUR_POSTING_PREFIX)) return 'Kembalikan stok retur sebagian';
  return POSTING_KIND_LABELS[kind] ?? kind;
}

export function jenisPostingRetur(refundId: string): string {
  return RETUR_POSTING_PREFIX + refundId;
}

/**
 * Belongs into the order's own batch: it remembers that stock is still to be moved. Of an order that was undone before,
 * another payment stands by now.
 */
export function pendingPostingStatement(orderId: string, outletId: string, kind: string): BatchStatement {
  // On conflict only a done posting goes back to pending. One that is pending or failed keeps its
  // status, and attempts, last error and creation time are kept in each case, so adding this
  // statement again does no harm.
  const now = nowIso();
  return {
    statement: `INSERT INTO inventory_postings
      (id, order_id, outlet_id, kind, status, attempts, created_at, updated_at)
      VALUES (?, ?, ?, ?, 'pending', 0, ?, ?)
      ON CONFLICT (order_id, kind) DO UPDATE SET status = 'pending' WHERE status = 'done'`,
    values: [newId(), orderId, outletId, kind, now, now],
  };
}

const inSequence = createSequences();

/**
 * Moves the order's stock, once. It never fails its caller: the sale stands, and what could not be
 * moved waits for the retry. Postings of one order run one after the other.
 */
export function runPosting(request: PostingRequest): Promise<boolean> {
  return inSequence([request.orderId], () => post(request));
}

export async function retryPendingPostings(
  userId: string,
  outletId: string | null = null,
): Promise<{ ok: number; gagal: number }> {
  const counts = { ok: 0, gagal: 0 };
  // One after the other, oldest first, so an order's deduction normally precedes its reversal. A
  // posting that was finished since the list was read counts as ok.
  for (const posting of await listOutstandingPostings(outletId)) {
    const { order_id: orderId, outlet_id, kind } = posting;
    const items = kind === 'deduct' ? await soldLines(orderId) : [];
    const isDone = await runPosting({ orderId, outletId: outlet_id, kind, items, userId });
    counts[isDone ? 'ok' : 'gagal'] += 1;
  }
  return counts;
}

/**
 * Without an outlet it lists those of all outlets. The id is bound twice, once for the null test
 * and once for the comparison; `rowid` settles equal creation times.
 */
export function listOutstandingPostings(outletId: string | null = null): Promise<OutstandingPosting[]> {
  return query(
    `SELECT posting.*, orders.local_order_number FROM inventory_postings AS posting
     LEFT JOIN orders ON orders.id = posting.order_id
     WHERE posting.status IN ('pending', 'failed') AND (? IS NULL OR posting.outlet_id = ?)
     ORDER BY posting.created_at, posting.rowid`,
    [outletId, outletId],
  );
}

/**
 * Resolves to true when the posting is done, also if it was done before or had nothing to move,
 * and to false when it failed. Call it only from within the order's sequence.
 */
async function post(asked: PostingRequest): Promise<boolean> {
  const { orderId, kind } = asked;
  try {
    const request = { ...asked, outletId: await resolveOutletId(asked.outletId) };
    // What was never taken can't be given back: an unfinished deduction comes first.
    if (kind !== 'deduct') await finishDeduction(request);
    // `readMovements` distinguishes null from an empty list. Null means already done, and nothing
    // is written; an empty list is truthy, so the posting is still marked done, only without
    // movements. The pending statement comes first because `doneStatement` is an update and needs
    // a row, which a reversal may not have yet.
    const hasMoved = await writeChecked(
      (read) => readMovements(read, request),
      (movements) => ({
        statements: movements && [
          pendingPostingStatement(orderId, request.outletId, kind),
          ...movements,
          doneStatement(orderId, kind),
        ],
        result: movements !== null && movements.length > 0,
      }),
    );
    // Not awaited: the posting's result doesn't depend on the alert count.
    if (hasMoved) void refreshLowStockAlertCount();
    return true;
  } catch (error) {
    // Takes `asked`, since `request` doesn't exist if resolving the outlet was what failed.
    await markPostingFailed(asked, error);
    return false;
  }
}

async function finishDeduction(request: PostingRequest): Promise<void> {
  const status = await readStatus(query, request.orderId, 'deduct');
  // No row means that this database knows of no deduction to wait for; `reversalStatements` and
  // `returnStatements` then go by the recorded movements.
  if (status === null || status === 'done') return;
  const deduction = { ...request, kind: 'deduct', items: await soldLines(request.orderId) };
  // Calls `post` and not `runPosting`: the order's sequence is already held here, and queueing
  // behind itself would never end. The error makes the caller's own posting fail too, so it is
  // retried later.
  if (!(await post(deduction))) throw new Error('Pengurangan stok order ini belum selesai.');
}

/** What is still to be moved; null once all has been. */
async function readMovements(read: Query, request: PostingRequest): Promise<BatchStatement[] | null> {
  const { orderId, kind } = request;
  if ((await readStatus(read, orderId, kind)) === 'done') return null;
  if (kind === 'deduct') return deductionStatements(read, request);
  return kind.startsWith(RETUR_POSTING_PREFIX)
    ? returnStatements(read, request, kind.slice(RETUR_POSTING_PREFIX.length))
    : reversalStatements(read, request);
}

async function deductionStatements(read: Query, request: PostingRequest): Promise<BatchStatement[]> {
  const { orderId, items = [] } = request;
  if (items.length === 0) return [];
  const [{ taken: earlier, newMovementId }, live, withRecipes] = await Promise.all([
    readPaymentGoods(read, orderId),
    expandOrderLinesForStock(orderId, undefined, read),
    isRecipeFeatureEnabled(read),
  ]);
  // The goods are already out although the posting isn't done. Returning no movements lets it be
  // marked done without taking them twice.
  if (earlier.length > 0) return [];
  // The order's stored lines win; the items of the request, which know no variant, only stand in
  // when there are none.
  const sold = live.length > 0 ? live : items.map((item) => ({ ...item, variant_id: null }));
  // With recipes switched off, chosen options are skipped altogether and only lines of goods
  // remain.
  const needs = withRecipes
    ? await Promise.all([
        computeRecipeNeeds(sold, read),
        computeModifierRecipeNeeds(orderId, undefined, read),
      ])
    : [await computeRecipeNeeds(await filterBarangLines(read, sold), read)];
  const notes = `Auto deduct dari order ${orderId}`;
  // Needs are not summed per material: two lines of the same item give two movements, each with
  // its own id.
  return needs
    .flat()
    .flatMap(({ material_id, needed }) =>
      movementStatements(request, newMovementId(), material_id, -needed, 'order_deduct', notes),
    );
}

/** Mirrors what was taken, whatever the recipes say today. */
async function reversalStatements(read: Query, request: PostingRequest): Promise<BatchStatement[]> {
  const { orderId } = request;
  const { taken, returned } = await readPaymentGoods(read, orderId);
  if (taken.length === 0) return [];
  // Partial returns count here too, as `returnStatements` subtracts the same list. The check rests
  // on movements, so it holds even where the posting's row is gone.
  if (returned.length > 0) {
    throw new Error('Stok order ini sudah pernah di-reverse.');
  }
  const notes = `Reversal stok dari order ${orderId}`;
  // One movement back for each one taken, with an id derived from it. Quantities taken are
  // negative, hence `Math.abs`.
  return taken.flatMap((move) =>
    movementStatements(
      request,
      returnIdOf(move),
      move.material_id,
      Math.abs(move.quantity),
      'order_reversal',
      notes,
    ),
  );
}

/** Never gives back more than the order took. */
async function returnStatements(
  read: Query,
  request: PostingRequest,
  refundId: string,
): Promise<BatchStatement[]> {
  const { orderId } = request;
  const returned = await read<{ id: string; quantity: number }>(
    'SELECT order_item_id AS id, quantity FROM refund_items WHERE refund_id = ?',
    [refundId],
  );
  const portions = new Map(returned.map(({ id, quantity }) => [id, quantity]));
  if (portions.size === 0) return [];
  // Summed per material, because each need is compared with the full remainder below; two needs
  // for one material could otherwise both claim it. Whether recipes are switched on isn't asked:
  // the cap removes what was never taken.
  const needs = sumNeeds([
    ...(await computeRecipeNeeds(await expandOrderLinesForStock(orderId, portions, read), read)),
    ...(await computeModifierRecipeNeeds(orderId, portions, read)),
  ]);
  const { taken, returned: earlier, returnIdOf: idOf } = await readPaymentGoods(read, orderId);
  const out = new Map<string, number>();
  // Taken below zero, given back above it.
  for (const { material_id, quantity } of [...taken, ...earlier]) {
    // Turns the signs round into what is still out: -0.9 taken and 0.3 given back leave 0.9 - 0.3
    // = 0.6.
    out.set(material_id, (out.get(material_id) ?? 0) - quantity);
  }
  const notes = `Retur sebagian ${refundId} dari order ${orderId}`;
  return needs.flatMap(({ material_id, needed }) => {
    // A need of 14 with 0.6 still out gives back 0.6; a material the order never took has no entry
    // and gives back nothing.
    const back = Math.min(needed, out.get(material_id) ?? 0);
    return back > TOLERANCE
      ? movementStatements(request, idOf(refundId, material_id), material_id, back, 'order_reversal', notes)
      : [];
  });
}

function movementStatements(
  { orderId, outletId, userId }: PostingRequest,
  id: string,
  materialId: string,
  quantity: number,
  type: 'order_deduct' | 'order_reversal',
  notes: string,
): BatchStatement[] {
  // The sign of `quantity` is the caller's task: negative for a deduction, positive for goods
  // coming back.
  const reference = { id: orderId, type: type === 'order_deduct' ? 'order' : 'order_reversal' };
  return stockMovementStatements({ id, outletId, materialId, type, quantity, notes, userId, reference });
}

/** Only goods, which are counted also where recipes are switched off. */
async function filterBarangLines(read: Query, lines: readonly StockItemLine[]): Promise<StockItemLine[]> {
  const ids = [...new Set(lines.map((line) => line.item_id))];
  const goods = await read<{ id: string }>(
    `SELECT id FROM menu_items WHERE jenis_item = 'barang' AND id IN (${marks(ids)})`,
    ids,
  );
  const goodsIds = new Set(goods.map(({ id }) => id));
  return lines.filter((line) => goodsIds.has(line.item_id));
}

function soldLines(orderId: string): Promise<{ item_id: string; quantity: number }[]> {
  return query(
    'SELECT menu_item_id AS item_id, quantity FROM order_items WHERE order_id = ? AND cancelled = 0',
    [orderId],
  );
}

async function readStatus(read: Query, orderId: string, kind: string): Promise<string | null> {
  const [posting] = await read<{ status: string }>(
    'SELECT status FROM inventory_postings WHERE order_id = ? AND kind = ?',
    [orderId, kind],
  );
  // Null when the order has no posting of this kind, which `finishDeduction` treats differently
  // from an unfinished one.
  return posting?.status ?? null;
}

/**
 * Changes nothing if the row is missing. The count of attempts stays as a record; only the error
 * is cleared.
 */
function doneStatement(orderId: string, kind: string): BatchStatement {
  return {
    statement: `UPDATE inventory_postings SET status = 'done', last_error = NULL, updated_at = ?
      WHERE order_id = ? AND kind = ?`,
    values: [nowIso(), orderId, kind],
  };
}

async function markPostingFailed(
  { orderId, outletId, kind }: PostingRequest,
  failure: unknown,
): Promise<void> {
  try {
    // The first statement creates the row if the failure came before any was written, so that the
    // update has something to count from. Only 300 characters of the error are kept.
    await runBatch([
      pendingPostingStatement(orderId, outletId, kind),
      {
        statement: `UPDATE inventory_postings SET status = 'failed', attempts = attempts + 1, last_error = ?,
          updated_at = ? WHERE order_id = ? AND kind = ?`,
        values: [String(failure).slice(0, 300), nowIso(), orderId, kind],
      },
    ]);
  } catch (error) {
    // Swallowed on purpose: throwing here would make `post` reject, and its callers rely on a
    // plain true or false.
    console.warn('[stok] posting tetap menunggu:', error);
  }
}
