import { queryOptions } from '@tanstack/react-query';
import type { CarWashActor } from './car-wash';

const POLL_MS = 5_000;

/** The vehicles that are here. Every step with one of them makes it stale. */
export const carWashBoardQuery = (actor: CarWashActor | null) =>
  queryOptions({
    queryKey: ['cuci-papan', actor?.id],
    queryFn: async () => {
      const { fetchCarWashBoard } = await import('./car-wash');
      return fetchCarWashBoard(actor);
    },
    meta: { outside: true },
    enabled: actor !== null,
    retry: 1,
    refetchInterval: POLL_MS,
  });
