/*
 * Records transfers of materials between two outlets and reads them back as a list, as sums and as
 * lines. createStockTransfer checks its input, merges the lines and hands two steps to
 * writeChecked: readMaterials fetches stock and prices, and decide turns them into statements plus
 * the conditions that forbid the write. Each material then yields a line, a movement out, a
 * movement in and, where it has a price, an update for the receiving outlet. The line and both
 * movements carry the id of the transfer.
 */
import { queryOptions } from '@tanstack/react-query';
import { logAction } from '@/db/audit';
import { writeChecked } from '@/db/checked-change';
import { getFirst, query, type BatchStatement, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertQuietly, insertRow, marks } from '@/db/statements';
import { formatQty, formatQtyUnit } from '@/lib/money/quantity';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { readServerConnection } from '@/services/central/server-connection';
import { refreshLowStockAlertCount } from './low-stock';
import { materialCostExpr } from './material-cost';
import { stockMovementStatements, UNSEEN_QUANTITY } from './stock-movement';

/** To it, another outlet's row is only one that it had before, and the goods would reach nobody. */
export const PESAN_TRANSFER_SATU_OUTLET =
  'Tablet ini terhubung ke pusat untuk satu outlet, jadi stok outlet lain tidak bisa diisi dari sini. Catat barang keluar lewat Inventori, dan barang masuk di tablet outlet tujuan.';

/** A tablet that is connected to the central server knows its own outlet alone. */
export const UNKNOWN_OUTLET = 'Outlet lain';

export interface StockTransferInput {
  fromOutletId: string;
  toOutletId: string;
  /** Business day, YYYY-MM-DD. */
  transferDate: string;
  items: readonly { materialId: string; quantity: number }[];
  notes?: string | null;
  userId: string;
}

export type StockTransferRow = Tables['stock_transfers'] & {
  /** Null when the tablet doesn't know the outlet. */
  from_outlet_name: string | null;
  to_outlet_name: string | null;
  item_count: number;
};

export type StockTransferItem = Pick<
  Tables['stock_transfer_items'],
  'id' | 'quantity' | 'unit_cost' | 'subtotal'
> & { material_name: string; unit: string };

/**
 * Each transfer counts once in the totals but in two outlets here, as value_out of the one and
 * value_in of the other. Outlets where both are 0 are left out.
 */
export interface StockTransferSummary {
  transfer_count: number;
  total_value: number;
  byOutlet: {
    outlet_id: string;
    outlet_name: string;
    value_in: number;
    value_out: number;
    net: number;
  }[];
}

export const stockTransfersQuery = (from: string, to: string) =>
  queryOptions({
    queryKey: ['transfers', from, to],
    queryFn: () => listStockTransfers(from, to),
  });

export const transferSummaryQuery = (from: string, to: string) =>
  queryOptions({
    queryKey: ['transfer-summary', from, to],
    queryFn: () => summarizeStockTransfers(from, to),
  });

export const transferItemsQuery = (transferId: string) =>
  queryOptions({
    queryKey: ['transfer-items', transferId],
    queryFn: () => listTransferItems(transferId),
  });

/**
 * Moves materials from one outlet to another, valued at what they cost where they come from. Unlike a sale it is
 * planned, so the goods must be there.
 */
export async function createStockTransfer(input: StockTransferInput): Promise<string> {
  const { fromOutletId, toOutletId, transferDate, userId } = input;
  if ((await readServerConnection()).tersambung) throw new Error(PESAN_TRANSFER_SATU_OUTLET);
  if (!fromOutletId || !toOutletId) throw new Error('Outlet asal dan tujuan wajib dipilih.');
  if (fromOutletId === toOutletId) throw new Error('Outlet asal dan tujuan tidak boleh sama.');
  // The range queries compare dates as text, which matches their order in time only with this
  // fixed width.
  if (!/^\d{4}-\d{2}-\d{2}$/.test(transferDate)) throw new Error('Isi tanggalnya.');
  const quantities = mergeItems(input.items);
  // Neither step writes anything itself. decide throws when the figures it gets don't allow the
  // transfer, and its obstacles guard against stock that changes between reading and writing.
  const { id, totalValue } = await writeChecked(
    (read) => readMaterials(read, fromOutletId, [...quantities.keys()]),
    (materials) => decide(materials, quantities, input),
  );
  void refreshLowStockAlertCount();
  void logAction({
    category: 'stock',
    action: 'transfer',
    userId,
    targetId: id,
    targetType: 'transfer',
    detail: { from: fromOutletId, to: toOutletId, totalValue, lines: quantities.size },
  });
  return id;
}

