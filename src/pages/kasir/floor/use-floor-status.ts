import { useEffect, useMemo } from 'react';
import { useNowTicker } from '@/components/use-now-ticker';
import { pendingHoldsByTable } from '@/lib/floor/online-deposit';
import { floorTableStatusOf, type FloorTableStatus } from '@/lib/floor/table-status';
import type { FloorTable } from '@/services/floor/rooms';
import { muatSetelanTersimpan } from '@/stores/online-deposits';
import { useReservasiOnlineStore } from '@/stores/online-deposits.store';

/** What each table is doing now, alike on the plan and wherever a table is chosen. */
export function useFloorStatus() {
  const now = useNowTicker();
  const { tahananHariIni, setelan: mealTimes } = useReservasiOnlineStore();
  useEffect(() => void muatSetelanTersimpan(), []);
  const statusOf = useMemo(() => {
    const holds = pendingHoldsByTable(tahananHariIni);
    return (table: FloorTable): FloorTableStatus => floorTableStatusOf(table, now, holds.get(table.id));
  }, [now, tahananHariIni]);
  return { now, mealTimes, statusOf };
}
