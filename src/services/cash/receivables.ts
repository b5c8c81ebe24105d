import { queryOptions } from '@tanstack/react-query';
import { logAction } from '@/db/audit';
import { writeChecked } from '@/db/checked-change';
import { customerNameSql } from '@/db/customer-name';
import { getFirst, query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow } from '@/db/statements';
import { committed } from '@/lib/committed';
import { serverNowIso } from '@/lib/server-clock';
import { nowIso, todayWib } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { hearNewsFirst } from '@/services/central/hear-news';
import { assertCashShift, readCashShift } from './cash-shift';
import { assertPayable, type DebtPaymentInput } from './debt-cash';
import { moveDrawerCash } from './drawer-movement';

export type Receivable = Tables['receivables'];
export type ListedReceivable = Receivable & { order_number: string | null };
export type ReceivablePayment = Tables['receivable_payments'];

export interface ReceivableSummary {
  total_outstanding: number;
  count_open: number;
  count_overdue: number;
  count_settled: number;
}

type ReceivableStatus = 'open' | 'settled';

export const receivablesQuery = (outletId: string, status: ReceivableStatus) =>
  queryOptions({
    queryKey: ['receivables', outletId, status],
    queryFn: () => listReceivables(outletId, status),
  });

export const receivableSummaryQuery = (outletId: string, today: string) =>
  queryOptions({
    queryKey: ['receivable-summary', outletId, today],
    queryFn: () => summarizeReceivables(outletId, today),
  });

export const receivablePaymentsQuery = (receivableId: string) =>
  queryOptions({
    queryKey: ['receivable-payments', receivableId],
    queryFn: () => listReceivablePayments(receivableId),
  });

/** What is still owed comes first, then the newest. */
export function listReceivables(
  outletId: string,
  status: 'all' | ReceivableStatus = 'all',
): Promise<ListedReceivable[]> {
  return query(
    `SELECT r.*, ${customerNameSql('r')} AS customer_name, orders.local_order_number AS order_number
     FROM receivables AS r LEFT JOIN orders ON orders.id = r.order_id
     WHERE r.outlet_id = ? ${status === 'all' ? '' : 'AND r.status = ?'} ORDER BY r.status, r.created_at DESC`,
    status === 'all' ? [outletId] : [outletId, status],
  );
}

export function listReceivablePayments(receivableId: string): Promise<ReceivablePayment[]> {
  return query('SELECT * FROM receivable_payments WHERE receivable_id = ? ORDER BY paid_at DESC', [
    receivableId,
  ]);
}

/** A debt that is due today isn't late yet. */
export async function summarizeReceivables(outletId: string, today = todayWib()): Promise<ReceivableSummary> {
  const row = await getFirst<ReceivableSummary>(
    `SELECT COALESCE(SUM(amount - paid_amount), 0) AS total_outstanding, COUNT(*) AS count_open,
       COALESCE(SUM(due_date < ?1), 0) AS count_overdue,
       (SELECT COUNT(*) FROM receivables WHERE outlet_id = ?2 AND status = 'settled') AS count_settled
     FROM receivables WHERE outlet_id = ?2 AND status = 'open'`,
    [today, outletId],
  );
  return row!;
}

/** Another tablet has taken the goods back, while the guest stands here with the money. */
const GONE =
  'Data piutang tidak ditemukan. Penjualannya sudah diretur atau dibatalkan, jadi jangan terima uangnya.';

/** Takes an instalment on what a customer owes. */
export async function recordReceivablePayment(
  input: DebtPaymentInput & { receivableId: string },
): Promise<void> {
  const { receivableId, shiftId, amount, method, userId } = input;
  await hearNewsFirst();
  const debt = await writeChecked(
    async (read) => {
      const [receivable] = await read<Receivable>('SELECT * FROM receivables WHERE id = ?', [receivableId]);
      return { receivable, drawer: await readCashShift(read, shiftId, receivable?.outlet_id ?? '') };
    },
    ({ receivable, drawer }) => {
      if (!receivable) throw new Error(GONE);
      if (receivable.status === 'settled') throw new Error('Piutang ini sudah lunas.');
      assertPayable(amount, receivable.amount - receivable.paid_amount, 'piutang');
      const isCash = method === 'cash';
      if (isCash) assertCashShift(drawer, shiftId, receivable.outlet_id, 'receivable');
      const description = `Pelunasan bon: ${receivable.customer_name}`;
      const cash = moveDrawerCash(isCash ? shiftId : null, { type: 'cash_in', amount, description, userId });
      const now = nowIso();
      return {
        obstacles: [
          {
            condition:
              'NOT EXISTS (SELECT 1 FROM receivables WHERE id = ? AND amount = ? AND paid_amount IS ? AND status IS ?)',
            values: [receivableId, receivable.amount, receivable.paid_amount, receivable.status],
          },
          ...cash.obstacles,
        ],
        statements: [
          ...cash.statements,
          insertRow('receivable_payments', {
            id: newId(),
            receivable_id: receivableId,
            shift_id: shiftId,
            cash_mutation_id: cash.movementId,
            amount,
            method,
            paid_at: now,
            notes: input.notes?.trim() || null,
            created_by: userId,
            created_at: now,
          }),
          // Added where it is stored. A last rupiah that nobody has counts as paid.
          {
            statement: `UPDATE receivables SET paid_amount = paid_amount + ?,
                status = CASE WHEN paid_amount + ? >= amount - 1 THEN 'settled' ELSE 'open' END,
                updated_at = ?, is_dirty = 1 WHERE id = ?`,
            values: [amount, amount, serverNowIso(), receivableId],
          },
        ],
        result: receivable,
      };
    },
  );
  const stored = await getFirst<{ status: string }>('SELECT status FROM receivables WHERE id = ?', [
    receivableId,
  ]);
  void logAction({
    category: 'order',
    action: 'receivable_payment',
    userId,
    targetId: receivableId,
    targetType: 'receivable',
    detail: { amount, method, settled: stored?.status === 'settled' },
  });
  if (!shiftId) return;
  committed({
    kind: 'cash',
    userId,
    outletId: debt.outlet_id,
    shiftId,
    money: [{ method, amount }],
    reason: 'pelunasan_tunai',
    note: `Pelunasan bon: ${debt.customer_name}`,
  });
}