/** Between any outlets; the newest first. */
export function listStockTransfers(from: string, to: string): Promise<StockTransferRow[]> {
  // Both ends of the range are included. The left joins keep a transfer whose outlet has no row on
  // this tablet, with null for its name.
  return query(
    `SELECT kirim.*, asal.name AS from_outlet_name, tujuan.name AS to_outlet_name,
       (SELECT COUNT(*) FROM stock_transfer_items WHERE transfer_id = kirim.id) AS item_count
     FROM stock_transfers AS kirim
     LEFT JOIN outlets AS asal ON asal.id = kirim.from_outlet_id
     LEFT JOIN outlets AS tujuan ON tujuan.id = kirim.to_outlet_id
     WHERE kirim.transfer_date BETWEEN ? AND ?
     ORDER BY kirim.transfer_date DESC, kirim.created_at DESC`,
    [from, to],
  );
}

export async function summarizeStockTransfers(from: string, to: string): Promise<StockTransferSummary> {
  const inRange = 'transfer_date BETWEEN ? AND ?';
  // The join pairs each transfer with both of its outlets, so one worth 9000 from pusat to timur
  // adds 9000 to value_out of pusat and to value_in of timur. Outlets without a row here are
  // absent; inactive ones are not filtered out.
  const [sums, byOutlet] = await Promise.all([
    getFirst<Omit<StockTransferSummary, 'byOutlet'>>(
      `SELECT COUNT(*) AS transfer_count, COALESCE(SUM(total_value), 0) AS total_value
       FROM stock_transfers WHERE ${inRange}`,
      [from, to],
    ),
    query<StockTransferSummary['byOutlet'][number]>(
      `SELECT outlet_id, outlet_name, value_in, value_out, value_in - value_out AS net FROM (
         SELECT outlets.id AS outlet_id, outlets.name AS outlet_name, outlets.created_at,
           SUM(CASE WHEN to_outlet_id = outlets.id THEN total_value ELSE 0 END) AS value_in,
           SUM(CASE WHEN from_outlet_id = outlets.id THEN total_value ELSE 0 END) AS value_out
         FROM stock_transfers JOIN outlets ON outlets.id IN (from_outlet_id, to_outlet_id)
         WHERE ${inRange} GROUP BY outlets.id)
       WHERE value_in <> 0 OR value_out <> 0 ORDER BY created_at, outlet_name`,
      [from, to],
    ),
  ]);
  // An aggregate without GROUP BY returns one row even for an empty range, so sums is never null,
  // and COALESCE has turned the missing sum into 0.
  return { ...sums!, byOutlet };
}

export function listTransferItems(transferId: string): Promise<StockTransferItem[]> {
  return query(
    `SELECT baris.id, m.name AS material_name, m.unit, baris.quantity, baris.unit_cost, baris.subtotal
     FROM stock_transfer_items AS baris JOIN inventory_materials AS m ON m.id = baris.material_id
     WHERE baris.transfer_id = ? ORDER BY baris.subtotal DESC, m.name`,
    [transferId],
  );
}

/** A material stands once in a transfer, however many lines name it. */
function mergeItems(items: StockTransferInput['items']): ReadonlyMap<string, number> {
  const quantities = new Map<string, number>();
  for (const { materialId, quantity } of items) {
    // Skipped before its quantity is checked, so a line with no material chosen may hold NaN.
    if (!materialId) continue;
    // Checked line by line, since after adding up, a negative quantity could hide behind a larger
    // one.
    if (!Number.isFinite(quantity) || quantity <= 0) {
      throw new Error('Kuantitas transfer harus berupa angka lebih dari nol.');
    }
    // Adding up matters for the stock check: two lines of 2.5 must be held against a stock of 4 as
    // 5, while each alone would pass.
    quantities.set(materialId, (quantities.get(materialId) ?? 0) + quantity);
  }
  if (quantities.size === 0) throw new Error('Minimal satu bahan harus diisi.');
  return quantities;
}

interface SourceMaterial {
  id: string;
  name: string;
  unit: string;
  stock: number;
  unitCost: number;
}

