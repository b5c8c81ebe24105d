/*
 * Puts the expense report together from three reads of the expense service, run side by side. The
 * service is handed the background reader, so the reads don't use its default. The total, the
 * drawer's part and the count are reckoned from the list, while categories and days come from
 * queries of their own.
 */
import { query as readForReports } from '@/db/background';
import {
  expensesByCategory,
  expenseTotalsByDate,
  listExpenses,
  type ExpenseCategoryTotal,
  type ExpenseSource,
} from '@/services/cash/expense.service';
import { sumOf } from './read-in-pieces';

export interface ExpenseReport {
  /**
   * An expense without a category is given a readable name here, although the type allows null.
   */
  daftar: {
    id: string;
    expense_date: string;
    description: string;
    category_name: string | null;
    payment_source: ExpenseSource;
    amount: number;
  }[];
  kategori: (Omit<ExpenseCategoryTotal, 'category_name'> & { category_name: string | null })[];
  harian: { date: string; total: number }[];
  total: number;
  /** Paid from the drawer. */
  dari_kas: number;
  /**
   * The length of daftar.
   */
  jumlah: number;
  /** The list holds only the newest. */
  terpotong: boolean;
}

/** What running the business has cost, between two business days. */
export async function buildLocalExpenseReport(
  outletId: string,
  from: string,
  to: string,
): Promise<ExpenseReport> {
  const [expenses, kategori, harian] = await Promise.all([
    listExpenses(outletId, from, to, readForReports),
    expensesByCategory(outletId, from, to, readForReports),
    expenseTotalsByDate(outletId, from, to, readForReports),
  ]);
  // With 20,000 paid in cash and 50,000 from another source, total is 70,000, dari_kas 20,000 and
  // jumlah 2.
  return {
    daftar: expenses.map(({ id, expense_date, description, category_name, payment_source, amount }) => ({
      id,
      expense_date,
      description,
      category_name: category_name ?? '(tanpa kategori)',
      payment_source,
      amount,
    })),
    kategori,
    harian,
    total: sumOf(expenses, ({ amount }) => amount),
    dari_kas: sumOf(expenses, ({ amount, payment_source }) => (payment_source === 'cash' ? amount : 0)),
    jumlah: expenses.length,
    terpotong: false,
  };
}
