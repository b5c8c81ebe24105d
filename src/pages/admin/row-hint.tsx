import type { ReactNode } from 'react';
import { EmptyState } from '@/components/ui/StateMessage';

/**
 * Beside a list: how to open a row, until one is. An empty list has that room for itself, unless a filter empties it,
 * whose fields would move away under the finger.
 */
export function rowHint(
  message: string,
  rows: readonly unknown[] | undefined,
  { isOpened, isFiltered = false }: { isOpened: boolean; isFiltered?: boolean },
): ReactNode {
  if (rows?.length === 0 && !isFiltered) return false;
  return rows?.length && !isOpened ? <EmptyState message={message} /> : null;
}
