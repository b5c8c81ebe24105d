import { useState } from 'react';
import type { ArenaUnit } from '@/lib/arena/records';
import { currentUserId } from '@/stores/auth.store';
import type { OpenCentralBill } from '@/pages/kasir/open-bill/use-open-central-bill';
import { useReadHallAnew } from './use-arena-command';

/** Stops a game's clock and leads to its bill. */
export function useFinishGame(openBill: OpenCentralBill, onDone: (refusal: string | null) => void) {
  const readHallAnew = useReadHallAnew();
  // A game's screen stays until the bill is open, though the hall knows no such game any more.
  const [ending, setEnding] = useState<ArenaUnit | null>(null);
  const finish = async (unit: ArenaUnit) => {
    const { id } = unit.sesi!;
    setEnding(unit);
    try {
      const [{ finishArenaSession }, { readSessionBills }] = await Promise.all([
        import('@/arena/games'),
        import('@/arena/session-bills'),
      ]);
      const { order_id, rincian } = await finishArenaSession(id, currentUserId());
      const isRentDue = (rincian?.per_menit ?? 0) > 0;
      // A game that was paid before may still have food on its bill.
      const billId = (isRentDue && order_id) || (await readSessionBills(id))[0]?.id;
      onDone(billId ? await openBill(billId) : null);
    } finally {
      setEnding(null);
      readHallAnew();
    }
  };
  return { finish, ending };
}
