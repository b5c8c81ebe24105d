import { denganBatasWaktu, GalatBatasWaktu } from '@/lib/web/ambil-berbatas';

/** Every call to a device ends: one that never answers would keep all later paper waiting. */
export async function answerWithin<T>(
  limitMs: number,
  call: Promise<T>,
  onSilence?: () => void | Promise<void>,
): Promise<T> {
  try {
    return await denganBatasWaktu(call, limitMs, 'printer');
  } catch (error) {
    if (!(error instanceof GalatBatasWaktu)) throw error;
    await onSilence?.();
    throw new Error('timeout: printer tidak menjawab', { cause: error });
  }
}
