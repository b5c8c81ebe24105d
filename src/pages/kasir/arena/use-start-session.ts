import { useState } from 'react';
import type { GameStart } from '@/arena/play-game';
import type { OpenCentralBill } from '@/services/bills/central-bill';
import { useKitchenPrintStore } from '@/stores/kitchen-print.store';
import { useArenaCommand } from './use-arena-command';

/** Starts a game. What is left to do by hand then is the outcome to show. */
export function useStartSession(
  /** Throws what is still missing. */
  gather: () => GameStart,
  openBill: OpenCentralBill,
  onClose: () => void,
) {
  const [outcome, setOutcome] = useState<string | null>(null);
  const starting = useArenaCommand(
    async () => {
      const ready = gather();
      const { startGame } = await import('@/arena/play-game');
      const { session, warning, wasBillOpened } = await startGame(ready, openBill);
      if (!warning || !wasBillOpened) return warning;
      // The counter is in front by now.
      const { kabarUmum } = useKitchenPrintStore.getState();
      kabarUmum(`gabung-arena:${session.id}`, 'Bill kafe belum tergabung', warning);
      return null;
    },
    { onDone: (left) => (left ? setOutcome(left) : onClose()) },
  );
  return { starting, outcome };
}
