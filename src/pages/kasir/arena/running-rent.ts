import type { SessionBill } from '@/arena/session-bills';
import type { ArenaSession } from '@/lib/arena/records';
import { arenaRentalCost } from '@/lib/arena/session-clock';
import type { HallNow } from '@/lib/arena/unit-card';

/** What the end of the game will add to its bill, if it ended now. A package itself is billed already. */
export function runningRent(session: ArenaSession, { now, ratePerHour, minimumMinutes }: HallNow): number {
  if (session.cara === 'paket') return session.rincian?.per_menit ?? 0;
  return arenaRentalCost(session, now, ratePerHour, minimumMinutes);
}

/** What the players haven't paid yet: with the end of the game, or by itself. */
export function unpaidAtEnd(bills: readonly SessionBill[], rent: number): { total: number; apart: number } {
  const sum = (some: readonly SessionBill[]) => some.reduce((all, { total }) => all + total, 0);
  const together = bills.filter(({ isApart }) => !isApart);
  // Without any other, the counter opens the first of those.
  const paid = together.length > 0 || rent > 0 ? together : bills.slice(0, 1);
  return { total: sum(paid), apart: sum(bills) - sum(paid) };
}
