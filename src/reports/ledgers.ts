/*
 * Draws up accounts of what is owed, to a supplier or by a customer. Both ledgers read debts,
 * payments and the sum of what came before the period side by side; balanced then puts the
 * movements in order and carries the balance through them. Debts must be passed to it ahead of
 * payments. The list of customers shares the ledger's expressions for name and debt, so a name
 * from it finds the same bills.
 */
import { customerNameSql } from '@/db/customer-name';
import { query } from '@/db/background';
import { toRangeEndIso, toRangeStartIso } from '@/lib/report-period';
import { wibDaySql } from './counted-sales';
import { PURCHASED_SQL } from './purchases';

export interface LedgerEntry {
  /** Business day. */
  date: string;
  description: string;
  /** Raises what is owed. */
  debit: number;
  credit: number;
  /** What is owed after it. */
  balance: number;
}

export interface LedgerReport {
  opening_balance: number;
  entries: LedgerEntry[];
  closing_balance: number;
}

/**
 * The balance is missing until the movements of both kinds are in order.
 */
type Movement = Omit<LedgerEntry, 'balance'>;

/** What the business owed a supplier: purchases against payments. */
export async function supplierLedger(
  supplierId: string,
  from: string,
  to: string,
): Promise<LedgerReport & { supplier_id: string; supplier_name: string }> {
  // Purchases carry a business day and are compared with from and to; payments carry a moment and
  // need the exact bounds.
  const [start, end] = [toRangeStartIso(from), toRangeEndIso(to)];
  // The opening sum stops right where the period starts, by day for purchases and by moment for
  // payments, so nothing counts in both. Cancelled purchases are left out of it. COALESCE makes a
  // side without rows 0, since a null would swallow the other side as well.
  const [[supplier], purchases, payments, [before]] = await Promise.all([
    query<{ name: string }>('SELECT name FROM suppliers WHERE id = ?', [supplierId]),
    query<Movement>(
      `SELECT purchase_date AS date, TRIM('Pembelian ' || COALESCE(invoice_number, '')) AS description,
         total_amount AS debit, 0 AS credit
       FROM purchase_orders AS beli WHERE ${PURCHASED_SQL} AND supplier_id = ? ORDER BY created_at`,
      [from, to, supplierId],
    ),
    query<Movement>(
      `SELECT ${wibDaySql('paid_at')} AS date, 0 AS debit, amount AS credit,
         'Pembayaran' || COALESCE(' (' || NULLIF(method, '') || ')', '') AS description
       FROM supplier_payments WHERE supplier_id = ? AND ${timeBetweenSql('paid_at')} ORDER BY paid_at`,
      [supplierId, start, end],
    ),
    query<{ owed: number }>(
      `SELECT COALESCE((SELECT SUM(total_amount) FROM purchase_orders
           WHERE supplier_id = ?1 AND purchase_date < ?2 AND dibatalkan_pada IS NULL), 0)
         - COALESCE((SELECT SUM(amount) FROM supplier_payments
           WHERE supplier_id = ?1 AND julianday(paid_at) < julianday(?3)), 0) AS owed`,
      [supplierId, from, start],
    ),
  ]);
  // A supplier that isn't found still gets a ledger, as purchases and payments are matched by id.
  return {
    supplier_id: supplierId,
    supplier_name: supplier?.name ?? '(supplier terhapus)',
    ...balanced(before!.owed, [...purchases, ...payments]),
  };
}

/** Of a sale that was called off after an instalment, nothing more is owed. */
const OWED_SQL = `CASE r.status WHEN 'settled' THEN MIN(r.amount, r.paid_amount) ELSE r.amount END`;

/** What a customer owed the business: bills on account against instalments. */
export async function customerLedger(
  customerName: string,
  from: string,
  to: string,
): Promise<LedgerReport & { customer_name: string }> {
  const period = [toRangeStartIso(from), toRangeEndIso(to)];
  // A payment doesn't name the customer; its receivable does.
  const paid = `FROM receivable_payments AS bayar JOIN receivables AS r ON r.id = bayar.receivable_id`;
  // Has to stand before the period in the SQL: SQLite numbers a bare ? one above the highest so
  // far, so after ?1 the bounds become ?2 and ?3.
  const isTheirs = `${customerNameSql('r')} = ?1`;
  // A settled bill of 100,000 with 40,000 paid enters as a debt of 40,000, so that its payment
  // brings the balance back to zero. The opening sum uses the same expression, or the balance
  // would jump depending on where the period starts.
  const [debts, payments, [before]] = await Promise.all([
    query<Movement>(
      `SELECT ${wibDaySql('r.created_at')} AS date, ${OWED_SQL} AS debit, 0 AS credit,
         COALESCE('Bon — ' || NULLIF(r.notes, ''), 'Bon baru') AS description
       FROM receivables AS r WHERE ${isTheirs} AND ${timeBetweenSql('r.created_at')} ORDER BY r.created_at`,
      [customerName, ...period],
    ),
    query<Movement>(
      `SELECT ${wibDaySql('bayar.paid_at')} AS date, 0 AS debit, bayar.amount AS credit,
         'Pelunasan (' || bayar.method || ')' AS description
       ${paid} WHERE ${isTheirs} AND ${timeBetweenSql('bayar.paid_at')} ORDER BY bayar.paid_at`,
      [customerName, ...period],
    ),
    query<{ owed: number }>(
      `SELECT COALESCE((SELECT SUM(${OWED_SQL}) FROM receivables AS r
           WHERE ${isTheirs} AND julianday(r.created_at) < julianday(?2)), 0)
         - COALESCE((SELECT SUM(bayar.amount) ${paid}
           WHERE ${isTheirs} AND julianday(bayar.paid_at) < julianday(?2)), 0) AS owed`,
      [customerName, period[0]!],
    ),
  ]);
  return { customer_name: customerName, ...balanced(before!.owed, [...debts, ...payments]) };
}

/** Who has bought on account in the period, with what is still open of that. */
export function listLedgerCustomers(
  from: string,
  to: string,
): Promise<{ customer_name: string; outstanding: number }[]> {
  // The period picks the bills by their own date, but payments count whenever they were made.
  // Customers who have paid everything stay in the list, with 0.
  return query(
    `SELECT ${customerNameSql('r')} AS customer_name, SUM(${OWED_SQL} - r.paid_amount) AS outstanding
     FROM receivables AS r WHERE ${timeBetweenSql('r.created_at')}
     GROUP BY 1 ORDER BY outstanding DESC, customer_name`,
    [toRangeStartIso(from), toRangeEndIso(to)],
  );
}

/** Compared as times: those from the server may be written otherwise. */
function timeBetweenSql(column: string): string {
  // Both ends belong to the period. As numbers, the same moment written with Z or with an offset
  // compares as equal, which text would not.
  return `julianday(${column}) BETWEEN julianday(?) AND julianday(?)`;
}

/** What raises the debt comes first within a day. */
function balanced(opening: number, movements: readonly Movement[]): LedgerReport {
  // toSorted is stable and compares the day alone, so debts passed in first stay ahead of payments
  // of that day, and each kind keeps the order of its query.
  let balance = opening;
  const entries = movements
    .toSorted((a, b) => a.date.localeCompare(b.date))
    .map((movement) => {
      // Depends on the sort above. From an opening 10,000, a debit of 50,000 and a credit of
      // 20,000 on one day give 60,000 and then 40,000.
      balance += movement.debit - movement.credit;
      return { ...movement, balance };
    });
  // Without movements the closing balance is the opening one.
  return { opening_balance: opening, entries, closing_balance: balance };
}
