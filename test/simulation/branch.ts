import { databaseFrom, databaseImage } from '#test/database';
import { textOf } from '@/lib/parse-object';

export const BRANCH_ID = 'cabang';

/** What each outlet has of its own, and by which columns other rows name it. */
const OWN = [
  'loyalty_programs',
  'loyalty_tiers',
  'loyalty_members',
  'delivery_partners',
  'dining_rooms',
  'dining_tables',
  'outlet_stocks',
];
const NAMED_IN = [
  ['loyalty_members', 'tier_id'],
  ['dining_tables', 'room_id'],
] as const;

/** Ids stay what they are elsewhere: random to look at. */
const ofBranch = (column: string) => `'cab' || substr(${column}, 4)`;

export interface Branch {
  image: Uint8Array;
  /** What the server has of it beside what is the whole business's, by table. */
  rows: Map<string, Record<string, unknown>[]>;
}

/** The second outlet: it sells the same dishes, has the same people, and everything else for itself. */
export function prepareBranch(mainImage: Uint8Array, mainId: string): Branch {
  const database = databaseFrom(mainImage);
  const withOutlet = database.selectValues(
    `SELECT t.name FROM sqlite_schema AS t, pragma_table_info(t.name) AS c
     WHERE t.type = 'table' AND c.name = 'outlet_id'`,
  );
  database.exec(`
    PRAGMA foreign_keys = OFF;
    DELETE FROM outlets WHERE id = '${BRANCH_ID}';
    UPDATE outlets SET id = '${BRANCH_ID}', name = 'Cabang', tax_rate = 5, service_charge_rate = 0;
    INSERT INTO outlets (id, name) VALUES ('${mainId}', 'Pusat');
    ${withOutlet.map((table) => `UPDATE ${textOf(table)} SET outlet_id = '${BRANCH_ID}' WHERE outlet_id = '${mainId}';`).join('')}
    ${OWN.map((table) => `UPDATE ${table} SET id = ${ofBranch('id')};`).join('')}
    ${NAMED_IN.map(([table, column]) => `UPDATE ${table} SET ${column} = ${ofBranch(column)};`).join('')}
    UPDATE app_settings SET value = '${BRANCH_ID}' WHERE value = '${mainId}';
    UPDATE app_settings SET key = 'kosong_ke:${BRANCH_ID}' WHERE key LIKE 'kosong_ke:%';
  `);
  const rowsOf = (table: string) => database.selectObjects(`SELECT * FROM ${table}`);
  const rows = new Map(OWN.map((table) => [table, rowsOf(table)]));
  rows.set('outlets', database.selectObjects('SELECT * FROM outlets WHERE id = ?', [BRANCH_ID]));
  const image = databaseImage(database);
  database.close();
  return { image, rows };
}
