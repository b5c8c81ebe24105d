import { groupBy } from '@/lib/group-by';
import { MAYBE_SAME_MONEY } from '@/sync/ground/pending-money';
import type { Guests } from './guests';
import type { Till } from './till';

export interface Notice {
  /** On whose screen it stands. */
  name: string;
  text: string;
}

/** What the tills tell people to do. */
export async function readNotices(tills: readonly Till[]): Promise<Notice[]> {
  const notices = await Promise.all(
    tills.map(async ({ name, app }) =>
      (await app.listKeptNotices()).map(({ pesan: text }) => ({ name, text })),
    ),
  );
  return notices.flat();
}

/**
 * For which two tablets may have taken the same transfer: whoever looks at the bank books that back, and gives nothing.
 * Both tills may tell of the same dish, but one till tells of each once.
 */
export function maybeBookedTwice({ isTheirs }: Guests, notices: readonly Notice[]): number[] {
  const asked = notices.filter(({ text }) => text.includes(MAYBE_SAME_MONEY));
  return [...groupBy(asked, ({ text }) => text)].flatMap(([text, same]) => {
    const [, amount = '', guest] = /Kembalikan (Rp\s[\d.]+) kepada (.+?) (?:lewat|dari) /.exec(text) ?? [];
    const dishes = [...groupBy(same, ({ name }) => name).values()].map(({ length }) => length);
    return isTheirs(guest) ? Array<number>(Math.max(...dishes)).fill(Number(amount.replace(/\D/g, ''))) : [];
  });
}

/** What guests had back before a payment with the same money was heard of: whoever reads that gives only the rest. */
export function knownToBeBack({ isTheirs }: Guests, notices: readonly Notice[]): number[] {
  const told = notices.flatMap(({ text }) => {
    const [, guest, number, amount = ''] =
      /kepada (.+?) (?:lewat|dari) .* nota (\S+)\. (Rp\s[\d.]+) sudah kembali/.exec(text) ?? [];
    return isTheirs(guest) ? [[number, Number(amount.replace(/\D/g, ''))] as const] : [];
  });
  // Each of the receipt's dishes may say so.
  return [...new Map(told).values()];
}
