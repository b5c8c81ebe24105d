import { query } from '@/db/background';
import { sumOf } from './read-in-pieces';

export interface PurchaseReport {
  bySupplier: {
    supplier_id: string | null;
    supplier_name: string;
    po_count: number;
    total_amount: number;
    paid_amount: number;
    outstanding: number;
  }[];
  /** The newest. */
  entries: {
    id: string;
    purchase_date: string;
    invoice_number: string | null;
    supplier_name: string;
    total_amount: number;
    paid_amount: number;
    item_count: number;
  }[];
  total_amount: number;
  total_outstanding: number;
}

const LISTED_ENTRIES = 200;

/** What all outlets have bought, and what is still unpaid of it. */
export async function localPurchaseReport(from: string, to: string): Promise<PurchaseReport> {
  const bought = `FROM purchase_orders AS beli LEFT JOIN suppliers AS s ON s.id = beli.supplier_id
    WHERE ${PURCHASED_SQL}`;
  const supplier = "COALESCE(s.name, '(tanpa supplier)') AS supplier_name";
  const [bySupplier, entries] = await Promise.all([
    query<PurchaseReport['bySupplier'][number]>(
      `SELECT beli.supplier_id, ${supplier}, COUNT(*) AS po_count, COALESCE(SUM(beli.total_amount), 0) AS total_amount,
         COALESCE(SUM(beli.paid_amount), 0) AS paid_amount,
         COALESCE(SUM(beli.total_amount - beli.paid_amount), 0) AS outstanding
       ${bought} GROUP BY beli.supplier_id ORDER BY total_amount DESC`,
      [from, to],
    ),
    query<PurchaseReport['entries'][number]>(
      `SELECT beli.id, beli.purchase_date, beli.invoice_number, ${supplier}, beli.total_amount,
         beli.paid_amount,
         (SELECT COUNT(*) FROM purchase_order_items WHERE purchase_order_id = beli.id) AS item_count
       ${bought} ORDER BY beli.purchase_date DESC, beli.created_at DESC LIMIT ?`,
      [from, to, LISTED_ENTRIES],
    ),
  ]);
  return {
    bySupplier,
    entries,
    total_amount: sumOf(bySupplier, (row) => row.total_amount),
    total_outstanding: sumOf(bySupplier, (row) => row.outstanding),
  };
}

/**
 * Purchases that stand, from one time to another. They are dated by business day: as text, the first moment of a
 * day lies between the day before and the day itself, and its last moment between it and the next.
 */
export const PURCHASED_SQL = 'beli.purchase_date BETWEEN ? AND ? AND beli.dibatalkan_pada IS NULL';
