import { useKitchenPrintStore } from '@/stores/kitchen-print.store';

const OWED_EVERY_MS = 60_000;
const STALE_EVERY_MS = 5000;

/**
 * Finds what the kitchen didn't get and lets go of news that somebody has dealt with, whatever screen is open: those that
 * show it come and go all evening, and looking for owed paper goes through all that was ordered by then.
 */
export function followKitchenNews(outletId: string): () => void {
  const { muatKabar, muatTertunda } = useKitchenPrintStore.getState();
  const stops = [
    every(OWED_EVERY_MS, () => Promise.all([muatKabar(), muatTertunda(outletId)])),
    every(STALE_EVERY_MS, async () => {
      const { closeStaleOrderNotices } = await import('@/stores/order-alerts');
      await closeStaleOrderNotices();
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

/** At once, and then again and again. */
function every(ms: number, task: () => Promise<unknown>): () => void {
  const run = () => void task().catch(() => undefined);
  run();
  const timer = setInterval(run, ms);
  return () => clearInterval(timer);
}
