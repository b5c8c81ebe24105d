import { useState } from 'react';
import type { ArenaUnit } from '@/lib/arena/records';
import type { OpenCentralBill } from '@/services/bills/central-bill';
import { currentUserId } from '@/stores/auth.store';
import { useReadHallAnew } from './use-arena-command';

/** Ends a game, and leads to its bill. */
export function useFinishGame(
  openBill: OpenCentralBill,
  hallReadAt: number,
  onDone: (refusal: string | null) => void,
) {
  const readHallAnew = useReadHallAnew();
  // A game's screen stays until the bill is open, though the hall knows no such game any more.
  const [ending, setEnding] = useState<ArenaUnit | null>(null);
  // Where no answer came, it may be over: until the hall has been read anew, nobody knows.
  const [unsure, setUnsure] = useState({ sessionId: '', since: 0 });
  const finish = async (unit: ArenaUnit) => {
    const sessionId = unit.sesi!.id;
    setEnding(unit);
    try {
      const { finishGame } = await import('@/arena/play-game');
      onDone(await finishGame(sessionId, currentUserId(), openBill, unit.unit.id));
    } catch (error) {
      setUnsure({ sessionId, since: Date.now() });
      throw error;
    } finally {
      setEnding(null);
      readHallAnew();
    }
  };
  const isEnding = (sessionId: string) =>
    ending !== null || (unsure.sessionId === sessionId && hallReadAt <= unsure.since);
  return { finish, ending, isEnding };
}
