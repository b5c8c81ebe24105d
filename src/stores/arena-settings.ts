import { arenaScreenTitle } from '@/lib/arena/unit-kinds';
import type { ArenaMap } from '@/lib/arena/records';
import { useAppStore } from './app.store';

/** What the server has last said of the games and the car wash, so that the menus need not ask it. */

export const ARENA_KIND_KEY = 'arena_jenis';
export const ARENA_SWITCH_KEY = 'arena_outlet_aktif';
const CAR_WASH_KEY = 'cuci_outlet_aktif';
const CAR_WASH_FINISHES_KEY = 'cuci_outlet_selesaikan';

/** Whether this outlet rents out tables or courts. */
export function useArenaEnabled(): boolean {
  return useAppStore((state) => state.settings[ARENA_SWITCH_KEY] !== '0');
}

export const useArenaScreenVisible = useArenaEnabled;

export function useArenaScreenTitle(): string {
  return arenaScreenTitle(useAppStore((state) => state.settings[ARENA_KIND_KEY]));
}

export async function mirrorArenaMap({ arena_aktif, jenis }: ArenaMap): Promise<void> {
  await mirrorSwitch(ARENA_SWITCH_KEY, arena_aktif);
  if (jenis) await mirror(ARENA_KIND_KEY, jenis);
}

/** Asks the server whether there are games here. */
export const refreshArenaSettings = quietly(async () => {
  const { fetchArenaMap } = await import('@/arena/hall');
  await mirrorArenaMap((await fetchArenaMap()).peta);
});

/** The same for the car wash. */
export const refreshCarWashConfig = quietly(async () => {
  const { fetchCarWashConfig } = await import('@/arena/car-wash');
  const config = await fetchCarWashConfig();
  await mirrorSwitch(CAR_WASH_KEY, config.aktif);
  // A server that lets nobody finish may leave it out.
  await mirrorSwitch(CAR_WASH_FINISHES_KEY, config.selesaikan === true);
});

/** Never fails, as the menus then stay as they are; whoever asks meanwhile waits for the same answer. */
function quietly(task: () => Promise<unknown>): () => Promise<void> {
  let running: Promise<void> | undefined;
  return () => {
    running ??= task()
      .then(
        () => undefined,
        () => undefined,
      )
      .finally(() => {
        running = undefined;
      });
    return running;
  };
}

async function mirrorSwitch(key: string, isOn: unknown): Promise<void> {
  if (typeof isOn === 'boolean') await mirror(key, isOn ? '1' : '0');
}

async function mirror(key: string, value: string): Promise<void> {
  const { settings, setSetting } = useAppStore.getState();
  if (settings[key] !== value) await setSetting(key, value).catch(() => undefined);
}
