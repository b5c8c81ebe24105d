import { queryOptions } from '@tanstack/react-query';
import { needsFastArenaPoll } from '@/lib/arena/unit-state';

const POLL_MS = 15_000;
const FAST_POLL_MS = 5_000;

/** Every command to the games makes it stale. */
export const arenaMapQuery = queryOptions({
  queryKey: ['arena-meja'],
  queryFn: async () => {
    const { fetchArenaMap } = await import('./games');
    return fetchArenaMap();
  },
  meta: { outside: true },
  retry: 1,
  refetchInterval: ({ state }) => (needsFastArenaPoll(state.data) ? FAST_POLL_MS : POLL_MS),
});

/** What a game's players still owe on this tablet. */
export const sessionBillsQuery = (sessionId: string) =>
  queryOptions({
    queryKey: ['open-bill', 'bill-arena', sessionId],
    queryFn: async () => {
      const { readSessionBills } = await import('./session-bills');
      return readSessionBills(sessionId);
    },
  });
