import type { SessionBill } from '@/arena/session-bills';
import type { ArenaSession } from '@/lib/arena/records';
import { arenaRentalCost } from '@/lib/arena/session-clock';
import type { HallNow } from '@/lib/arena/unit-card';

/** What the end of the game will add to its bill, if it ended now. A package itself is billed already. */
export function runningRent(session: ArenaSession, { now, ratePerHour, minimumMinutes }: HallNow): number {
  if (session.cara === 'paket') return session.rincian?.per_menit ?? 0;
  return arenaRentalCost(session, now, ratePerHour, minimumMinutes);
}

/** What the players haven't paid yet. */
export const totalOfBills = (bills: readonly SessionBill[]) =>
  bills.reduce((sum, { total }) => sum + total, 0);
