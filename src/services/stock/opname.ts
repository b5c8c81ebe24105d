import { queryOptions } from '@tanstack/react-query';
import { auditStatement } from '@/db/audit';
import { writeChecked } from '@/db/checked-change';
import { resolveOutletId } from '@/db/current-outlet';
import { query, type BatchStatement, type Query } from '@/db/database';
import { marks } from '@/db/statements';
import { subtractQty, toMilli } from '@/lib/money/quantity';
import {
  OPNAME_QTY_LIMIT,
  opnameMutationNote,
  round3,
  StokBergerak,
  type OpnameItem,
} from '@/lib/stock/opname-count';
import { serverNowIso } from '@/lib/server-clock';
import { newId } from '@/lib/uuid';
import { hearNewsFirst, LIMIT_MS } from '@/services/central/hear-news';
import { requireOpnameRight } from '@/services/accounts/rights/goods';
import { refreshLowStockAlertCount } from './low-stock';
import { retryPendingPostings } from './postings';
import { listMaterialStock, type MaterialStockRow } from './stock';
import { stockMovementStatements } from './stock-movement';

export interface OpnameRequest {
  /** One for each count, not for each try: what was posted without an answer isn't posted again. */
  sesiId: string;
  userId: string;
  outletId?: string | null;
  notes?: string | null;
  items: readonly OpnameItem[];
}

export interface OpnameResult {
  berbeda: number;
  cocok: number;
  /** This count had been posted before. */
  sudahAda: boolean;
}

const OUT_OF_BOUNDS = 'Jumlah bahan di luar batas yang wajar.';
const POSTED = "SELECT 1 FROM stock_mutations WHERE reference_type = 'opname' AND reference_id = ?";

export const lastCountsQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['hitungan-terakhir', outletId],
    queryFn: () => listLastCounts(outletId),
    enabled: outletId !== '',
  });

/** When each material was counted last, as far as this tablet knows. */
export async function listLastCounts(outletId: string): Promise<ReadonlyMap<string, string>> {
  const counts = await query<{ id: string; at: string }>(
    `SELECT material_id AS id, MAX(pada) AS at FROM (
       SELECT material_id, pada FROM hitungan_stok WHERE outlet_id = ?1
       UNION ALL SELECT material_id, created_at FROM stock_mutations
       WHERE reference_type = 'opname' AND +outlet_id = ?1)
     GROUP BY 1`,
    [outletId],
  );
  return new Map(counts.map(({ id, at }) => [id, at]));
}

/** The stock to count against. Sales that still wait for their goods to be taken out are finished first. */
export async function readStockToCount(userId: string, outletId: string): Promise<MaterialStockRow[]> {
  await finishPostings(userId, outletId);
  return listMaterialStock(outletId);
}

/** Moves the stock of every counted material by what the count differs from it. */
export async function postStockOpname(request: OpnameRequest): Promise<OpnameResult> {
  const { sesiId, userId, items } = request;
  await requireOpnameRight(userId);
  if (!sesiId) throw new Error('Id opname tidak sah.');
  if (items.length === 0) throw new Error('Isi hasil hitung paling sedikit satu bahan.');
  const outletId = await resolveOutletId(request.outletId);
  await finishPostings(userId, outletId);
  await hearStockFirst();
  const result = await writeChecked(
    (read) => readFacts(read, request, outletId),
    (facts) => decide(facts, request, outletId),
  );
  if (!result.sudahAda) void refreshLowStockAlertCount();
  return result;
}

/** The server's figure may have come before it knew of the sales that left with the same run. */
async function hearStockFirst(): Promise<void> {
  const until = Date.now() + LIMIT_MS;
  const unsent = await query('SELECT 1 FROM stock_mutations WHERE is_dirty = 1 LIMIT 1');
  await hearNewsFirst();
  if (unsent.length > 0 && Date.now() < until) await hearNewsFirst(until - Date.now());
}

/** One that fails again doesn't hold up the count. */
async function finishPostings(userId: string, outletId: string): Promise<void> {
  await retryPendingPostings(userId, outletId).catch((error: unknown) =>
    console.warn('[stok] posting yang tertunda belum selesai:', error),
  );
}

