import { queryOptions } from '@tanstack/react-query';
import { getFirst, query, runBatch, type BatchStatement } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow } from '@/db/statements';
import { newId } from '@/lib/uuid';

/** Banknotes and coins that are offered when a drawer is counted: one list for the whole business. */

export const DEFAULT_CASH_DENOMINATIONS: readonly number[] = [
  100_000, 50_000, 20_000, 10_000, 5000, 2000, 1000, 500, 200, 100,
];

export type CashDenomination = Pick<Tables['cash_denominations'], 'id' | 'value' | 'is_active'>;

export const allDenominationsQuery = queryOptions({
  queryKey: ['denominations-all'],
  queryFn: seedCashDenominations,
});

export const activeDenominationsQuery = queryOptions({
  queryKey: ['denominations-active'],
  queryFn: () => listCashDenominationValues(),
});

/** The whole list, which begins with the usual values when it was never used. */
export async function seedCashDenominations(): Promise<CashDenomination[]> {
  const listed = await listDenominations();
  if (listed.length > 0) return listed;
  await runBatch(DEFAULT_CASH_DENOMINATIONS.map((value, position) => addMissingStatement(value, position)));
  return listDenominations();
}

/** What a drawer is counted with. Without any value left, that is the usual list. */
export async function listCashDenominationValues(withInactive = false): Promise<number[]> {
  const listed = (await listDenominations()).filter((one) => withInactive || one.is_active === 1);
  return listed.length > 0 ? listed.map(({ value }) => value) : [...DEFAULT_CASH_DENOMINATIONS];
}

export async function addCashDenomination(value: number): Promise<void> {
  if (!(value > 0)) throw new Error('Nilai pecahan harus lebih dari nol.');
  if (await getFirst('SELECT 1 FROM cash_denominations WHERE value = ?', [value])) {
    throw new Error('Pecahan itu sudah ada.');
  }
  await runBatch([insertRow('cash_denominations', { id: newId(), value, is_active: 1, sort_order: 0 })]);
}

export function setCashDenominationActive(id: string, active: boolean): Promise<void> {
  return runBatch([
    {
      statement: `UPDATE cash_denominations SET is_active = ?, is_dirty = 1
        WHERE value = (SELECT value FROM cash_denominations WHERE id = ?)`,
      values: [active ? 1 : 0, id],
    },
  ]);
}

/** What so many pieces of each value are worth. */
export function sumDenominations(counts: Readonly<Record<string, number>>): number {
  return Object.entries(counts).reduce((sum, [value, pieces]) => {
    const worth = Number(value) * pieces;
    return Number.isFinite(worth) && worth > 0 ? sum + worth : sum;
  }, 0);
}

/** Each value once: another tablet or the dashboard may have the same one under an id of its own. */
function listDenominations(): Promise<CashDenomination[]> {
  return query(
    `SELECT MIN(id) AS id, value, MAX(is_active) AS is_active FROM cash_denominations
     GROUP BY value ORDER BY MIN(sort_order), value DESC`,
  );
}

/** Two screens may open on the empty list at once, and no index keeps the values apart. */
function addMissingStatement(value: number, position: number): BatchStatement {
  return {
    statement: `INSERT INTO cash_denominations (id, value, is_active, sort_order, is_dirty)
      SELECT ?, ?, 1, ?, 1 WHERE NOT EXISTS (SELECT 1 FROM cash_denominations WHERE value = ?)`,
    values: [newId(), value, position, value],
  };
}
