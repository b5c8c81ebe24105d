import type { ReactNode } from 'react';
import { Amount } from '@/components/ui/Amount';
import type { Column } from '@/components/ui/DataTable';
import { formatQtyUnit } from '@/lib/money/quantity';

/** The kinds of columns that the reports' tables have. */
export interface ColumnKinds<Row> {
  text: (id: string, title: string, cell: (row: Row) => ReactNode) => Column<Row>;
  /** At the right, too, with its unit or its own look. */
  quantity: (id: string, title: string, cell: (row: Row) => ReactNode) => Column<Row>;
  count: (id: string, title: string, valueOf: (row: Row) => number) => Column<Row>;
  /** With a dash, nothing isn't written: only some rows have such an amount. */
  money: (
    id: string,
    title: string,
    valueOf: (row: Row) => number,
    look?: { dash?: boolean; tone?: string },
  ) => Column<Row>;
}

export function columnKinds<Row>(): ColumnKinds<Row> {
  return {
    text: (id, title, cell) => ({ id, title, cell }),
    quantity: (id, title, cell) => ({ id, title, number: true, minor: true, cell }),
    count: (id, title, valueOf) => ({
      id,
      title,
      number: true,
      cell: (row) => valueOf(row).toLocaleString('id-ID'),
    }),
    money: (id, title, valueOf, { dash = false, tone } = {}) => ({
      id,
      title,
      number: true,
      cell: (row) => {
        const value = valueOf(row);
        return dash && value === 0 ? '—' : <Amount value={value} size="baris" className={tone} />;
      },
    }),
  };
}

export const quantityText = (quantity: number, unit: string | null) => formatQtyUnit(quantity, unit);
