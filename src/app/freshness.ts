import type { QueryClient } from '@tanstack/react-query';
import { onTablesWritten } from '@/db/written-tables';
import { keepActiveShift } from '@/stores/active-shift.store';
import { useAppStore } from '@/stores/app.store';

/**
 * Keeps what the screens show true to the database: whatever writes a table, a sale as much as the sync,
 * makes every reader of that table read anew.
 */
export function keepFresh(cache: QueryClient): void {
  onTablesWritten((tables) => {
    void cache.invalidateQueries({
      predicate: ({ meta }) => meta?.reads?.some((table) => tables.has(table)) ?? false,
    });
  });
  onTablesWritten((tables) => {
    if (!tables.has('app_settings') && !tables.has('outlets')) return;
    const { hydrated, hydrateFromDb } = useAppStore.getState();
    if (hydrated) hydrateFromDb().catch((error: unknown) => console.warn('[setelan] tidak terbaca', error));
  });
  keepActiveShift();
}
