import { queryOptions } from '@tanstack/react-query';
import { query, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow, updateRow } from '@/db/statements';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';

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
    queryFn: () => listExpenseCategories(outletId),
  });

export const allExpenseCategoriesQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['expense-categories-all', outletId],
    queryFn: () => listExpenseCategories(outletId, true),
  });

export function listExpenseCategories(outletId: string, withInactive = false): Promise<ExpenseCategory[]> {
  const active = withInactive ? '' : 'AND is_active = 1';
  return query(`SELECT * FROM expense_categories WHERE outlet_id = ? ${active} ORDER BY name`, [outletId]);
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
      ? updateRow('expense_categories', input.id, { name })
      : newCategoryStatement(input.outletId, name),
  ]);
}

export function setExpenseCategoryActive(id: string, isActive: boolean): Promise<void> {
  return runBatch([updateRow('expense_categories', id, { is_active: isActive ? 1 : 0 })]);
}

/** Gives an outlet that never had a category the usual ones. */
export async function seedDefaultExpenseCategories(outletId: string): Promise<void> {
  if ((await listExpenseCategories(outletId, true)).length > 0) return;
  await runBatch(DEFAULT_EXPENSE_CATEGORIES.map((name) => newCategoryStatement(outletId, name)));
}

function newCategoryStatement(outletId: string, name: string) {
  const category = { id: newId(), outlet_id: outletId, name, is_active: 1, created_at: nowIso() };
  return insertRow('expense_categories', category);
}
