import { query } from '@/db/background';
import { readTableColumns, type TableColumn } from '@/db/table-columns';

export type PulledColumns = ReadonlyMap<string, ReadonlyMap<string, TableColumn>>;

let known: Promise<PulledColumns> | undefined;

/** The columns of every table: names in statements never come from the server unchecked. */
export function loadPulledColumns(): Promise<PulledColumns> {
  known ??= readTableColumns(query).catch((error: unknown) => {
    known = undefined;
    throw error;
  });
  return known;
}