async function readFacts(read: Query, { sesiId, items }: OpnameRequest, outletId: string) {
  const ids = items.map(({ materialId }) => materialId);
  const [posted, stocks] = await Promise.all([
    read(`${POSTED} LIMIT 1`, [sesiId]),
    read<{ id: string; quantity: number }>(
      `SELECT bahan.id, COALESCE(stok.quantity, 0) AS quantity FROM inventory_materials AS bahan
       LEFT JOIN outlet_stocks AS stok ON stok.material_id = bahan.id AND stok.outlet_id = ?
       WHERE bahan.id IN (${marks(ids)})`,
      [outletId, ...ids],
    ),
  ]);
  return { isPosted: posted.length > 0, stocks: new Map(stocks.map(({ id, quantity }) => [id, quantity])) };
}

function decide(
  { isPosted, stocks }: Awaited<ReturnType<typeof readFacts>>,
  { sesiId, userId, items, notes }: OpnameRequest,
  outletId: string,
) {
  if (isPosted) return { statements: null, result: { berbeda: 0, cocok: 0, sudahAda: true } };
  judgeItems(items, stocks);
  const moved = items.flatMap(({ materialId, qtySistem, qtyFisik }) => {
    const difference = subtractQty(qtyFisik, qtySistem);
    if (difference === 0) return [];
    if (Math.abs(difference) > OPNAME_QTY_LIMIT) throw new Error(OUT_OF_BOUNDS);
    return [{ materialId, difference, notes: opnameMutationNote(qtySistem, qtyFisik, notes) }];
  });
  const result = { berbeda: moved.length, cocok: items.length - moved.length, sudahAda: false };
  const detail = {
    dihitung: items.length,
    berbeda: result.berbeda,
    cocok: result.cocok,
    catatan: notes?.trim() ?? '',
  };
  return {
    obstacles: [{ condition: `EXISTS (${POSTED})`, values: [sesiId] }],
    statements: [
      ...moved.flatMap(({ materialId, difference, notes: note }) =>
        stockMovementStatements({
          outletId,
          materialId,
          type: 'opname',
          quantity: difference,
          notes: note,
          userId,
          reference: { id: sesiId, type: 'opname' },
        }),
      ),
      ...items.map(({ materialId }) => countedStatement(outletId, materialId, userId, sesiId)),
      auditStatement({
        category: 'stock',
        action: 'stock_opname_sesi',
        userId,
        targetId: sesiId,
        targetType: 'stock_opname',
        detail,
      }),
    ],
    result,
  };
}

/**
 * What other tablets have moved until now, and tell later, was counted, too. Of two counts in the same moment, their
 * movements tell which came later.
 */
function countedStatement(
  outletId: string,
  materialId: string,
  userId: string,
  sesiId: string,
): BatchStatement {
  return {
    statement: `INSERT INTO hitungan_stok (id, outlet_id, material_id, pada, oleh)
      SELECT COALESCE(hasil.id, ?), ?, bahan.id, COALESCE(hasil.created_at, ?), ? FROM inventory_materials AS bahan
      LEFT JOIN stock_mutations AS hasil
        ON hasil.reference_type = 'opname' AND hasil.reference_id = ? AND hasil.material_id = bahan.id
      WHERE bahan.id = ?
      ON CONFLICT (outlet_id, material_id) DO UPDATE
      SET id = excluded.id, pada = excluded.pada, oleh = excluded.oleh`,
    values: [newId(), outletId, serverNowIso(), userId, sesiId, materialId],
  };
}

function judgeItems(items: readonly OpnameItem[], stocks: ReadonlyMap<string, number>): void {
  const seen = new Set<string>();
  for (const { materialId, qtySistem, qtyFisik } of items) {
    if (seen.has(materialId)) throw new Error('Bahan yang sama disebut dua kali.');
    seen.add(materialId);
    if (![qtySistem, qtyFisik].every((quantity) => Math.abs(quantity) <= OPNAME_QTY_LIMIT)) {
      throw new Error(OUT_OF_BOUNDS);
    }
    if (qtyFisik < 0) throw new Error('Hasil hitungan tidak boleh minus.');
  }
  if (items.some(({ materialId }) => !stocks.has(materialId))) {
    throw new Error('Ada bahan yang tidak ada di daftar bahan.');
  }
  // As people saw it: a tail behind the third decimal is no movement.
  const changed = items.filter(
    ({ materialId, qtySistem }) => toMilli(stocks.get(materialId)!) !== toMilli(qtySistem),
  );
  if (changed.length > 0) {
    throw new StokBergerak(
      changed.map(({ materialId }) => ({ materialId, qtySekarang: round3(stocks.get(materialId)!) })),
    );
  }
}
