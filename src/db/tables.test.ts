/*
 * Holds lists kept elsewhere against the facts in `TABLES`: two must name the same tables in
 * whatever order, the third must put parents first.
 */
import { expect, test } from 'vitest';
import { CLEARED_TABLES } from '@/services/device/clear-steps';
import { TRANSACTION_TABLES } from '@/sync/pull/transaction-tables';
import { PROPOSAL_TABLES } from '@/sync/ground/synced-tables';
import { factsOf, TABLES, tablesWith } from './tables';
import type { TableName } from './written-tables';

test('lists with an order of their own leave out no table that belongs there', () => {
  const isOfOutlet = (table: TableName): boolean => {
    const { ofOutlet, partOf } = factsOf(table);
    // Climbs as far as needed: `order_item_modifiers` leads to `order_items`, then to `orders`,
    // which is `ofOutlet`.
    return ofOutlet || (partOf !== undefined && isOfOutlet(partOf[1]));
  };
  const cleared = (Object.keys(TABLES) as TableName[]).filter(isOfOutlet);
  expect(new Set(CLEARED_TABLES)).toEqual(new Set(cleared));
  expect(new Set(PROPOSAL_TABLES)).toEqual(new Set(tablesWith('sent', 'proposal')));
});

test('a changed row from the server comes in after the rows that it names', () => {
  const place = (table: string) => (TRANSACTION_TABLES as string[]).indexOf(table);
  // A parent outside the list has place -1 and never counts as late. Each listed table must have
  // `refers`, or this throws.
  const tooEarly = TRANSACTION_TABLES.filter((table) =>
    Object.values(factsOf(table).refers!).some((parent) => place(parent) > place(table)),
  );
  expect(tooEarly).toEqual([]);
});
