/*
 * Turns orders into money per payment kind and provider, and keeps the parts of split orders on
 * which those sums rest. `isiBagianTarikan` copies the parts from the JSON text of pulled orders
 * into `order_payments`; `paymentRowsCte` then reads split orders from there and other orders from
 * their own row. `paymentGroupsSql` sums these rows in SQLite, and `groupPaymentBreakdown` merges,
 * names and sorts them. A split order whose parts haven't been copied adds nothing to the
 * breakdown. The revenue expressions are pieces of SQL for other queries.
 */
import { SPLIT_METHOD, PAYMENT_KIND_ORDER, paymentKindLabel } from '@/lib/money/payment-methods';
import { isSplitPartKind, type PaymentPart } from '@/lib/money/split-payment';
import { query as queryInBackground, runBatch } from './background';
import { query, type BatchStatement, type Query, type SqlValue } from './database';

/**
 * `rincian` is empty when no payment of the kind has a named provider.
 */
export interface PaymentBreakdown {
  jenis: string;
  label: string;
  total: number;
  nota: number;
  rincian: { nama: string; total: number; nota: number }[];
}

/**
 * One row per pair of kind and provider. `jenis` is null for an order without a method, `nama`
 * empty where no payment method matches.
 */
export interface PaymentGroupRow {
  jenis: string | null;
  nama: string | null;
  total: number;
  nota: number;
}

/**
 * Turns the orders that meet the condition into payment rows: a split order's money lies in its
 * parts, every other order's in itself. The caller appends its own SELECT on `bn_bayar`.
 */
export function paymentRowsCte(condition: string): string {
  // IS NOT also lets through orders whose method is NULL, which <> would drop. `dp` keeps the
  // deposit between 0 and the total: 30 000 on a bill of 20 000 counts as 20 000. The condition
  // goes into the text as it is, so its placeholders come before those of the SELECT that the
  // caller appends.
  return `WITH bn_nota AS (
      SELECT id, payment_method, payment_method_id, total, deposit_amount FROM orders WHERE ${condition}),
    bn_bayar AS (
      SELECT id AS order_id, payment_method AS metode, payment_method_id, COALESCE(total, 0) AS nilai,
        MIN(MAX(COALESCE(deposit_amount, 0), 0), MAX(COALESCE(total, 0), 0)) AS dp
      FROM bn_nota WHERE payment_method IS NOT '${SPLIT_METHOD}'
      UNION ALL
      -- Beginning with the orders: else the parts of the whole history are read, whatever the condition.
      SELECT p.order_id, p.metode, p.payment_method_id, p.jumlah, 0
      FROM bn_nota CROSS JOIN order_payments AS p ON p.order_id = bn_nota.id
      WHERE bn_nota.payment_method = '${SPLIT_METHOD}'
    )`;
}

/** Whether some of the money for an order in `orders` came by QRIS. */
export const TOOK_QRIS_SQL = `(orders.payment_method = 'qris' OR orders.payment_method = '${SPLIT_METHOD}'
  AND EXISTS (SELECT 1 FROM order_payments WHERE order_id = orders.id AND metode = 'qris'))`;

/** Money per payment kind and, within it, per named provider. */
export async function paymentBreakdown(
  condition: string,
  values: readonly SqlValue[],
  read: Query = query,
): Promise<PaymentBreakdown[]> {
  return groupPaymentBreakdown(await read<PaymentGroupRow>(paymentGroupsSql(condition), values));
}

/** What `groupPaymentBreakdown` arranges. */
export function paymentGroupsSql(condition: string): string {
  // An order with two parts of the same kind and provider counts once in `nota`, while both
  // amounts are summed. The LEFT JOIN keeps money without a known provider, under an empty name.
  return `${paymentRowsCte(condition)}
    SELECT NULLIF(b.metode, '') AS jenis, COALESCE(m.name, '') AS nama,
      SUM(b.nilai) AS total, COUNT(DISTINCT b.order_id) AS nota
    FROM bn_bayar AS b LEFT JOIN payment_methods AS m ON m.id = b.payment_method_id GROUP BY 1, 2`;
}

