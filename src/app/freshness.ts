import type { InvalidateQueryFilters, QueryClient } from '@tanstack/react-query';
import { counterAtRest } from '@/db/database';
import { onTablesWritten } from '@/db/written-tables';
import { keepActiveShift } from '@/stores/active-shift.store';
import { useAppStore } from '@/stores/app.store';
import { keepOffers } from '@/stores/offers.store';

/**
 * Keeps what the screens show true to the database: whatever writes a table, a sale as much as the sync,
 * makes every reader of that table read anew. What was read before is out of date at once, but the screens wait
 * for the sale to end: it would stand behind them at each of its steps. Returns the way to stop.
 */
export function keepFresh(cache: QueryClient): () => void {
  let written: Set<string> | undefined;
  const stopReaders = onTablesWritten((tables) => {
    void cache.invalidateQueries({ ...readersOf(tables), refetchType: 'none' });
    if (written) return tables.forEach((table) => written!.add(table));
    const gathered = (written = new Set(tables));
    void counterAtRest().then(() => {
      written = undefined;
      return cache.invalidateQueries(readersOf(gathered));
    });
  });
  const stopSettings = onTablesWritten((tables) => {
    if (!tables.has('app_settings') && !tables.has('outlets')) return;
    const { hydrated, hydrateFromDb } = useAppStore.getState();
    if (hydrated) hydrateFromDb().catch((error: unknown) => console.warn('[setelan] tidak terbaca', error));
  });
  const stopShift = keepActiveShift();
  const stopOffers = keepOffers();
  return () => [stopReaders, stopSettings, stopShift, stopOffers].forEach((stop) => stop());
}

function readersOf(tables: ReadonlySet<string>): InvalidateQueryFilters {
  return { predicate: ({ meta }) => meta?.reads?.some((table) => tables.has(table)) ?? false };
}
