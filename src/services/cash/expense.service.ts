import { queryOptions } from '@tanstack/react-query';
import { logAction } from '@/db/audit';
import { writeChecked } from '@/db/checked-change';
import { query, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow, updateRow } from '@/db/statements';
import { validateExpenseDate } from '@/lib/cash/expense-date';
import { derivedId } from '@/lib/derived-id';
import { committed } from '@/lib/committed';
import { canViewProfitReport, PESAN_BIAYA_HANYA_BERHAK_LABA } from '@/lib/people/hak-akses';
import type { StaffActor } from '@/lib/people/kebijakan-staf';
import { nowIso, todayWib } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { may, readPeople, requireRight } from '@/services/accounts/rights/person';
import { assertCashShift, readCashShift } from './cash-shift';
import { assertWithinDrawerCash } from './drawer-cash';
import { moveDrawerCash } from './drawer-movement';

export type Expense = Tables['expenses'];
export type ExpenseSource = 'cash' | 'bank' | 'other';
export type ListedExpense = Expense & OfDrawer & { category_name: string | null };

/** Of the drawer that was open when it was recorded; nothing is known of another tablet's. */
interface OfDrawer {
  shift_status: Tables['shifts']['status'] | null;
  shift_holder: string | null;
}

export interface ExpenseInput {
  outletId: string;
  categoryId: string | null;
  /** The recorder's open shift. */
  shiftId: string | null;
  description: string;
  amount: number;
  expenseDate: string;
  paymentSource: ExpenseSource;
  isRecurring: boolean;
  notes: string | null;
  userId: string;
}

export const PESAN_BIAYA_SUDAH_DIBATALKAN = 'Biaya ini sudah dibatalkan.';
export const PESAN_BELANJA_LACI_LAIN =
  'Belanja ini dibayar dari laci perangkat lain. Batalkan dari perangkat yang mencatatnya.';
export const PESAN_BELANJA_DARI_DASHBOARD =
  'Belanja ini dicatat dari dashboard. Batalkan dari dashboard supaya laporan pusat ikut berubah.';

export const EXPENSE_PAYMENT_SOURCE_LABELS = {
  cash: 'Tunai (laci)',
  bank: 'Transfer bank',
  other: 'Lainnya',
} as const satisfies Record<ExpenseSource, string>;

export const expensesQuery = (outletId: string, from: string, to: string) =>
  queryOptions({
    queryKey: ['expenses', outletId, from, to],
    queryFn: () => listExpenses(outletId, from, to),
  });

export const expensesByCategoryQuery = (outletId: string, from: string, to: string) =>
  queryOptions({
    queryKey: ['expenses-by-cat', outletId, from, to],
    queryFn: () => expensesByCategory(outletId, from, to),
  });

/** Records what the business has spent; cash leaves the open drawer in the same change. */
export async function recordExpense(input: ExpenseInput): Promise<string> {
  const { amount, userId, outletId, shiftId, expenseDate, paymentSource } = input;
  const today = todayWib();
  const expense = await writeChecked(
    (read) => readFacts(read, input),
    (facts) => decideExpense(facts, input, today),
  );
  const { id, description } = expense;
  const about = { category: 'expense', userId, targetType: 'expense', targetId: id } as const;
  void logAction({ ...about, action: 'create', detail: { amount, description, source: paymentSource } });
  if (expenseDate < today) {
    void logAction({ ...about, action: 'backdate', detail: { tanggal: expenseDate, dicatat: today } });
  }
  if (shiftId) {
    committed({
      kind: 'cash',
      userId,
      outletId,
      shiftId,
      money: [{ method: paymentSource === 'cash' ? 'cash' : 'transfer', amount }],
      reason: 'kas_keluar',
      note: `Biaya: ${description}`,
    });
  }
  return id;
}

/** Takes an expense back. What it took from an open drawer returns there as a movement of its own. */
export async function cancelExpense(expenseId: string, userId: string): Promise<void> {
  const returnId = derivedId(expenseId, 'batal');
  const cancelled = await writeChecked(
    async (read) => {
      const [expense] = await read<Expense & OfDrawer & { isReturned: number }>(
        `SELECT e.*, ${OF_DRAWER_SQL}, EXISTS (SELECT 1 FROM cash_mutations WHERE id = ?) AS isReturned
         FROM expenses AS e WHERE e.id = ?`,
        [returnId, expenseId],
      );
      return { expense, person: (await readPeople(read, [userId]))(userId) };
    },
    ({ expense, person }) => {
      assertMayManageExpenses(person);
      if (!expense) throw new Error('Biaya tidak ditemukan.');
      const refusal = whyExpenseStays(expense);
      if (refusal) throw new Error(refusal);
      // Another tablet's cancellation may have come in by halves.
      const isInDrawer = expense.cash_mutation_id && !expense.isReturned;
      const returned = moveDrawerCash(isInDrawer ? expense.shift_id : null, {
        id: returnId,
        type: 'cash_in',
        amount: expense.amount,
        description: `Pembatalan biaya: ${expense.description}`,
        userId,
      });
      return {
        obstacles: [
          { condition: '(SELECT cancelled_at FROM expenses WHERE id = ?) IS NOT NULL', values: [expenseId] },
          ...returned.obstacles,
        ],
        statements: [...returned.statements, updateRow('expenses', expenseId, { cancelled_at: nowIso() })],
        result: expense,
      };
    },
  );
  void logAction({
    category: 'expense',
    action: 'delete',
    userId,
    targetId: expenseId,
    targetType: 'expense',
    detail: { amount: cancelled.amount, description: cancelled.description },
  });
}

