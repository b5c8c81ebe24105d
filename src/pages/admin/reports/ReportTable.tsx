/*
 * Wraps a DataTable in a titled panel and gives its columns ready-made kinds of cells.
 */
import type { ReactNode } from 'react';
import { DataTable, type Column } from '@/components/ui/DataTable';
import { Panel } from '@/components/ui/Panel';
import { columnKinds, type ColumnKinds } from './cells';

/** One list of a report, with what is to be known about it below. */
export function ReportTable<Row>({
  title,
  label = title,
  rows,
  rowKey,
  columns,
  sum,
  note,
}: {
  title?: string;
  /**
   * Names the table; falls back to the title, so a list without a title should be given a label.
   */
  label?: string;
  rows: readonly Row[];
  rowKey: (row: Row) => string;
  /**
   * A function, so that the column helpers arrive already typed for this Row.
   */
  columns: (of: ColumnKinds<Row>) => Column<Row>[];
  sum?: Partial<Record<string, ReactNode>>;
  note?: string;
}) {
  return (
    <section className="flex min-w-0 flex-col gap-2">
      <Panel title={title} flush>
        <DataTable label={label ?? ''} columns={columns(columnKinds<Row>())} {...{ rows, rowKey, sum }} />
      </Panel>
      {note && <p className="text-label text-tinta-2">{note}</p>}
    </section>
  );
}
