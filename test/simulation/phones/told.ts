import { MAYBE_SAME_MONEY } from '@/sync/ground/pending-money';
import type { Guests } from './guests';
import type { Till } from './till';

/** What stands on the tills for people to do. */
export async function readNotices(tills: readonly Till[]): Promise<{ name: string; text: string }[]> {
  const notices = await Promise.all(
    tills.map(async ({ name, app }) =>
      (await app.listKeptNotices()).map(({ pesan: text }) => ({ name, text })),
    ),
  );
  return notices.flat();
}

/** What two tablets have taken the same transfer for: whoever looks at the bank books that much back, and gives nothing. */
export function bookedTwice({ isTheirs }: Guests, told: readonly string[]): number {
  return [...new Set(told)]
    .filter((text) => text.includes(MAYBE_SAME_MONEY))
    .map((text) => /Kembalikan (Rp\s[\d.]+) kepada (.+?) lewat QRIS/.exec(text))
    .reduce(
      (sum, found) => sum + (found && isTheirs(found[2]) ? Number(found[1]!.replace(/\D/g, '')) : 0),
      0,
    );
}
