/*
 * Lists, creates, changes and hides suppliers, and reads what was bought from one. A change goes
 * to the database as a batch and is logged afterwards, so a failed write leaves no log entry. Rows
 * stay in the table: hiding one sets is_active to 0, and the active list filters on it.
 */
import { queryOptions } from '@tanstack/react-query';
import { getFirst, query, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { hasChanges, insertRow, updateRow } from '@/db/statements';
import { newId } from '@/lib/uuid';
import { logStockChange } from './stock-log';

export type Supplier = Tables['suppliers'];

export interface SupplierInput {
  name: string;
  address?: string | null;
  phone?: string | null;
  email?: string | null;
  notes?: string | null;
}

export interface SupplierPurchase extends Pick<
  Tables['purchase_orders'],
  'id' | 'purchase_date' | 'invoice_number' | 'total_amount' | 'created_at' | 'dibatalkan_pada'
> {
  item_count: number;
}

const HISTORY_LENGTH = 100;

/** All suppliers, those that are switched off too. */
export const allSuppliersQuery = queryOptions({
  queryKey: ['suppliers'],
  queryFn: () => listSuppliers(true),
});

/**
 * The key begins with that of the full list, so invalidating ['suppliers'] refreshes both.
 */
export const activeSuppliersQuery = queryOptions({
  queryKey: ['suppliers', 'active'],
  queryFn: () => listSuppliers(),
});

export const supplierPurchasesQuery = (supplierId: string) =>
  queryOptions({
    queryKey: ['supplier-purchases', supplierId],
    queryFn: () => listSupplierPurchases(supplierId),
  });

export function listSuppliers(withInactive = false): Promise<Supplier[]> {
  return query(`SELECT * FROM suppliers ${withInactive ? '' : 'WHERE is_active = 1'} ORDER BY name`);
}

export async function createSupplier(input: SupplierInput, userId: string): Promise<string> {
  const { name, address = null, phone = null, email = null, notes = null } = input;
  const id = newId();
  await runBatch([insertRow('suppliers', { id, name, address, phone, email, notes, is_active: 1 })]);
  logStockChange('supplier_create', userId, id, { name });
  return id;
}

export async function updateSupplier(
  id: string,
  { name, address, phone, email, notes }: Partial<SupplierInput>,
  userId: string,
): Promise<void> {
  const changes = { name, address, phone, email, notes };
  if (!hasChanges(changes)) return;
  await runBatch([updateRow('suppliers', id, changes)]);
  // A field left out is undefined, which JSON.stringify drops, so the logged patch names just the
  // given fields; a null stays in it.
  logStockChange('supplier_update', userId, id, { patch: JSON.stringify(changes) });
}

export async function toggleSupplierActive(id: string, userId: string): Promise<void> {
  // Flipped in SQL, without reading the row first. IS NOT yields 0 or 1 even for NULL, so 1
  // becomes 0, and both 0 and NULL become 1.
  await runBatch([
    {
      statement: 'UPDATE suppliers SET is_active = (is_active IS NOT 1), is_dirty = 1 WHERE id = ?',
      values: [id],
    },
  ]);
  logStockChange('supplier_toggle', userId, id);
}

/** Only hides the supplier, and only one from whom nothing was ever bought. */
export async function deleteSupplier(id: string, userId: string): Promise<void> {
  // The query doesn't look at dibatalkan_pada, so a purchase that has it set blocks the removal
  // too.
  if (await getFirst('SELECT 1 FROM purchase_orders WHERE supplier_id = ? LIMIT 1', [id])) {
    throw new Error('Supplier ini memiliki riwayat pembelian. Nonaktifkan saja.');
  }
  await runBatch([updateRow('suppliers', id, { is_active: 0 })]);
  logStockChange('supplier_delete', userId, id);
}

export function listSupplierPurchases(supplierId: string): Promise<SupplierPurchase[]> {
  // Purchases of the same day are ordered by created_at, and one without items still appears, with
  // a count of 0.
  return query(
    `SELECT id, purchase_date, invoice_number, total_amount, created_at, dibatalkan_pada,
       (SELECT COUNT(*) FROM purchase_order_items WHERE purchase_order_id = po.id) AS item_count
     FROM purchase_orders AS po WHERE supplier_id = ?
     ORDER BY purchase_date DESC, created_at DESC LIMIT ${HISTORY_LENGTH}`,
    [supplierId],
  );
}