export function groupPaymentBreakdown(rows: readonly PaymentGroupRow[]): PaymentBreakdown[] {
  const kinds = new Map<string, Map<string, { total: number; nota: number }>>();
  for (const { jenis, nama, total, nota } of rows) {
    // NULL and empty kinds share one entry with rows that are literally of the kind `lainnya`.
    const kind = jenis || 'lainnya';
    const names = kinds.get(kind) ?? new Map<string, { total: number; nota: number }>();
    const name = nama?.trim() ?? '';
    // Names that differ only in outer spaces are one provider here, so a later row is added to the
    // earlier one instead of replacing it.
    const known = names.get(name) ?? { total: 0, nota: 0 };
    names.set(name, { total: known.total + total, nota: known.nota + nota });
    kinds.set(kind, names);
  }
  // A kind that the fixed order doesn't know goes behind all known ones; several of these are then
  // sorted by their code.
  const place = (kind: string) => {
    const at = (PAYMENT_KIND_ORDER as readonly string[]).indexOf(kind);
    return at < 0 ? PAYMENT_KIND_ORDER.length : at;
  };
  return [...kinds]
    .map(([jenis, names]) => {
      // The kind's sums come from its providers, so the details add up to the total above them.
      const entries = [...names].map(([nama, sums]) => ({ nama, ...sums }));
      const label = paymentKindLabel(jenis);
      return {
        jenis,
        label,
        total: entries.reduce((sum, entry) => sum + entry.total, 0),
        nota: entries.reduce((sum, entry) => sum + entry.nota, 0),
        rincian: entries.some(({ nama }) => nama) ? sortProviders(entries, label) : [],
      };
    })
    .toSorted((a, b) => place(a.jenis) - place(b.jenis) || (a.jenis < b.jenis ? -1 : 1));
}

/**
 * A kind without any payment gives an empty list rather than undefined.
 */
export function breakdownDetails(
  breakdown: readonly PaymentBreakdown[],
  kind: string,
): PaymentBreakdown['rincian'] {
  return breakdown.find(({ jenis }) => jenis === kind)?.rincian ?? [];
}

/** What every report means by sales, and by sales without tax. */
export const REVENUE_SUM_SQL = 'COALESCE(SUM(total), 0)';
/** For queries that join a table with a `total` of its own; those of the reports have none. */
export const revenueSumSql = (alias = 'o') => `COALESCE(SUM(${alias}.total), 0)`;
/**
 * For example 121 000 with 11 000 tax and 10 000 delivery gives 100 000. Missing tax or delivery
 * counts as 0, but a NULL total makes the whole expression NULL, which SUM passes over.
 */
export const revenueExTaxSql = (alias = 'o') =>
  `(${alias}.total - COALESCE(${alias}.tax_amount, 0) - COALESCE(${alias}.delivery_fee, 0))`;
export const revenueExTaxSumSql = (alias = 'o') => `COALESCE(SUM(${revenueExTaxSql(alias)}), 0)`;
/**
 * The same for a row of refunds, whose sum is in `amount`.
 */
export const refundExTaxSql = (alias = 'r') =>
  `(${alias}.amount - COALESCE(${alias}.tax_amount, 0) - COALESCE(${alias}.delivery_fee, 0))`;

export function readOrderPayments(orderId: string, read: Query = query): Promise<PaymentPart[]> {
  return read(
    `SELECT id, urutan, metode, payment_method_id, jumlah, COALESCE(diterima, 0) AS diterima,
       COALESCE(kembalian, 0) AS kembalian, bagian_ke, bagian_dari, bukti
     FROM order_payments WHERE order_id = ? ORDER BY urutan`,
    [orderId],
  );
}

