import { useQuery } from '@tanstack/react-query';
import { carWashBoardQuery } from '@/arena/car-wash.queries';
import type { TagState } from '@/components/ui/StateTag';
import { useArenaMap } from '@/components/use-arena-map';
import type { ArenaMap } from '@/lib/arena/records';
import type { CarWashVehicle, VehicleStatus } from '@/lib/arena/car-wash';
import { useAppStore } from '@/stores/app.store';
import { refreshCarWashConfig } from '@/stores/arena-settings';
import { useCarWashActor } from '@/stores/car-wash-actor';

export interface TileBadge {
  text: string;
  state: TagState;
}

const POLL_MS = 30_000;
const SWITCHES_MS = 5 * 60_000;

/** How busy the games and the car wash are. Without the server, nobody knows. */
export function useHallBadges({ hasCarWash }: { hasCarWash: boolean }): {
  arena?: TileBadge;
  cuci?: TileBadge;
} {
  const outletId = useAppStore((state) => state.outlet?.id);
  const actor = useCarWashActor();
  const enabled = Boolean(outletId);
  const { data: answer } = useArenaMap({ enabled, retry: false, refetchInterval: POLL_MS });
  useQuery({
    queryKey: ['beranda-cuci-atur', outletId],
    queryFn: async () => {
      await refreshCarWashConfig();
      return null;
    },
    meta: { outside: true },
    enabled,
    refetchInterval: SWITCHES_MS,
  });
  const { data: vehicles } = useQuery({
    ...carWashBoardQuery(actor),
    enabled: enabled && hasCarWash && actor !== null,
    retry: false,
    refetchInterval: POLL_MS,
  });
  return {
    arena: answer && arenaBadge(answer.peta),
    cuci: vehicles && carWashBadge(vehicles),
  };
}

function arenaBadge({ unit }: ArenaMap): TileBadge | undefined {
  const playing = unit.filter(({ sesi }) => sesi).length;
  if (unit.length === 0) return undefined;
  return { text: `${playing} main · ${unit.length - playing} kosong`, state: playing > 0 ? 'info' : 'baik' };
}

function carWashBadge(vehicles: readonly CarWashVehicle[]): TileBadge {
  const count = (status: VehicleStatus) => vehicles.filter((vehicle) => vehicle.status === status).length;
  const [waiting, washing, ready] = [count('antre'), count('dicuci'), count('selesai')];
  if (ready > 0) return { text: `${ready} siap diambil`, state: 'baik' };
  return { text: `${waiting} antre · ${washing} dicuci`, state: waiting + washing > 0 ? 'info' : 'baik' };
}