async function readMaterials(
  read: Query,
  outletId: string,
  ids: readonly string[],
): Promise<ReadonlyMap<string, SourceMaterial>> {
  // An unknown id yields no row and is missing from the map, which decide reports. The outlet id
  // goes first because its placeholder stands in the join, ahead of those in WHERE. mergeItems has
  // made sure that there is at least one id.
  const materials = await read<SourceMaterial>(
    `SELECT m.id, m.name, m.unit, COALESCE(os.quantity, 0) AS stock, ${materialCostExpr()} AS unitCost
     FROM inventory_materials AS m
     LEFT JOIN outlet_stocks AS os ON os.material_id = m.id AND os.outlet_id = ?
     WHERE m.id IN (${marks(ids)})`,
    [outletId, ...ids],
  );
  return new Map(materials.map((material) => [material.id, material]));
}

function decide(
  materials: ReadonlyMap<string, SourceMaterial>,
  quantities: ReadonlyMap<string, number>,
  input: StockTransferInput,
) {
  const moved = [...quantities].map(([materialId, quantity]) => {
    const material = materials.get(materialId);
    // A price of 0 is allowed; a missing material or a negative price stops the whole transfer
    // before anything is written.
    if (!material || !(Number.isFinite(material.unitCost) && material.unitCost >= 0)) {
      throw new Error('Data bahan atau harga pokok transfer tidak valid.');
    }
    return { ...material, quantity, subtotal: material.unitCost * quantity };
  });
  for (const { name, unit, stock, quantity } of moved) {
    // The tolerance absorbs floating-point remainders: a stock of 1 - 0.9 is 0.09999999999999998
    // and must still cover a transfer of 0.1.
    if (stock + UNSEEN_QUANTITY >= quantity) continue;
    throw new Error(
      `Stok ${name} di outlet asal hanya ${formatQtyUnit(stock, unit)}, tidak cukup untuk transfer ${formatQty(quantity)}.`,
    );
  }
  // Summed unrounded; the rounding is left to the stored total, so 3 at 333.5 gives 1000.5 in the
  // result and 1001 in the row.
  const totalValue = moved.reduce((sum, { subtotal }) => sum + subtotal, 0);
  // Finite prices and quantities can still multiply or add up to Infinity.
  if (!Number.isFinite(totalValue)) throw new Error('Nilai transfer stok tidak valid.');

  const id = newId();
  // Each obstacle is the stock check above turned round, in SQL: it holds when the stock falls
  // short. The header row goes ahead of the lines and movements that carry its id.
  return {
    // A sale may have taken the goods meanwhile.
    obstacles: moved.map(({ id: materialId, quantity }) => ({
      condition: `COALESCE((SELECT quantity FROM outlet_stocks
        WHERE outlet_id = ? AND material_id = ?), 0) + ${UNSEEN_QUANTITY} < ?`,
      values: [input.fromOutletId, materialId, quantity],
    })),
    statements: [
      insertRow('stock_transfers', {
        id,
        from_outlet_id: input.fromOutletId,
        to_outlet_id: input.toOutletId,
        transfer_date: input.transferDate,
        notes: input.notes?.trim() || null,
        total_value: Math.round(totalValue),
        created_by: input.userId,
        created_at: nowIso(),
      }),
      ...moved.flatMap((material) => movedStatements(id, material, input)),
    ],
    result: { id, totalValue },
  };
}

function movedStatements(
  transferId: string,
  { id: materialId, quantity, unitCost, subtotal }: SourceMaterial & { quantity: number; subtotal: number },
  { fromOutletId, toOutletId, userId }: StockTransferInput,
): BatchStatement[] {
  const movement = { materialId, userId, reference: { id: transferId, type: 'transfer' } };
  // The price update must stay last: it touches an existing row of the receiving outlet, and where
  // there was none the transfer_in movement creates it, with a cost of null. The two movements
  // have opposite signs, so the total over both outlets stays the same.
  return [
    // Sent along with their transfer.
    insertQuietly('stock_transfer_items', {
      id: newId(),
      transfer_id: transferId,
      material_id: materialId,
      quantity,
      unit_cost: unitCost,
      subtotal,
    }),
    ...stockMovementStatements({
      ...movement,
      outletId: fromOutletId,
      type: 'transfer_out',
      quantity: -quantity,
      notes: `Transfer keluar ${transferId}`,
    }),
    ...stockMovementStatements({
      ...movement,
      outletId: toOutletId,
      type: 'transfer_in',
      quantity,
      notes: `Transfer masuk ${transferId}`,
    }),
    // An outlet that has a price of its own keeps it. None is better than 0, which would hide a later price.
    ...(unitCost > 0
      ? [
          {
            statement: `UPDATE outlet_stocks SET cost = ?, is_dirty = 1
              WHERE outlet_id = ? AND material_id = ? AND cost IS NULL`,
            values: [unitCost, toOutletId, materialId],
          },
        ]
      : []),
  ];
}
