import { query } from '@/db/background';
import type { Row } from '@/db/database';
import { groupBy } from '@/lib/group-by';
import { formatRupiah } from '@/lib/money/money';
import { textOf } from '@/lib/parse-object';
import { loadPulledColumns } from './ground/pulled-columns';
import { tableLabel } from './ground/held-rows-texts';
import { keyColumnOf } from './ground/synced-tables';

/** By which people know a row, whatever its table calls it. */
const NAMES = ['name', 'description', 'customer_name', 'table_number', 'invoice_number', 'code'];
/** A row without a name is known by what it is about. */
const SUBJECTS: Readonly<Record<string, string>> = {
  item_id: 'SELECT name FROM menu_items',
  material_id: 'SELECT name FROM inventory_materials',
  output_material_id: 'SELECT name FROM inventory_materials',
  supplier_id: 'SELECT name FROM suppliers',
  member_id: 'SELECT name FROM loyalty_members',
  voucher_id: 'SELECT code FROM vouchers',
  user_id: 'SELECT name FROM users',
  receivable_id: 'SELECT customer_name FROM receivables',
  order_id: 'SELECT local_order_number FROM orders',
};
const REMARKS = ['reason', 'notes'];
const AMOUNTS = ['amount', 'total_amount', 'total_cost', 'base_price', 'price'];

interface NamedRow {
  tabel: string;
  baris_id: string;
}

/** Says of each row what it is: "biaya Es batu, Rp 20.000". Of one that has gone, only its kind. */
export async function nameRows<One extends NamedRow>(
  rows: readonly One[],
): Promise<(One & { nama: string })[]> {
  const columns = await loadPulledColumns();
  const found = new Map<string, Row>();
  for (const [table, group] of groupBy(rows, ({ tabel }) => tabel)) {
    const known = columns.get(table);
    if (!known) continue;
    const key = keyColumnOf(table);
    const shown = [
      `${key} AS kunci`,
      ...[...NAMES, ...REMARKS, ...AMOUNTS].filter((column) => known.has(column)),
      ...Object.entries(SUBJECTS)
        .filter(([column]) => known.has(column))
        .map(([column, name]) => `(${name} WHERE id = ${table}.${column}) AS ${column}`),
    ];
    const stored = await query(
      `SELECT ${shown.join(', ')} FROM ${table} WHERE ${key} IN (SELECT value FROM json_each(?))`,
      [JSON.stringify(group.map(({ baris_id }) => baris_id))],
    );
    for (const row of stored) found.set(`${table}:${textOf(row.kunci)}`, row);
  }
  return rows.map((row) => ({
    ...row,
    nama: describe(row.tabel, found.get(`${row.tabel}:${row.baris_id}`)),
  }));
}

function describe(table: string, row: Row = {}): string {
  const name = [...NAMES, ...Object.keys(SUBJECTS), ...REMARKS]
    .map((column) => textOf(row[column]))
    .find((text) => text.trim());
  const amount = AMOUNTS.map((column) => row[column]).find((value) => typeof value === 'number');
  const subject = name ? `${tableLabel(table)} ${name}` : tableLabel(table);
  return amount === undefined ? subject : `${subject}, ${formatRupiah(amount)}`;
}
