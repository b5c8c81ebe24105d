import { query, type BatchStatement } from './database';

/** A column that names a row of another table. */
export interface ForeignKey {
  tabel: string;
  kolom: string;
  induk: string;
  kolomInduk: string;
  /** The column may not be empty. */
  wajib: boolean;
}

/** Where rows name a parent. */
export interface ChildReference {
  tabel: string;
  kolom: string;
  /** Set to NULL when the parent goes, instead of keeping it. */
  lepas: boolean;
  /** Declared in the schema, so that the database holds it too. */
  kunciAsing: boolean;
}

export type ChildReferenceMap = ReadonlyMap<string, readonly ChildReference[]>;

const RELEASED_REFERENCES = new Set(['menu_items.kitchen_id']);

/** References that the schema doesn't declare. */
const EXTRA_CHILD_REFERENCES: readonly [parent: string, child: ChildReference][] = [
  ['loyalty_members', { tabel: 'loyalty_point_logs', kolom: 'member_id', lepas: false, kunciAsing: false }],
  [
    'loyalty_members',
    { tabel: 'loyalty_birthday_claims', kolom: 'member_id', lepas: false, kunciAsing: false },
  ],
  ['loyalty_members', { tabel: 'receivables', kolom: 'member_id', lepas: false, kunciAsing: false }],
  // A guest has paid a deposit for it.
  ['menu_items', { tabel: 'reservasi_barang', kolom: 'menu_item_id', lepas: false, kunciAsing: false }],
  ['loyalty_tiers', { tabel: 'loyalty_members', kolom: 'tier_id', lepas: true, kunciAsing: false }],
];

const KEYS_SQL = `SELECT t.name AS tabel, f."from" AS kolom, f."table" AS induk,
    COALESCE(f."to", 'id') AS kolomInduk, MAX(c."notnull", c.pk > 0) AS wajib
  FROM sqlite_schema AS t, pragma_foreign_key_list(t.name) AS f, pragma_table_info(t.name) AS c
  WHERE t.type = 'table' AND c.name = f."from"`;

/** Of every table. */
export async function readForeignKeys(): Promise<ForeignKey[]> {
  return (await query<ForeignKey>(KEYS_SQL)).map(toForeignKey);
}

/** Every table that others refer to, with those references. */
export async function buildChildReferenceMap(): Promise<ChildReferenceMap> {
  const map = new Map<string, ChildReference[]>();
  const add = (parent: string, child: ChildReference) => {
    const known = map.get(parent) ?? [];
    if (known.some(({ tabel, kolom }) => tabel === child.tabel && kolom === child.kolom)) return;
    map.set(parent, [...known, child]);
  };
  for (const { tabel, kolom, induk } of await query<ForeignKey>(KEYS_SQL)) {
    add(induk, { tabel, kolom, lepas: RELEASED_REFERENCES.has(`${tabel}.${kolom}`), kunciAsing: true });
  }
  for (const [parent, child] of EXTRA_CHILD_REFERENCES) add(parent, child);
  return map;
}

/**
 * Moves every reference to one row over to another. Between the two halves nothing that the database checks
 * points to either row, so that is where the parent's own change belongs.
 */
export async function repointReferences(
  table: string,
  oldId: string,
  newId: string,
  references?: ChildReferenceMap,
): Promise<[first: BatchStatement[], second: BatchStatement[]]> {
  const [first, second]: [BatchStatement[], BatchStatement[]] = [[], []];
  for (const { tabel, kolom, kunciAsing } of (references ?? (await buildChildReferenceMap())).get(table) ??
    []) {
    if (!kunciAsing) {
      second.push({
        statement: `UPDATE "${tabel}" SET "${kolom}" = ? WHERE "${kolom}" = ?`,
        values: [newId, oldId],
      });
      continue;
    }
    const children = await query<{ rowid: number }>(`SELECT rowid FROM "${tabel}" WHERE "${kolom}" = ?`, [
      oldId,
    ]);
    if (children.length === 0) continue;
    const rows = JSON.stringify(children.map(({ rowid }) => rowid));
    // One that names somebody else by now is left alone.
    const where = `WHERE rowid IN (SELECT value FROM json_each(?)) AND "${kolom}"`;
    first.push({ statement: `UPDATE "${tabel}" SET "${kolom}" = NULL ${where} = ?`, values: [rows, oldId] });
    second.push({
      statement: `UPDATE "${tabel}" SET "${kolom}" = ? ${where} IS NULL`,
      values: [newId, rows],
    });
  }
  return [first, second];
}

function toForeignKey(row: ForeignKey): ForeignKey {
  return { ...row, wajib: Boolean(row.wajib) };
}
