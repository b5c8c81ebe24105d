import { QueryClient } from '@tanstack/react-query';
import { useAuthStore } from '@/stores/auth.store';
import { hasReadTables, noteTables } from './freshness';

/** The one cache of the process. The database is local, so nothing waits for a connection. */
export function createQueryClient(): QueryClient {
  return new QueryClient({
    defaultOptions: {
      queries: {
        persister: noteTables,
        // Who has read tables hears when they are written; everybody else asks anew whenever a screen opens.
        staleTime: (query) => (hasReadTables(query) ? Number.POSITIVE_INFINITY : 0),
        retry: 1,
        refetchOnWindowFocus: false,
        networkMode: 'always',
      },
      mutations: { retry: 0, networkMode: 'always' },
    },
  });
}

/** What one user has read must not flash up for the next. */
export function clearCacheOnUserChange(cache: QueryClient): void {
  useAuthStore.subscribe((now, before) => {
    if (before.currentUser && now.currentUser?.id !== before.currentUser.id) cache.clear();
  });
}
