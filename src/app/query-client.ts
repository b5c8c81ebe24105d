import { QueryClient } from '@tanstack/react-query';
import { useAuthStore } from '@/stores/auth.store';

/** The one cache of the process. The database is local, so nothing waits for a connection. */
export function createQueryClient(): QueryClient {
  return new QueryClient({
    defaultOptions: {
      queries: { staleTime: 30_000, retry: 1, refetchOnWindowFocus: false, networkMode: 'always' },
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
