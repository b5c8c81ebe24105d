import type { ReactNode } from 'react';

export interface Column<Row> {
  id: string;
  title: string;
  cell: (row: Row) => ReactNode;
  /** Numbers stand at the right. */
  number?: boolean;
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
  columns: readonly Column<Row>[];
  rows: readonly Row[];
  rowKey: (row: Row) => string;
  sum?: Partial<Record<string, ReactNode>>;
}) {
  const [first, ...others] = columns;
  const main = others.findLast((column) => column.number);
  const place = (column: Column<Row>) =>
    `px-4 py-3 ${column.number ? 'text-right' : 'text-left'} ${column.wideOnly ? 'hidden lebar:table-cell' : ''}`;
  const listRow = (key: string, cell: (column: Column<Row>) => ReactNode) => (
    <div key={key} className="px-4 py-2.5 not-first:border-t not-first:border-garis">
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
  return (
    <>
      <div className="tegak:hidden">
        {rows.map((row) => listRow(rowKey(row), (column) => column.cell(row)))}
        {sum && <div className="border-t border-garis-kuat">{listRow('', (column) => sum[column.id])}</div>}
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
            <tr key={rowKey(row)} className="border-b border-garis">
              {columns.map((column) => (
                <td key={column.id} className={place(column)}>
                  {column.cell(row)}
                </td>
              ))}
            </tr>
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
