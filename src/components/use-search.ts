import { useDeferredValue, useMemo } from 'react';
import { narrowingSearch } from '@/lib/narrowing-search';

/**
 * What of a long list fits the search. Whoever types never waits for it: the field shows each letter at once, and
 * the list follows. `matches` stays the same from one drawing to the next.
 */
export function useSearch<Row>(
  rows: readonly Row[] | undefined,
  typed: string,
  matches: (row: Row, sought: string) => boolean,
): readonly Row[] | undefined {
  const sought = useDeferredValue(typed);
  const search = useMemo(() => rows && narrowingSearch(rows, matches), [rows, matches]);
  return search?.(sought);
}