/**
 * Gives pulled split orders their parts, each order whole or not at all: all that lack them, or only those of the
 * list, among which one needn't search long. Where the server's payment has taken the place of another one, so do its
 * parts. Returns how many.
 */
export async function isiBagianTarikan(among?: readonly string[]): Promise<number> {
  let count = 0;
  // An error is logged and not thrown. Orders finished before it keep their parts and are in the
  // count; those still without parts are found again by the next call.
  try {
    // A dirty order is left alone as soon as it has any part. Otherwise a stored part only counts
    // if its id occurs in the pulled text, so parts of a replaced payment don't hold back the new
    // ones. The list travels as one JSON value, which needs a single placeholder however long it
    // is; an empty list matches no order.
    const orders = await queryInBackground<{ id: string; pembayaran: string }>(
      `SELECT id, pembayaran FROM orders WHERE payment_method = ? AND COALESCE(pembayaran, '') <> ''
         ${among ? 'AND id IN (SELECT value FROM json_each(?))' : ''}
         AND NOT EXISTS (SELECT 1 FROM order_payments AS bagian WHERE bagian.order_id = orders.id
           AND (orders.is_dirty = 1 OR INSTR(orders.pembayaran, bagian.id) > 0))`,
      [SPLIT_METHOD, ...(among ? [JSON.stringify(among)] : [])],
    );
    for (const { id, pembayaran } of orders) {
      const parts = pulledPartStatements(id, pembayaran);
      // Must stay before the deletion: text that yields no part would otherwise wipe the stored
      // ones.
      if (parts.length === 0) continue;
      // Deletion and new parts go in one batch, so that the old payment's parts don't remain
      // beside the new ones.
      await runBatch([
        { statement: 'DELETE FROM order_payments WHERE order_id = ?', values: [id] },
        ...parts,
      ]);
      count += parts.length;
    }
  } catch (error) {
    console.warn('[sync] rincian bayar campuran tarikan belum tersimpan:', error);
  }
  return count;
}

/**
 * Nameless money goes last, then the larger sum first, then by name. The substitute name is given
 * only after sorting, as the empty name is what marks such an entry.
 */
function sortProviders(entries: PaymentBreakdown['rincian'], label: string): PaymentBreakdown['rincian'] {
  return entries
    .toSorted(
      (a, b) =>
        Number(!a.nama) - Number(!b.nama) || b.total - a.total || a.nama.localeCompare(b.nama, 'id-ID'),
    )
    .map((entry) => ({ ...entry, nama: entry.nama || `${label} tanpa nama` }));
}

/**
 * Reads the pulled text without trusting its shape: broken JSON, or JSON that is no list, gives no
 * statements.
 */
function pulledPartStatements(orderId: string, text: string): BatchStatement[] {
  let parts: unknown;
  try {
    parts = JSON.parse(text);
  } catch {
    return [];
  }
  if (!Array.isArray(parts)) return [];
  // Number(null) would be 0, so a missing value has to be kept as null by hand.
  const numberOrNull = (value: unknown) => (value === null || value === undefined ? null : Number(value));
  return (parts as Record<string, unknown>[]).flatMap((part) => {
    // The optional access lets a null entry in the list be skipped instead of throwing. A part
    // needs a text id, since `isiBagianTarikan` recognises copied parts by it.
    if (!isSplitPartKind(part?.metode) || typeof part.id !== 'string') return [];
    return [
      {
        statement: `INSERT OR IGNORE INTO order_payments (
            id, order_id, urutan, metode, payment_method_id, jumlah, diterima, kembalian, bagian_ke, bagian_dari,
            created_at
          ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, datetime('now'))`,
        values: [
          part.id,
          orderId,
          Number(part.urutan),
          part.metode,
          (part.payment_method_id as string | undefined) ?? null,
          Number(part.jumlah ?? 0),
          Number(part.diterima ?? 0),
          Number(part.kembalian ?? 0),
          numberOrNull(part.bagian_ke),
          numberOrNull(part.bagian_dari),
        ],
      },
    ];
  });
}
