import { resolveOutletId } from '@/db/current-outlet';
import { getFirst, query, run, runBatch, type BatchStatement } from '@/db/database';
import type { Tables } from '@/db/rows';
import { marks } from '@/db/statements';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { expandOrderLinesForStock, type StockItemLine } from '@/services/menu/sold-bundles';
import { refreshLowStockAlertCount } from './low-stock';
import { computeModifierRecipeNeeds, computeRecipeNeeds, isRecipeFeatureEnabled, sumNeeds } from './recipes';
import { stockMovementStatements } from './stock-movement';

const RETUR_POSTING_PREFIX = 'retur:';
const TOLERANCE = 1e-9;

export interface PostingRequest {
  orderId: string;
  outletId: string;
  /** "deduct", "reversal", or of a partial return `jenisPostingRetur`. */
  kind: string;
  items?: readonly { item_id: string; quantity: number }[];
  userId: string;
}

export function jenisPostingRetur(refundId: string): string {
  return RETUR_POSTING_PREFIX + refundId;
}

/** Belongs into the order's own batch: it remembers that stock is still to be moved. */
export function pendingPostingStatement(orderId: string, outletId: string, kind: string): BatchStatement {
  const now = nowIso();
  return {
    statement: `INSERT OR IGNORE INTO inventory_postings
      (id, order_id, outlet_id, kind, status, attempts, created_at, updated_at)
      VALUES (?, ?, ?, ?, 'pending', 0, ?, ?)`,
    values: [newId(), orderId, outletId, kind, now, now],
  };
}

const chains = new Map<string, Promise<unknown>>();

/**
 * Moves the order's stock, once. It never fails its caller: the sale stands, and what could not be
 * moved waits for the retry. Postings of one order run one after the other.
 */
export function runPosting(request: PostingRequest): Promise<boolean> {
  const { orderId } = request;
  const result = (chains.get(orderId) ?? Promise.resolve()).then(() => post(request));
  chains.set(orderId, result);
  void result.then(() => {
    if (chains.get(orderId) === result) chains.delete(orderId);
  });
  return result;
}

export async function retryPendingPostings(
  userId: string,
  outletId: string | null = null,
): Promise<{ ok: number; gagal: number }> {
  const counts = { ok: 0, gagal: 0 };
  for (const posting of await listOutstandingPostings(outletId)) {
    const { order_id: orderId, outlet_id, kind } = posting;
    const items = kind === 'deduct' ? await soldLines(orderId) : [];
    const isDone = await runPosting({ orderId, outletId: outlet_id, kind, items, userId });
    counts[isDone ? 'ok' : 'gagal'] += 1;
  }
  return counts;
}

export function listOutstandingPostings(
  outletId: string | null = null,
): Promise<(Tables['inventory_postings'] & { local_order_number: string | null })[]> {
  return query(
    `SELECT posting.*, orders.local_order_number FROM inventory_postings AS posting
     LEFT JOIN orders ON orders.id = posting.order_id
     WHERE posting.status <> 'done' AND (? IS NULL OR posting.outlet_id = ?)
     ORDER BY posting.created_at, posting.rowid`,
    [outletId, outletId],
  );
}

async function post(asked: PostingRequest): Promise<boolean> {
  const { orderId, kind } = asked;
  try {
    const status = await statusOf(orderId, kind);
    if (status === 'done') return true;
    const request = { ...asked, outletId: await resolveOutletId(asked.outletId) };
    if (!status) await runBatch([pendingPostingStatement(orderId, request.outletId, kind)]);
    // What was never taken can't be given back: an unfinished deduction comes first.
    if (kind !== 'deduct') await finishDeduction(request);
    const movements = await movementsOf(request);
    await runBatch([...movements, doneStatement(orderId, kind)]);
    if (movements.length > 0) void refreshLowStockAlertCount();
    return true;
  } catch (error) {
    await markPostingFailed(orderId, kind, error);
    return false;
  }
}

async function finishDeduction(request: PostingRequest): Promise<void> {
  const status = await statusOf(request.orderId, 'deduct');
  if (status === null || status === 'done') return;
  const deduction = { ...request, kind: 'deduct', items: await soldLines(request.orderId) };
  if (!(await post(deduction))) throw new Error('Pengurangan stok order ini belum selesai.');
}

function movementsOf(request: PostingRequest): Promise<BatchStatement[]> {
  if (request.kind === 'deduct') return deductionStatements(request);
  return request.kind.startsWith(RETUR_POSTING_PREFIX)
    ? returnStatements(request, request.kind.slice(RETUR_POSTING_PREFIX.length))
    : reversalStatements(request);
}

