import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { writeChecked } from './checked-change';
import { query, type BatchStatement, type Query } from './database';
import type { Tables } from './rows';
import { insertRow } from './statements';

/**
 * Lists of names that each tablet may have begun by itself before it heard of the others. Rows of the same name
 * are one entry then; all of them stay, as other rows name either. Each list has what makes two rows the same.
 */
const LISTS = {
  expense_categories: 'name, outlet_id',
  material_units: 'name',
  material_categories: 'name',
} as const;

type NamedList = keyof typeof LISTS;

/** Every name once, in their order. One of its rows stands for all: the chosen one, or else one that is in use. */
export function listNamed<List extends NamedList>(
  list: List,
  {
    outletId,
    withInactive = false,
    chosenId = '',
  }: { outletId?: string; withInactive?: boolean; chosenId?: string },
): Promise<Tables[List][]> {
  return query(
    `SELECT * FROM ${list}
     WHERE id IN (SELECT FIRST_VALUE(id) OVER (PARTITION BY ${LISTS[list]} ORDER BY id = ? DESC, is_active DESC, id)
         FROM ${list} ${ofOutlet(outletId)})
       ${withInactive ? '' : 'AND is_active = 1'} ORDER BY name`,
    outletId === undefined ? [chosenId] : [chosenId, outletId],
  );
}

/** Changes an entry with all rows of its name. */
export function changeNamed(
  list: NamedList,
  id: string,
  [column, value]: [column: 'name', value: string] | [column: 'is_active', value: 0 | 1],
): BatchStatement {
  return {
    statement: `UPDATE ${list} SET ${column} = ?, updated_at = ?, is_dirty = 1
      WHERE (${LISTS[list]}) = (SELECT ${LISTS[list]} FROM ${list} WHERE id = ?)`,
    values: [value, nowIso(), id],
  };
}

/** Fills a list that was never used. Once, also when two screens find it empty together. */
export function beginNamedList(
  list: NamedList,
  namesFor: (read: Query) => Promise<readonly string[]>,
  outletId?: string,
): Promise<void> {
  const begun = {
    condition: `EXISTS (SELECT 1 FROM ${list} ${ofOutlet(outletId)})`,
    values: outletId === undefined ? [] : [outletId],
  };
  return writeChecked(
    async (read) => {
      const [found] = await read<{ begun: number }>(`SELECT ${begun.condition} AS begun`, begun.values);
      return found?.begun ? null : namesFor(read);
    },
    (names) => ({
      obstacles: [begun],
      statements: names && names.map((name) => newNamed(list, { name, outlet_id: outletId })),
      result: undefined,
    }),
  );
}

export function newNamed(list: NamedList, entry: { name: string; outlet_id?: string }): BatchStatement {
  return insertRow(list, { id: newId(), ...entry, is_active: 1, created_at: nowIso() });
}

function ofOutlet(outletId: string | undefined): string {
  return outletId === undefined ? '' : 'WHERE outlet_id = ?';
}
