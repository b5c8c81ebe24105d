import type { useQuestion } from '@/components/use-question';
import { whoseBillQuestion } from '@/lib/floor/reservation';
import { findGuestsOfBill, type PossibleGuests } from '@/services/order/ground/possible-guests';
import { currentUserId } from '@/stores/auth.store';

type Ask = ReturnType<typeof useQuestion>['ask'];

export function askWhoseBill(guests: PossibleGuests, ask: Ask, message?: string): Promise<boolean> {
  return ask({
    title: whoseBillQuestion(guests),
    message,
    confirmLabel: 'Ya, nota mereka',
    cancelLabel: 'Bukan, tamu lain',
    mustAnswer: true,
  });
}

/** Asks about one after the other until it is somebody's bill. Of the others, nobody has to be asked again. */
export async function askWhoseOf(
  guests: readonly PossibleGuests[],
  ask: Ask,
): Promise<{ theirs: string | null; strangersTo: readonly string[] }> {
  const strangersTo: string[] = [];
  for (const one of guests) {
    if (await askWhoseBill(one, ask)) return { theirs: one.id, strangersTo };
    strangersTo.push(one.id);
  }
  return { theirs: null, strangersTo };
}

/**
 * Booked guests who were served before anybody knew that they sit there would leave their deposit behind as their bill
 * moves, joins another or is paid. Asks whether it is theirs.
 */
export async function findWhoseBill(orderId: string, ask: Ask): Promise<void> {
  const guests = await findGuestsOfBill(orderId);
  if (guests.length === 0) return;
  const { theirs, strangersTo } = await askWhoseOf(guests, ask);
  const { giveBillToGuests, noteOthersBill } = await import('@/services/floor/reservations');
  await noteOthersBill(orderId, strangersTo);
  if (theirs) await giveBillToGuests(theirs, orderId, currentUserId());
}
