/*
 * Looks up a game's open café bills by its guest's id and name, with null for what the session
 * lacks.
 */
import type { ArenaSession } from '@/lib/arena/records';
import { billKafeSesi, type OpenBillCard } from '@/lib/order/open-bill';

/** What a game's guest owes besides it. */
export function cafeBillsOf(session: ArenaSession, cards: readonly OpenBillCard[]): OpenBillCard[] {
  const { tagihan_tamu_id, tamu_nama } = session;
  return billKafeSesi(cards, {
    tagihan_tamu_id: tagihan_tamu_id ?? null,
    tamu_nama: tamu_nama ?? null,
  });
}
