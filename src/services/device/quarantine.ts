import type { BatchStatement, Query, Row } from '@/db/database';
import { insertRow } from '@/db/statements';
import { factsOf } from '@/db/tables';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import type { ClearStep } from './clear-steps';

const MOST_PASSES = 6;
const MOST_PARENTS = 5;

type Collected = Map<string, Map<string, Row>>;

/** Copies every unsent row, with all that belongs to it, to where the owner decides about it. */
export async function quarantineUnsentRows(
  read: Query,
  steps: readonly ClearStep[],
  outletId: string,
  counter: number | null,
): Promise<BatchStatement[]> {
  // Parents before children. The parts of a mixed payment have no mark of their own: they come with their order.
  const tables = [
    ...steps.filter(({ isSent }) => isSent).toReversed(),
    steps.find(({ table }) => table === 'order_payments')!,
  ];
  const collected: Collected = new Map(tables.map(({ table }) => [table, new Map()]));
  const collect = (table: string, rows: Row[]): boolean => {
    const known = collected.get(table)!;
    const before = known.size;
    for (const row of rows) if (!known.has(String(row.id))) known.set(String(row.id), row);
    return known.size > before;
  };
  for (const { table, where, isSent } of tables) {
    if (!isSent) continue;
    collect(table, await read(`SELECT * FROM ${table} WHERE (${where}) AND is_dirty = 1`, [outletId]));
  }
  for (let pass = 0, found = true; found && pass < MOST_PASSES; pass += 1) {
    found = false;
    for (const { table, where } of tables) {
      const [column, parent] = factsOf(table).partOf ?? [];
      if (!column || !parent) continue;
      const parents = collected.get(parent)!;
      const children = await read<Row>(
        `SELECT * FROM ${table} WHERE (${where}) AND ${column} IN (SELECT value FROM json_each(?2))`,
        [outletId, JSON.stringify([...parents.keys()])],
      );
      if (collect(table, children)) found = true;
      const missing = [...collected.get(table)!.values()]
        .map((row) => row[column])
        .filter((id) => id !== null && !parents.has(String(id)));
      const above = await read<Row>(`SELECT * FROM ${parent} WHERE id IN (SELECT value FROM json_each(?))`, [
        JSON.stringify(missing),
      ]);
      if (collect(parent, above)) found = true;
    }
  }
  const [clearing, now] = [newId(), nowIso()];
  return tables.flatMap(({ table }, position) =>
    [...collected.get(table)!].map(([id, row]) =>
      insertRow('karantina_kosong', {
        id: newId(),
        outlet_id: outletId,
        kosong_ke_asal: counter,
        kelompok: `${clearing}|${rootOf(collected, table, row)}`,
        tabel: table,
        baris_id: id,
        urutan: position,
        isi: JSON.stringify(row),
        dibuat: now,
      }),
    ),
  );
}

/** The row that all of one matter hang on: "orders:…". */
function rootOf(collected: Collected, table: string, row: Row): string {
  let [rootTable, root] = [table, row];
  for (let step = 0; step < MOST_PARENTS; step += 1) {
    const [column, parent] = factsOf(rootTable).partOf ?? [];
    const above = column && parent && collected.get(parent)?.get(String(root[column]));
    if (!above) break;
    [rootTable, root] = [parent, above];
  }
  return `${rootTable}:${String(root.id)}`;
}
