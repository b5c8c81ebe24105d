import { queryOptions } from '@tanstack/react-query';
import type { CarWashActor } from './car-wash';

const POLL_MS = 5_000;
const CONFIG_POLL_MS = 60_000;

/**
 * What is offered here, and by whom. The home screen tells the menus: once they know that it is switched off, they
 * lead away from its screen, and nobody could read why.
 */
export const carWashConfigQuery = queryOptions({
  queryKey: ['cuci-konfig'],
  queryFn: async () => {
    const { fetchCarWashConfig } = await import('./car-wash');
    return fetchCarWashConfig();
  },
  meta: { outside: true },
  retry: 1,
  refetchInterval: CONFIG_POLL_MS,
});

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
