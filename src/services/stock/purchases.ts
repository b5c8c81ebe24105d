import { queryOptions } from '@tanstack/react-query';
import { logAction } from '@/db/audit';
import { resolveOutletId } from '@/db/current-outlet';
import { getFirst, query, runBatch, type SqlValue } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow } from '@/db/statements';
import { validateExpenseDate } from '@/lib/cash/expense-date';
import { nowIso, todayWib } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { muatPelakuStaf } from '@/services/accounts/rights/person';
import { refreshLowStockAlertCount } from './low-stock';
import { purchasePriceStatements } from './stock';
import { stockMovementStatements } from './stock-movement';

type PurchaseOrder = Tables['purchase_orders'];

export interface PurchaseOrderInput {
  supplierId: string;
  /** Business day, YYYY-MM-DD. */
  purchaseDate: string;
  invoiceNumber?: string | null;
  notes?: string | null;
  items: readonly { materialId: string; quantity: number; unitCost: number }[];
  createdBy: string;
}

export interface PurchaseFilter {
  supplierId?: string;
  from?: string;
  to?: string;
  limit?: number;
  offset?: number;
}

export type PurchaseOrderRow = PurchaseOrder & { supplier_name: string; item_count: number };

export interface PurchaseOrderDetail extends PurchaseOrder {
  supplier_name: string;
  items: (Tables['purchase_order_items'] & { material_name: string; material_unit: string })[];
}

const WITH_SUPPLIER = `COALESCE(suppliers.name, 'Unknown') AS supplier_name FROM purchase_orders AS po
  LEFT JOIN suppliers ON suppliers.id = po.supplier_id`;

export const purchaseOrdersQuery = (filter: PurchaseFilter) =>
  queryOptions({
    queryKey: ['purchase-orders', filter],
    queryFn: () => listPurchaseOrders(filter),
  });

export const purchaseOrderQuery = (id: string) =>
  queryOptions({
    queryKey: ['po-detail', id],
    queryFn: () => getPurchaseOrder(id),
  });

/** Takes the goods into stock at what they cost, and owes their price to the supplier. */
export async function createPurchaseOrder(input: PurchaseOrderInput): Promise<string> {
  const { supplierId, purchaseDate, invoiceNumber, notes, items, createdBy: userId } = input;
  const today = todayWib();
  judgeItems(items);
  const refusal = validateExpenseDate(purchaseDate, today, await isOwnerUser(userId));
  if (refusal) throw new Error(refusal);
  const total = Math.round(items.reduce((sum, { quantity, unitCost }) => sum + quantity * unitCost, 0));
  if (!Number.isFinite(total) || total <= 0) throw new Error('Total purchase order tidak valid.');

  const id = newId();
  const outletId = await resolveOutletId();
  await runBatch([
    insertRow('purchase_orders', {
      id,
      outlet_id: outletId,
      supplier_id: supplierId,
      purchase_date: purchaseDate,
      invoice_number: invoiceNumber || null,
      notes: notes || null,
      total_amount: total,
      created_at: nowIso(),
      created_by: userId,
    }),
    ...items.flatMap(({ materialId, quantity, unitCost }) => [
      insertRow('purchase_order_items', {
        id: newId(),
        purchase_order_id: id,
        material_id: materialId,
        quantity,
        unit_cost: unitCost,
        total_cost: Math.round(quantity * unitCost),
      }),
      ...stockMovementStatements({
        outletId,
        materialId,
        type: 'purchase',
        quantity,
        notes: invoiceNumber ? `PO #${invoiceNumber}` : `PO ${id.slice(0, 8)}`,
        userId,
        purchaseOrderId: id,
      }),
      ...purchasePriceStatements(outletId, materialId, unitCost),
    ]),
  ]);

  void refreshLowStockAlertCount();
  const note = (action: string, detail: Record<string, unknown>) =>
    logAction({ category: 'stock', action, userId, targetId: id, detail });
  void note('purchase_create', { itemCount: items.length, total });
  if (purchaseDate < today) void note('purchase_backdate', { tanggal: purchaseDate, dicatat: today });
  return id;
}

export async function getPurchaseOrder(id: string): Promise<PurchaseOrderDetail | null> {
  const [purchase, items] = await Promise.all([
    getFirst<PurchaseOrderDetail>(`SELECT po.*, ${WITH_SUPPLIER} WHERE po.id = ?`, [id]),
    query<PurchaseOrderDetail['items'][number]>(
      `SELECT baris.*, m.name AS material_name, m.unit AS material_unit FROM purchase_order_items AS baris
       JOIN inventory_materials AS m ON m.id = baris.material_id
       WHERE baris.purchase_order_id = ? ORDER BY m.name, baris.rowid`,
      [id],
    ),
  ]);
  return purchase && { ...purchase, items };
}

/** So many are listed unless more are asked for. */
export const MOST_PURCHASES = 100;

/** The newest first, those that were cancelled too. */
export function listPurchaseOrders({
  supplierId,
  from,
  to,
  limit = MOST_PURCHASES,
  offset = 0,
}: PurchaseFilter = {}): Promise<PurchaseOrderRow[]> {
  const parts: [string, SqlValue][] = [];
  if (supplierId) parts.push(['po.supplier_id = ?', supplierId]);
  if (from) parts.push(['po.purchase_date >= ?', from]);
  if (to) parts.push(['po.purchase_date <= ?', to]);
  return query(
    `SELECT po.*, (SELECT COUNT(*) FROM purchase_order_items WHERE purchase_order_id = po.id) AS item_count,
       ${WITH_SUPPLIER}
     ${parts.length > 0 ? `WHERE ${parts.map(([part]) => part).join(' AND ')}` : ''}
     ORDER BY po.purchase_date DESC, po.created_at DESC LIMIT ? OFFSET ?`,
    [...parts.map(([, value]) => value), limit, offset],
  );
}

export async function isOwnerUser(userId: string): Promise<boolean> {
  return (await muatPelakuStaf(userId))?.role === 'owner';
}

function judgeItems(items: PurchaseOrderInput['items']): void {
  if (items.length === 0) throw new Error('Purchase order harus memiliki minimal 1 item.');
  const isPositive = (value: number) => Number.isFinite(value) && value > 0;
  for (const { quantity, unitCost } of items) {
    if (!isPositive(quantity)) throw new Error('Qty setiap item harus lebih dari 0.');
    if (!isPositive(unitCost)) throw new Error('Harga beli setiap item harus lebih dari 0.');
  }
}