async function deductionStatements(request: PostingRequest): Promise<BatchStatement[]> {
  const { orderId, items = [] } = request;
  if (items.length === 0) return [];
  const [earlier, live, withRecipes] = await Promise.all([
    readMovements(orderId, 'order_deduct'),
    expandOrderLinesForStock(orderId),
    isRecipeFeatureEnabled(),
  ]);
  if (earlier.length > 0) return [];
  const sold = live.length > 0 ? live : items.map((item) => ({ ...item, variant_id: null }));
  const needs = withRecipes
    ? await Promise.all([computeRecipeNeeds(sold), computeModifierRecipeNeeds(orderId)])
    : [await computeRecipeNeeds(await filterBarangLines(sold))];
  const notes = `Auto deduct dari order ${orderId}`;
  return needs
    .flat()
    .flatMap(({ material_id, needed }) =>
      movementStatements(request, material_id, -needed, 'order_deduct', notes),
    );
}

/** Mirrors what was taken, whatever the recipes say today. */
async function reversalStatements(request: PostingRequest): Promise<BatchStatement[]> {
  const { orderId } = request;
  const taken = await readMovements(orderId, 'order_deduct');
  if (taken.length === 0) return [];
  if ((await readMovements(orderId, 'order_reversal')).length > 0) {
    throw new Error('Stok order ini sudah pernah di-reverse.');
  }
  const notes = `Reversal stok dari order ${orderId}`;
  return taken.flatMap(({ material_id, quantity }) =>
    movementStatements(request, material_id, Math.abs(quantity), 'order_reversal', notes),
  );
}

/** Never gives back more than the order took. */
async function returnStatements(request: PostingRequest, refundId: string): Promise<BatchStatement[]> {
  const { orderId } = request;
  const returned = await query<{ id: string; quantity: number }>(
    'SELECT order_item_id AS id, quantity FROM refund_items WHERE refund_id = ?',
    [refundId],
  );
  const portions = new Map(returned.map(({ id, quantity }) => [id, quantity]));
  if (portions.size === 0) return [];
  const needs = sumNeeds([
    ...(await computeRecipeNeeds(await expandOrderLinesForStock(orderId, portions))),
    ...(await computeModifierRecipeNeeds(orderId, portions)),
  ]);
  const out = new Map<string, number>();
  for (const [type, sign] of [
    ['order_deduct', 1],
    ['order_reversal', -1],
  ] as const) {
    for (const { material_id, quantity } of await readMovements(orderId, type)) {
      out.set(material_id, (out.get(material_id) ?? 0) + sign * Math.abs(quantity));
    }
  }
  const notes = `Retur sebagian ${refundId} dari order ${orderId}`;
  return needs.flatMap(({ material_id, needed }) => {
    const back = Math.min(needed, out.get(material_id) ?? 0);
    return back > TOLERANCE ? movementStatements(request, material_id, back, 'order_reversal', notes) : [];
  });
}

function movementStatements(
  { orderId, outletId, userId }: PostingRequest,
  materialId: string,
  quantity: number,
  type: 'order_deduct' | 'order_reversal',
  notes: string,
): BatchStatement[] {
  const reference = { id: orderId, type: type === 'order_deduct' ? 'order' : 'order_reversal' };
  return stockMovementStatements({ outletId, materialId, type, quantity, notes, userId, reference });
}

function readMovements(
  orderId: string,
  type: 'order_deduct' | 'order_reversal',
): Promise<{ material_id: string; quantity: number }[]> {
  return query('SELECT material_id, quantity FROM stock_mutations WHERE reference_id = ? AND type = ?', [
    orderId,
    type,
  ]);
}

/** Only goods, which are counted also where recipes are switched off. */
async function filterBarangLines(lines: readonly StockItemLine[]): Promise<StockItemLine[]> {
  const ids = [...new Set(lines.map((line) => line.item_id))];
  const goods = await query<{ id: string }>(
    `SELECT id FROM menu_items WHERE jenis_item = 'barang' AND id IN (${marks(ids)})`,
    ids,
  );
  const goodsIds = new Set(goods.map(({ id }) => id));
  return lines.filter((line) => goodsIds.has(line.item_id));
}

function soldLines(orderId: string): Promise<{ item_id: string; quantity: number }[]> {
  return query(
    'SELECT menu_item_id AS item_id, quantity FROM order_items WHERE order_id = ? AND COALESCE(cancelled, 0) = 0',
    [orderId],
  );
}

async function statusOf(orderId: string, kind: string): Promise<string | null> {
  const row = await getFirst<{ status: string }>(
    'SELECT status FROM inventory_postings WHERE order_id = ? AND kind = ?',
    [orderId, kind],
  );
  return row?.status ?? null;
}

function doneStatement(orderId: string, kind: string): BatchStatement {
  return {
    statement: `UPDATE inventory_postings SET status = 'done', last_error = NULL, updated_at = ?
      WHERE order_id = ? AND kind = ?`,
    values: [nowIso(), orderId, kind],
  };
}

async function markPostingFailed(orderId: string, kind: string, failure: unknown): Promise<void> {
  try {
    await run(
      `UPDATE inventory_postings SET status = 'failed', attempts = attempts + 1, last_error = ?, updated_at = ?
       WHERE order_id = ? AND kind = ?`,
      [String(failure).slice(0, 300), nowIso(), orderId, kind],
    );
  } catch (error) {
    console.warn('[stok] posting tetap menunggu:', error);
  }
}
