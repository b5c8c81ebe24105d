import { showToast } from '@/components/ui/Toast';
import { onSyncFinished } from '@/lib/sync-request';

const SHOWN_MS = 8000;

let stopWaiting: () => void = () => undefined;

/**
 * The line may have gone since the server last answered, and nobody knew when the order was said to be in the kitchen.
 * Whoever has gone on to the next guests hears of it, too.
 */
export function tellLatePaper(orderId: string, name: string): void {
  stopWaiting();
  const look = async () => {
    const { findPaperDelay, isSent } = await import('@/services/kitchen/paper-delay');
    const isThere = await isSent(orderId);
    if (!isThere && (await findPaperDelay()) !== 'sambungan') return;
    stop();
    if (!isThere) showToast(latePaperText(name), { failed: true, ms: SHOWN_MS });
  };
  const stop = onSyncFinished(() => void look().catch(() => undefined));
  stopWaiting = stop;
}

export const latePaperText = (name: string) =>
  `Tidak ada koneksi, dapur belum menerima pesanan${name && ` ${name}`}. Kertasnya keluar begitu tablet ini tersambung.`;
