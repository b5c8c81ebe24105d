import type { InvalidateQueryFilters, Query, QueryClient, QueryPersister } from '@tanstack/react-query';
import { counterAtRest } from '@/db/database';
import { notingTables } from '@/db/read-tables';
import { onTablesWritten } from '@/db/written-tables';
import { tellRereading } from '@/lib/rereading';
import { keepActiveShift } from '@/stores/active-shift.store';
import { useAppStore } from '@/stores/app.store';
import { keepOffers } from '@/stores/offers.store';

declare module '@tanstack/react-query' {
  interface Register {
    queryMeta: {
      /**
       * It asks the server, a file or a device too, and does so anew whenever a screen opens. All else is read
       * anew once a table is written that stands in its SQL.
       */
      outside?: true;
    };
  }
}

/** Into which tables each answer of the cache has looked. */
const tablesOf = new WeakMap<Query, ReadonlySet<string>>();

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
    const rereading = counterAtRest().then(() => {
      written = undefined;
      return cache.invalidateQueries(readersOf(gathered));
    });
    tellRereading(rereading);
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

/** Runs whatever the cache reads, and learns from its SQL which tables it looks into. */
export const noteTables: QueryPersister = async (read, context, query) => {
  if (query.meta?.outside) return read(context);
  const tables = new Set<string>();
  // At once: what is written while it still reads may be missing in its answer.
  tablesOf.set(query, tables);
  let isOld = false;
  const stop = onTablesWritten((written) => (isOld ||= meet(tables, written)));
  try {
    return await notingTables(tables, () => read(context));
  } finally {
    stop();
    if (isOld) setTimeout(() => void readAgain(context.client, query, tables));
  }
};

/** The cache has taken an answer for news that was overtaken by a change, and would show it until the next one. */
async function readAgain(cache: QueryClient, query: Query, tables: ReadonlySet<string>): Promise<void> {
  await counterAtRest();
  const isLast = tablesOf.get(query) === tables;
  if (isLast) await cache.invalidateQueries({ predicate: (one) => one === query });
}

export function hasReadTables(query: Query): boolean {
  return Boolean(tablesOf.get(query)?.size);
}

function readersOf(tables: ReadonlySet<string>): InvalidateQueryFilters {
  return { predicate: (query) => meet(tablesOf.get(query) ?? new Set(), tables) };
}

function meet(some: ReadonlySet<string>, others: ReadonlySet<string>): boolean {
  return [...some].some((table) => others.has(table));
}
