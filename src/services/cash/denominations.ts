import { queryOptions } from '@tanstack/react-query';
import { getFirst, query, runBatch, type BatchStatement } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow, updateRow } from '@/db/statements';
import { newId } from '@/lib/uuid';

/** Banknotes and coins that are offered when a drawer is counted: one list for the whole business. */

export const DEFAULT_CASH_DENOMINATIONS: readonly number[] = [
  100_000, 50_000, 20_000, 10_000, 5000, 2000, 1000, 500, 200, 100,
];

export type CashDenomination = Tables['cash_denominations'];

const LIST_ORDER = 'ORDER BY sort_order, value DESC';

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
  const rows = await query<{ value: number }>(
    `SELECT value FROM cash_denominations ${withInactive ? '' : 'WHERE is_active = 1'} ${LIST_ORDER}`,
  );
  return rows.length > 0 ? rows.map(({ value }) => value) : [...DEFAULT_CASH_DENOMINATIONS];
}

export async function addCashDenomination(value: number): Promise<void> {
  if (!(value > 0)) throw new Error('Nilai pecahan harus lebih dari nol.');
  if (await getFirst('SELECT 1 FROM cash_denominations WHERE value = ?', [value])) {
    throw new Error('Pecahan itu sudah ada.');
  }
  await runBatch([insertRow('cash_denominations', { id: newId(), value, is_active: 1, sort_order: 0 })]);
}

export function setCashDenominationActive(id: string, active: boolean): Promise<void> {
  return runBatch([updateRow('cash_denominations', id, { is_active: active ? 1 : 0 })]);
}

/** What so many pieces of each value are worth. */
export function sumDenominations(counts: Readonly<Record<string, number>>): number {
  return Object.entries(counts).reduce((sum, [value, pieces]) => {
    const worth = Number(value) * pieces;
    return Number.isFinite(worth) && worth > 0 ? sum + worth : sum;
  }, 0);
}

function listDenominations(): Promise<CashDenomination[]> {
  return query(`SELECT * FROM cash_denominations ${LIST_ORDER}`);
}

/** Two screens may open on the empty list at once, and no index keeps the values apart. */
function addMissingStatement(value: number, position: number): BatchStatement {
  return {
    statement: `INSERT INTO cash_denominations (id, value, is_active, sort_order, is_dirty)
      SELECT ?, ?, 1, ?, 1 WHERE NOT EXISTS (SELECT 1 FROM cash_denominations WHERE value = ?)`,
    values: [newId(), value, position, value],
  };
}
