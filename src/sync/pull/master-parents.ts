import type { ForeignKey } from '@/db/foreign-keys';
import { count } from '@/lib/counts';
import { textOf } from '@/lib/parse-object';
import { findExistingValues } from './existing';
import type { PulledRow } from '@/sync/ground/statement';

/** Without such a parent, the row comes in all the same. */
const SOFT_MASTER_REFERENCES = new Set([
  'menu_items.kitchen_id',
  'menu_items.category_id',
  'inventory_materials.category_id',
]);

export interface CheckedMasters {
  diterima: Map<string, PulledRow[]>;
  /** By table: rows whose parent is missing here, and references that were left out instead. */
  ditahan: Record<string, number>;
  dilepas: Record<string, number>;
}

/**
 * Sorts out the rows whose parents neither come with this pull nor stand here: the database would refuse them.
 * Master data comes whole each time, so the next pull brings them again.
 */
export async function checkPulledMasterParents(
  lists: readonly (readonly [table: string, rows: readonly PulledRow[]])[],
  foreignKeys: readonly ForeignKey[],
  knownParents: ReadonlyMap<string, ReadonlySet<string>>,
  toBeDeleted: ReadonlyMap<string, ReadonlySet<string>>,
): Promise<CheckedMasters> {
  const checked: CheckedMasters = { diterima: new Map(), ditahan: {}, dilepas: {} };
  for (const [table, rows] of lists) {
    const keys = foreignKeys.filter((key) => key.tabel === table);
    const present = new Map<ForeignKey, ReadonlySet<string>>();
    for (const key of rows.length > 0 ? keys : []) {
      present.set(key, await presentParents(key, rows, checked.diterima, knownParents, toBeDeleted));
    }
    const accepted = rows.flatMap((row): PulledRow[] => {
      const released: string[] = [];
      for (const key of keys) {
        const value = row[key.kolom];
        if (value === null || value === undefined || present.get(key)!.has(textOf(value))) continue;
        if (key.wajib || !SOFT_MASTER_REFERENCES.has(`${table}.${key.kolom}`)) {
          count(checked.ditahan, table);
          return [];
        }
        released.push(key.kolom);
      }
      for (const _column of released) count(checked.dilepas, table);
      return [{ ...row, ...Object.fromEntries(released.map((column) => [column, null])) }];
    });
    checked.diterima.set(table, accepted);
  }
  return checked;
}

async function presentParents(
  { induk, kolomInduk, kolom }: ForeignKey,
  rows: readonly PulledRow[],
  accepted: ReadonlyMap<string, readonly PulledRow[]>,
  knownParents: ReadonlyMap<string, ReadonlySet<string>>,
  toBeDeleted: ReadonlyMap<string, ReadonlySet<string>>,
): Promise<Set<string>> {
  const present = new Set([
    ...(accepted.get(induk) ?? []).map((row) => String(row[kolomInduk])),
    ...(knownParents.get(induk) ?? []),
  ]);
  const unknown = new Set(
    rows
      .map((row) => row[kolom])
      .filter((value): value is string => Boolean(value) && !present.has(String(value))),
  );
  const leaving = kolomInduk === 'id' ? toBeDeleted.get(induk) : undefined;
  for (const value of await findExistingValues(induk, kolomInduk, [...unknown])) {
    if (!leaving?.has(value)) present.add(value);
  }
  return present;
}
