import { memo, type ReactNode } from 'react';

export interface Column<Row> {
  id: string;
  title: string;
  cell: (row: Row) => ReactNode;
  /** Numbers stand at the right. */
  number?: boolean;
  /** A number that a phone doesn't show as its row's main one. */
  minor?: boolean;
  /** Only where the screen is wide. */
  wideOnly?: boolean;
}

/** All columns on a tablet; on a phone each row names them below its first one and its main number. */
export function DataTable<Row>({
  label,
  columns,
  rows,
  rowKey,
  sum,
}: {
  label: string;
  /** The same ones as long as they show the same: rows that stay aren't drawn anew when a long table grows. */
  columns: readonly Column<Row>[];
  rows: readonly Row[];
  rowKey: (row: Row) => string;
  sum?: Partial<Record<string, ReactNode>>;
}) {
  return (
    <>
      <div className="tegak:hidden">
        {rows.map((row) => (
          <PhoneRow key={rowKey(row)} columns={columns} row={row} />
        ))}
        {sum && (
          <div className="border-t border-garis-kuat">
            <PhoneCells columns={columns} cell={(column) => sum[column.id]} />
          </div>
        )}
      </div>
      <table className="hidden w-full border-collapse tegak:table" aria-label={label}>
        <thead className="sticky top-0 bg-kertas text-label text-tinta-2">
          <tr className="border-b border-garis-kuat">
            {columns.map((column) => (
              <th key={column.id} scope="col" className={`${place(column)} font-tegas`}>
                {column.title}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((row) => (
            <TableRow key={rowKey(row)} columns={columns} row={row} />
          ))}
        </tbody>
        {sum && (
          <tfoot className="sticky bottom-0 bg-kertas font-tebal">
            <tr>
              {columns.map((column) => (
                <td key={column.id} className={place(column)}>
                  {sum[column.id]}
                </td>
              ))}
            </tr>
          </tfoot>
        )}
      </table>
    </>
  );
}

interface RowProps<Row> {
  columns: readonly Column<Row>[];
  row: Row;
}

const TableRow = memo(function TableRow<Row>({ columns, row }: RowProps<Row>) {
  return (
    <tr className="border-b border-garis">
      {columns.map((column) => (
        <td key={column.id} className={place(column)}>
          {column.cell(row)}
        </td>
      ))}
    </tr>
  );
}) as <Row>(props: RowProps<Row>) => ReactNode;

const PhoneRow = memo(function PhoneRow<Row>({ columns, row }: RowProps<Row>) {
  return <PhoneCells columns={columns} cell={(column) => column.cell(row)} />;
}) as <Row>(props: RowProps<Row>) => ReactNode;

function PhoneCells<Row>({
  columns: [first, ...others],
  cell,
}: {
  columns: readonly Column<Row>[];
  cell: (column: Column<Row>) => ReactNode;
}) {
  const main = others.findLast((column) => column.number && !column.minor);
  return (
    <div className="px-4 py-2.5 not-first:border-t not-first:border-garis">
      <p className="flex items-baseline justify-between gap-4">
        <span className="min-w-0 font-tegas wrap-anywhere">{cell(first!)}</span>
        {main && <span className="shrink-0">{cell(main)}</span>}
      </p>
      <p className="flex flex-wrap gap-x-4 text-label text-tinta-2 wrap-anywhere">
        {others
          .filter((column) => column !== main && cell(column) !== undefined)
          .map((column) => (
            <span key={column.id}>
              {column.title}: {cell(column)}
            </span>
          ))}
      </p>
    </div>
  );
}

function place<Row>(column: Column<Row>): string {
  return `px-4 py-3 ${column.number ? 'text-right' : 'text-left'} ${column.wideOnly ? 'hidden lebar:table-cell' : ''}`;
}