/** What can't be cancelled here, and why; the screen says so before it asks. */
export function whyExpenseStays(expense: Expense & OfDrawer): string | null {
  if (expense.cancelled_at) return PESAN_BIAYA_SUDAH_DIBATALKAN;
  if (expense.akun_kas_id) return PESAN_BELANJA_DARI_DASHBOARD;
  if (!expense.cash_mutation_id) return null;
  if (!expense.shift_status) return PESAN_BELANJA_LACI_LAIN;
  return expense.shift_status === 'closed'
    ? 'Biaya tunai dari shift yang sudah ditutup tidak boleh dihapus karena akan mengubah rekonsiliasi historis.'
    : null;
}

/** The operations here judge whom they have read with their other facts. */
export function assertCanManageExpenses(userId: string): Promise<void> {
  return requireRight(userId, canViewProfitReport, PESAN_BIAYA_HANYA_BERHAK_LABA);
}

/** Expenses from one day to another, both included, newest first. Cancelled expenses are in none of these answers. */
export function listExpenses(
  outletId: string,
  from: string,
  to: string,
  read: Query = query,
): Promise<ListedExpense[]> {
  return read(
    `SELECT e.*, ${OF_DRAWER_SQL}, c.name AS category_name FROM expenses AS e
     LEFT JOIN expense_categories AS c ON c.id = e.category_id
     WHERE ${STANDING_SQL} ORDER BY e.expense_date DESC, e.created_at DESC`,
    [outletId, from, to],
  );
}

export interface ExpenseCategoryTotal {
  category_id: string | null;
  category_name: string;
  jumlah: number;
  total: number;
}

export function expensesByCategory(
  outletId: string,
  from: string,
  to: string,
  read: Query = query,
): Promise<ExpenseCategoryTotal[]> {
  return read(
    `SELECT MIN(e.category_id) AS category_id, COALESCE(c.name, '(tanpa kategori)') AS category_name,
       COUNT(*) AS jumlah, SUM(e.amount) AS total
     FROM expenses AS e LEFT JOIN expense_categories AS c ON c.id = e.category_id
     WHERE ${STANDING_SQL} GROUP BY c.name ORDER BY total DESC`,
    [outletId, from, to],
  );
}

export function expenseTotalsByDate(
  outletId: string,
  from: string,
  to: string,
  read: Query = query,
): Promise<{ date: string; total: number }[]> {
  return read(
    `SELECT e.expense_date AS date, SUM(e.amount) AS total FROM expenses AS e
     WHERE ${STANDING_SQL} GROUP BY e.expense_date ORDER BY e.expense_date`,
    [outletId, from, to],
  );
}

export async function sumExpenses(
  outletId: string,
  from: string,
  to: string,
  read: Query = query,
): Promise<number> {
  const sum = `SELECT COALESCE(SUM(e.amount), 0) AS total FROM expenses AS e WHERE ${STANDING_SQL}`;
  return (await read<{ total: number }>(sum, [outletId, from, to]))[0]!.total;
}

const OF_DRAWER_SQL = `(SELECT status FROM shifts WHERE id = e.shift_id) AS shift_status,
  (SELECT name FROM users WHERE id = (SELECT user_id FROM shifts WHERE id = e.shift_id)) AS shift_holder`;
const STANDING_SQL = 'e.outlet_id = ? AND e.expense_date BETWEEN ? AND ? AND e.cancelled_at IS NULL';

type Facts = Awaited<ReturnType<typeof readFacts>>;

async function readFacts(read: Query, { outletId, shiftId, userId }: ExpenseInput) {
  const [person, drawer] = await Promise.all([
    readPeople(read, [userId]),
    readCashShift(read, shiftId, outletId),
  ]);
  return { person: person(userId), drawer };
}

function assertMayManageExpenses(person: StaffActor | null): void {
  if (!may(person, canViewProfitReport)) throw new Error(PESAN_BIAYA_HANYA_BERHAK_LABA);
}

function decideExpense({ person, drawer }: Facts, input: ExpenseInput, today: string) {
  const { outletId, shiftId, amount, expenseDate, paymentSource, userId, isRecurring } = input;
  assertMayManageExpenses(person);
  const refusal = validateExpenseDate(expenseDate, today, person?.role === 'owner');
  if (refusal) throw new Error(refusal);
  const description = input.description.trim();
  if (!description) throw new Error('Keterangan biaya wajib diisi.');
  if (!(amount > 0)) throw new Error('Nominal biaya harus lebih dari nol.');
  if (!Number.isFinite(amount)) throw new Error('Nominal biaya tidak valid.');
  const cashShiftId = paymentSource === 'cash' ? shiftId : null;
  if (paymentSource === 'cash') assertCashShift(drawer, shiftId, outletId, 'expense');
  if (cashShiftId) assertWithinDrawerCash(drawer.expected, amount, 'Biaya tunai');
  const cash = moveDrawerCash(cashShiftId, {
    type: 'cash_out',
    amount,
    description: `Biaya: ${description}`,
    userId,
  });
  const id = newId();
  return {
    obstacles: cash.obstacles,
    statements: [
      ...cash.statements,
      insertRow('expenses', {
        id,
        outlet_id: outletId,
        category_id: input.categoryId,
        shift_id: shiftId,
        cash_mutation_id: cash.movementId,
        description,
        amount,
        expense_date: expenseDate,
        payment_source: paymentSource,
        is_recurring: isRecurring ? 1 : 0,
        recurring_period: isRecurring ? 'monthly' : null,
        notes: input.notes?.trim() || null,
        created_by: userId,
        created_at: nowIso(),
      }),
    ],
    result: { id, description },
  };
}
