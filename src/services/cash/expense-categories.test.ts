import { beforeEach, expect, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import { outletHere } from '#test/sale';
import { query, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { insertRow } from '@/db/statements';
import { expensesByCategory } from './expense.service';
import {
  listExpenseCategories,
  readExpenseCategories,
  saveExpenseCategory,
  seedDefaultExpenseCategories,
  setExpenseCategoryActive,
} from './expense-categories';

let outletId: string;

beforeEach(async () => {
  await openTestDatabase({ sample: true });
  outletId = (await outletHere()).id;
});

test.each([
  ['a tablet that works alone has the usual ones for whoever needs them first', false, 9],
  ['a connected one leaves them to the owner’s screen', true, 0],
])('%s', async (_case, isLinked, expected) => {
  if (isLinked) {
    await runBatch([
      settingUpsertStatement('sync_server_ready', '1'),
      settingUpsertStatement('server_url', 'https://pusat'),
    ]);
  }
  // The cashier's and the owner's screen may open together.
  const [categories] = await Promise.all([readExpenseCategories(outletId), readExpenseCategories(outletId)]);
  expect(categories).toHaveLength(expected);
  expect(await query('SELECT 1 FROM expense_categories')).toHaveLength(expected);
});

test('a category that two tablets have made is one: listed, renamed, switched off and added up', async () => {
  await seedDefaultExpenseCategories(outletId);
  const [gas] = (await listExpenseCategories(outletId)).filter(({ name }) => name === 'Gas');
  const twin = { id: '0', outlet_id: outletId, name: 'Gas', is_active: 0 };
  const expense = { outlet_id: outletId, description: 'Gas', expense_date: '2026-12-29' };
  await runBatch([
    insertRow('expense_categories', twin),
    insertRow('expense_categories', { ...twin, id: 'cabang', outlet_id: 'cabang' }),
    insertRow('expenses', { ...expense, id: 'a', category_id: gas!.id, amount: 20_000 }),
    insertRow('expenses', { ...expense, id: 'b', category_id: twin.id, amount: 25_000 }),
  ]);
  const named = async (name: string) =>
    (await listExpenseCategories(outletId, true)).filter((category) => category.name === name);
  // New expenses can't go under one that is switched off.
  expect(await named('Gas')).toMatchObject([{ id: gas!.id, is_active: 1 }]);

  await saveExpenseCategory({ id: gas!.id, outletId, name: 'Elpiji' });
  expect(await named('Gas')).toEqual([]);
  await setExpenseCategoryActive(gas!.id, false);
  expect(await named('Elpiji')).toMatchObject([{ is_active: 0 }]);
  expect(await listExpenseCategories(outletId)).toHaveLength(8);
  expect(await expensesByCategory(outletId, '2026-12-29', '2026-12-29')).toMatchObject([
    { category_name: 'Elpiji', jumlah: 2, total: 45_000 },
  ]);
  expect(await listExpenseCategories('cabang', true)).toMatchObject([{ name: 'Gas' }]);
});
