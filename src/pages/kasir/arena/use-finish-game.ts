import { useState } from 'react';
import type { ArenaUnit } from '@/lib/arena/records';
import type { OpenCentralBill } from '@/services/bills/central-bill';
import { currentUserId } from '@/stores/auth.store';
import { useReadHallAnew } from './use-arena-command';

/** Ends a game, and leads to its bill. */
export function useFinishGame(openBill: OpenCentralBill, onDone: (refusal: string | null) => void) {
  const readHallAnew = useReadHallAnew();
  // A game's screen stays until the bill is open, though the hall knows no such game any more.
  const [ending, setEnding] = useState<ArenaUnit | null>(null);
  const finish = async (unit: ArenaUnit) => {
    setEnding(unit);
    try {
      const { finishGame } = await import('@/arena/play-game');
      onDone(await finishGame(unit.sesi!.id, currentUserId(), openBill));
    } finally {
      setEnding(null);
      readHallAnew();
    }
  };
  return { finish, ending };
}
