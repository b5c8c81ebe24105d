import type { useQuestion } from '@/components/use-question';
import { whoseBillQuestion } from '@/lib/floor/reservation';
import { findGuestsOfBill, type PossibleGuests } from '@/services/order/ground/deposit';
import { currentUserId } from '@/stores/auth.store';

type Ask = ReturnType<typeof useQuestion>['ask'];

/** Bills of which somebody has said here that they aren't these guests'. Asking once is enough. */
const isStrangers = new Set<string>();

export function noteStrangers(billId: string, guestsId: string): void {
  isStrangers.add(keyOf(billId, guestsId));
}

const keyOf = (billId: string, guestsId: string) => `${billId}:${guestsId}`;

export async function askWhoseBill(
  bill: {
    id: string;
    message?: string;
    /** Also after such an answer, which may have been a slip. */
    isAnew?: boolean;
  },
  guests: PossibleGuests,
  ask: Ask,
): Promise<boolean> {
  const key = keyOf(bill.id, guests.id);
  if (isStrangers.has(key) && !bill.isAnew) return false;
  const isTheirs = await ask({
    title: whoseBillQuestion(guests),
    message: bill.message,
    confirmLabel: 'Ya, nota mereka',
    cancelLabel: 'Bukan, tamu lain',
  });
  if (isTheirs) isStrangers.delete(key);
  else isStrangers.add(key);
  return isTheirs;
}

/**
 * Booked guests who were served before anybody knew that they sit there would leave their deposit behind as their bill
 * moves, joins another or is paid. Asks whether it is theirs, one after the other.
 */
export async function findWhoseBill(orderId: string, ask: Ask): Promise<void> {
  for (const one of await findGuestsOfBill(orderId)) {
    if (!(await askWhoseBill({ id: orderId }, one, ask))) continue;
    const { giveBillToGuests } = await import('@/services/floor/reservations');
    return giveBillToGuests(one.id, orderId, currentUserId());
  }
}
