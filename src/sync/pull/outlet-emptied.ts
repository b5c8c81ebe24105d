/*
 * Compares the reset counter in the server's answer with the one stored here, and clears the
 * outlet's local data only when the server's is ahead.
 */
import { recordOf, textOf } from '@/lib/parse-object';
import { readOutletResetCounter, writeOutletResetCounter } from '@/services/central/reset-counter';
import { clearOutletData, type OutletClearResult } from '@/services/device/outlet-clearing';

/** Empties the outlet here too, once its owner has done so at the server. Null when there was nothing to follow. */
export async function applyServerResetCounter(
  outletId: string,
  sent: unknown,
): Promise<OutletClearResult | null> {
  const outlet = recordOf(sent);
  const counter = readServerResetCounter(outlet);
  if (counter === undefined) return null;
  const id = textOf(outlet.id) || outletId;
  const own = await readOutletResetCounter(id);
  if (own === counter) return null;
  // Without a counter of its own, or with a higher one, the tablet only takes the server's over:
  // own 5 and sent 3 stores 3, and a later 4 clears.
  if (own === null || counter < own) {
    await writeOutletResetCounter(id, counter);
    return null;
  }
  return clearOutletData({
    outletId: id,
    kosongKe: counter,
    userId: null,
    asal: 'pusat',
    dipulihkan: outlet.dipulihkan === true || outlet.dipulihkan === 1,
  });
}

/**
 * Zero counts as a counter; a fraction, a negative number or a numeral sent as text gives
 * undefined.
 */
export function readServerResetCounter({ kosong_ke: counter }: Record<string, unknown>): number | undefined {
  return Number.isSafeInteger(counter) && Number(counter) >= 0 ? Number(counter) : undefined;
}
