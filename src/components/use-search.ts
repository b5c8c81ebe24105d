import { useMemo } from 'react';
import { narrowingSearch } from '@/lib/narrowing-search';

/** What of a long list fits the search. `matches` stays the same from one drawing to the next. */
export function useSearch<Row>(
  rows: readonly Row[] | undefined,
  sought: string,
  matches: (row: Row, sought: string) => boolean,
): readonly Row[] | undefined {
  const search = useMemo(() => rows && narrowingSearch(rows, matches), [rows, matches]);
  return search?.(sought);
}
