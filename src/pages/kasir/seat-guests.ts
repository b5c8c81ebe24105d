import type { useQuestion } from '@/components/use-question';
import { whoseBillQuestion } from '@/lib/floor/reservation';
import { formatRupiah } from '@/lib/money/money';
import type { ReservationRow } from '@/services/floor/reservations';
import { hearNewsFirst } from '@/services/central/hear-news';
import { findGuestsOfBill, type PossibleGuests } from '@/services/order/ground/deposit';
import { useAppStore } from '@/stores/app.store';
import { currentUserId } from '@/stores/auth.store';

type Ask = ReturnType<typeof useQuestion>['ask'];
type Guests = Pick<ReservationRow, 'id' | 'customer_name' | 'deposit_amount' | 'order_id'>;

/** Bills of which somebody has said here that they aren't these guests'. Asking once is enough. */
const isStrangers = new Set<string>();

export async function askWhoseBill(
  bill: { id: string; message?: string },
  guests: Pick<Guests, keyof PossibleGuests>,
  ask: Ask,
): Promise<boolean> {
  const key = `${bill.id}:${guests.id}`;
  if (isStrangers.has(key)) return false;
  const isTheirs = await ask({
    title: whoseBillQuestion(guests),
    message: bill.message,
    confirmLabel: 'Ya, nota mereka',
    cancelLabel: 'Bukan, tamu lain',
  });
  if (!isTheirs) isStrangers.add(key);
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

/** Guests may have been served before anybody said that they are there. True where their bill stands there already. */
export async function seatGuests(guests: Guests, tableId: string, ask: Ask): Promise<boolean> {
  const { billsOfNobodyAt, setReservationStatus } = await import('@/services/floor/reservations');
  const outletId = useAppStore.getState().outlet?.id ?? '';
  // Another tablet may be serving them at this moment.
  await hearNewsFirst();
  let orderId: string | undefined;
  for (const bill of guests.order_id ? [] : await billsOfNobodyAt(tableId, outletId)) {
    const { id, local_order_number: number, customer_name: name, total, total_semua: all = total } = bill;
    // The number stays whole.
    const message = `Di meja ini sudah ada nota ${number.replaceAll('-', '\u2011')}${name ? ` atas nama ${name}` : ''}, ${formatRupiah(all)}.`;
    if (!(await askWhoseBill({ id, message }, guests, ask))) continue;
    orderId = id;
    break;
  }
  await setReservationStatus(guests.id, 'seated', currentUserId(), { tableId, orderId });
  return orderId !== undefined;
}
