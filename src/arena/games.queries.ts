import { queryOptions } from '@tanstack/react-query';
import { needsFastArenaPoll } from '@/lib/arena/unit-state';

const POLL_MS = 15_000;
const FAST_POLL_MS = 5_000;

/** Every command to the games makes it stale. */
export const arenaMapQuery = queryOptions({
  queryKey: ['arena-meja'],
  queryFn: async () => {
    const { fetchArenaMap } = await import('./hall');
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

/** What the players of each game have ordered, in numbers. */
export const sessionCafesQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['open-bill', 'kafe-sesi', outletId],
    queryFn: async () => {
      const { ringkasKafePerSesi } = await import('@/services/bills/arena-bills');
      return ringkasKafePerSesi(outletId);
    },
    enabled: outletId !== '',
  });

/** The same of one game, dish by dish. */
export const sessionDishesQuery = (sessionId: string, madeOnly: boolean) =>
  queryOptions({
    queryKey: ['open-bill', 'menu-kafe', sessionId, madeOnly],
    queryFn: async () => {
      const { menuKafeSesi } = await import('@/services/bills/arena-bills');
      return menuKafeSesi(sessionId, madeOnly);
    },
  });
