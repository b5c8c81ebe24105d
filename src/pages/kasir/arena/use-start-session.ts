import { useState } from 'react';
import { useSave } from '@/components/use-save';
import type { SessionStart, StartedSession } from '@/arena/games';
import type { ArenaUnit } from '@/lib/arena/records';
import { messageOf } from '@/lib/message-of';
import { picuSinkronSegera } from '@/lib/sync-request';
import type { OpenCentralBill } from '@/pages/kasir/open-bill/use-open-central-bill';
import type { BillMergeChoice } from '@/services/bills/merge-bills';
import { useKitchenPrintStore } from '@/stores/kitchen-print.store';
import { useReadHallAnew } from './use-arena-command';

/** What the sheet has gathered once everything in it is right. */
export interface ReadyStart {
  start: SessionStart;
  /** The guest's food, which joins the game's bill. */
  food: BillMergeChoice | null;
  /** The rent's bill is opened at the counter at once. */
  paysNow: boolean;
}

/**
 * Starts a game. Once the server has begun it, it runs, whatever happens to the bills: what is left to do by hand is
 * the outcome to show.
 */
export function useStartSession(
  { unit }: ArenaUnit,
  /** Throws what is still missing. */
  gather: () => ReadyStart,
  openBill: OpenCentralBill,
  onClose: () => void,
) {
  const readHallAnew = useReadHallAnew();
  const [outcome, setOutcome] = useState<string | null>(null);
  const isOn = `Main di ${unit.nama} sudah dimulai`;

  /** Gives why the food isn't on the game's bill. */
  const joinFood = async ({ id }: StartedSession, { food, start }: ReadyStart): Promise<string | null> => {
    if (!food) return null;
    try {
      const { gabungKeBillArena } = await import('@/services/bills/arena-bills');
      await gabungKeBillArena(id, food, start.user_id, unit.nama);
      picuSinkronSegera();
      return null;
    } catch (error) {
      return `${isOn}, tetapi bill kafe belum tergabung: ${messageOf(error)} Gabungkan nanti dari layar bayar lewat Gabung.`;
    }
  };

  const onSessionStarted = async (session: StartedSession, ready: ReadyStart): Promise<string | null> => {
    readHallAnew();
    const warning = await joinFood(session, ready);
    if (!ready.paysNow || !session.order_id) return warning;
    const refusal = await openBill(session.order_id);
    if (refusal) return [`${isOn}. ${refusal}`, warning].filter(Boolean).join(' ');
    if (warning) {
      // The counter is in front by now.
      const { kabarUmum } = useKitchenPrintStore.getState();
      kabarUmum(`gabung-arena:${session.id}`, 'Bill kafe belum tergabung', warning);
    }
    return null;
  };

  const starting = useSave(
    async () => {
      const ready = gather();
      if (ready.food) {
        const { periksaGabungKeArena } = await import('@/services/bills/arena-bills');
        await periksaGabungKeArena(ready.food);
      }
      const { startArenaSession } = await import('@/arena/games');
      return onSessionStarted(await startArenaSession(ready.start), ready);
    },
    { onDone: (left) => (left ? setOutcome(left) : onClose()) },
  );
  return { starting, outcome };
}
