/*
 * Looks on the server for receivables, purchases and returned deposits that were paid more than
 * once, and reports those about which this tablet holds no notice. The server's records say what
 * was paid, and the tablet's own database says which rows it has and what it has told. An empty
 * list means that nothing was left untold.
 */
import { familyOf } from '@/lib/derived-id';
import { groupBy } from '@/lib/group-by';
import { textOf } from '@/lib/parse-object';
import type { Business } from '#test/central-server/business';
import { isForOutlet } from '#test/central-server/sync/outlets';
import type { Row } from '#test/central-server/sync/records';
import { derived } from '#test/central-server/sync/sums';
import type { Counters } from './counters';

/** Money that two tablets took or gave for the same thing, before either could know, and that a tablet hasn't told. */
export function untoldDoubles(
  { sync: { records } }: Business,
  { tablet: { database }, cashier }: Counters,
): string[] {
  // A tablet answers only for rows of its own outlet that have already reached its database.
  const isOwn = (table: string) => (row: Row) =>
    isForOutlet(records, table, row, cashier.counter.outlet.id) &&
    database.selectValue(`SELECT 1 FROM ${table} WHERE id = ?`, [textOf(row.id)]) === 1;
  const overpaid = (table: string, payments: string, column: string, total: string) => {
    const paid = groupBy(records.rows(payments), (row) => row[column]);
    const sum = (id: unknown) => (paid.get(id) ?? []).reduce((all, { amount }) => all + Number(amount), 0);
    // A difference of up to 1 passes: with 50000 due, 50001 paid is fine, but two payments of
    // 50000 are not.
    return records
      .rows(table)
      .filter(isOwn(table))
      .filter((row) => sum(row.id) > Number(derived(records, table, row)[total]) + 1);
  };
  const refunds = records
    .rows('cash_mutations')
    .filter(({ jenis }) => jenis === 'dp_kembali')
    .filter(isOwn('cash_mutations'));
  // Refunds of one family return the same deposit. The earliest counts as due, so three of them
  // leave two to report.
  const again = [...groupBy(refunds, ({ id }) => familyOf(textOf(id))).values()].flatMap((rows) =>
    rows.toSorted((one, other) => (textOf(one.created_at) < textOf(other.created_at) ? -1 : 1)).slice(1),
  );
  // A notice is stored under 'uang_silang:' followed by the row's id, and a row that has one is
  // dropped.
  return [
    ...overpaid('receivables', 'receivable_payments', 'receivable_id', 'amount'),
    ...overpaid('purchase_orders', 'supplier_payments', 'purchase_order_id', 'total_amount'),
    ...again,
  ]
    .filter(
      ({ id }) =>
        !database.selectValue("SELECT 1 FROM app_settings WHERE key = 'uang_silang:' || ?", [textOf(id)]),
    )
    .map(({ id }) => `more was paid for ${textOf(id)} than was due, and nobody is told`);
}
