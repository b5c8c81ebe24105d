import { queryOptions } from '@tanstack/react-query';
import { runBatch } from '@/db/database';
import { beginNamedList, changeNamed, listNamed, newNamed } from '@/db/named-lists';
import type { Tables } from '@/db/rows';
import { readServerConnection } from '@/services/central/server-connection';

export type ExpenseCategory = Tables['expense_categories'];

const DEFAULT_EXPENSE_CATEGORIES = [
  'Gaji & Upah',
  'Sewa Tempat',
  'Listrik & Air',
  'Gas',
  'Internet & Telepon',
  'Perlengkapan',
  'Transportasi',
  'Perawatan Alat',
  'Lain-lain',
];

/** The categories that new expenses can be put under. */
export const expenseCategoriesQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['kategori-belanja', outletId],
    queryFn: () => readExpenseCategories(outletId),
  });

export const allExpenseCategoriesQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['expense-categories-all', outletId],
    queryFn: () => listExpenseCategories(outletId, true),
  });

/** A tablet that works alone begins the list for whoever asks first. */
export async function readExpenseCategories(outletId: string): Promise<ExpenseCategory[]> {
  if (!(await readServerConnection()).tersambung) await seedDefaultExpenseCategories(outletId);
  return listExpenseCategories(outletId);
}

export function listExpenseCategories(outletId: string, withInactive = false): Promise<ExpenseCategory[]> {
  return listNamed('expense_categories', { outletId, withInactive });
}

export async function saveExpenseCategory(input: {
  id?: string;
  outletId: string;
  name: string;
}): Promise<void> {
  const name = input.name.trim();
  if (!name) throw new Error('Nama kategori wajib diisi.');
  await runBatch([
    input.id
      ? changeNamed('expense_categories', input.id, ['name', name])
      : newNamed('expense_categories', { name, outlet_id: input.outletId }),
  ]);
}

export function setExpenseCategoryActive(id: string, isActive: boolean): Promise<void> {
  return runBatch([changeNamed('expense_categories', id, ['is_active', isActive ? 1 : 0])]);
}

/** Gives an outlet that never had a category the usual ones. */
export function seedDefaultExpenseCategories(outletId: string): Promise<void> {
  return beginNamedList('expense_categories', async () => DEFAULT_EXPENSE_CATEGORIES, outletId);
}
