import { useState, type ReactNode } from 'react';
import type { useQuestion } from '@/components/use-question';
import { formatRupiah } from '@/lib/money/money';
import { askWhoseBill } from '@/pages/kasir/whose-bill';
import { hearNewsFirst } from '@/services/central/hear-news';
import type { ReservationRow } from '@/services/floor/reservations';
import { useAppStore } from '@/stores/app.store';
import { currentUserId } from '@/stores/auth.store';
import { SeatDialog } from './SeatDialog';

type Ask = ReturnType<typeof useQuestion>['ask'];

interface Choice {
  guests: ReservationRow;
  /** Where others turned out to sit. */
  taken: readonly string[];
  isMade: boolean;
  choose: (tableId: string | null) => void;
}

interface Seated {
  tableId: string;
  /** They were served there before anybody said that they have come. */
  hasBill: boolean;
}

/**
 * Seats booked guests at their table. Where others sit there, or none was booked, it asks for one; null when the
 * question is closed.
 */
export function useSeatGuests(ask: Ask): {
  seat: (guests: ReservationRow, tableId: string | null) => Promise<Seated | null>;
  dialog: ReactNode;
} {
  const [choice, setChoice] = useState<Choice | null>(null);
  const chooseTable = (guests: ReservationRow, taken: readonly string[]) =>
    new Promise<string | null>((resolve) => {
      const choose = (tableId: string | null) => {
        setChoice((shown) => shown && { ...shown, isMade: true });
        resolve(tableId);
      };
      setChoice({ guests, taken, isMade: false, choose });
    });
  const seatWhereFree = async (
    guests: ReservationRow,
    bookedId: string | null,
    taken: readonly string[] = [],
  ): Promise<Seated | null> => {
    const tableId = bookedId ?? (await chooseTable(guests, taken));
    if (!tableId) return null;
    const found = await findBillOf(guests, tableId, ask);
    if (found === 'others') return seatWhereFree(guests, null, [...taken, tableId]);
    const { setReservationStatus } = await import('@/services/floor/reservations');
    const orderId = found === 'theirs' ? undefined : found?.id;
    await setReservationStatus(guests.id, 'seated', currentUserId(), { tableId, orderId });
    return { tableId, hasBill: found !== null };
  };
  return {
    seat: (guests, tableId) => seatWhereFree(guests, tableId).finally(() => setChoice(null)),
    dialog: choice && (
      <SeatDialog
        key={choice.taken.length}
        reservation={choice.guests}
        taken={choice.taken}
        busy={choice.isMade}
        onCancel={() => choice.choose(null)}
        onSeat={choice.choose}
      />
    ),
  };
}

/** Which bill at the table is that of the guests, unless it is known to be theirs or all others'. */
async function findBillOf(
  guests: ReservationRow,
  tableId: string,
  ask: Ask,
): Promise<{ id: string } | 'theirs' | 'others' | null> {
  // Another tablet may be serving them at this moment.
  await hearNewsFirst();
  const { billsOfNobodyAt, othersWithoutBillAt, whoIsBilledAt } =
    await import('@/services/floor/reservations');
  const known = await whoIsBilledAt(tableId, guests.id);
  if (known === 'theirs') return known;
  if (guests.order_id) return null;
  const outletId = useAppStore.getState().outlet?.id ?? '';
  const bills = await billsOfNobodyAt(tableId, outletId);
  for (const {
    id,
    local_order_number: number,
    customer_name: name,
    total,
    total_semua: all = total,
  } of bills) {
    // The number stays whole.
    const message = `Di meja ini sudah ada nota ${number.replaceAll('-', '\u2011')}${name ? ` atas nama ${name}` : ''}, ${formatRupiah(all)}.`;
    if (await askWhoseBill({ id, message, isAnew: true }, guests, ask)) return { id };
  }
  if (known || bills.length > 0) return 'others';
  const others = await othersWithoutBillAt(tableId, guests.id, outletId);
  return (await doAnyStay(others, ask)) ? 'others' : null;
}

/** Who sat down and never ordered may have left again, which only people see. */
async function doAnyStay(others: readonly ReservationRow[], ask: Ask): Promise<boolean> {
  const { setReservationStatus } = await import('@/services/floor/reservations');
  for (const { id, customer_name: name } of others) {
    const haveLeft = await ask({
      title: `Apakah ${name} masih di meja ini?`,
      message: `${name} sudah duduk di sini, belum memesan.`,
      confirmLabel: 'Sudah pergi',
      cancelLabel: 'Ya, masih',
    });
    if (!haveLeft) return true;
    await setReservationStatus(id, 'completed', currentUserId());
  }
  return false;
}
