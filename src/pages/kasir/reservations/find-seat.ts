import type { useQuestion } from '@/components/use-question';
import { formatRupiah } from '@/lib/money/money';
import { askWhoseBill } from '@/pages/kasir/whose-bill';
import { hearNewsFirst } from '@/services/central/hear-news';
import type { ReservationRow } from '@/services/floor/reservations';
import { useAppStore } from '@/stores/app.store';
import { currentUserId } from '@/stores/auth.store';

type Ask = ReturnType<typeof useQuestion>['ask'];

export interface Seat {
  tableId: string;
  /** A bill there that turned out to be theirs. */
  orderId?: string;
  /** They were served before anybody said that they have come. */
  hasBill: boolean;
}

/**
 * Where booked guests sit who are shown to a table: there, unless another tablet has just served them elsewhere. Null
 * where others sit.
 */
export async function findSeat(guests: ReservationRow, tableId: string, ask: Ask): Promise<Seat | null> {
  // Another tablet may be serving them at this moment.
  await hearNewsFirst();
  const { findBillOfGuests, listBillsAt, noteOthersBill, othersWithoutBillAt } =
    await import('@/services/floor/reservations');
  const own = await findBillOfGuests(guests.id);
  if (own) return { tableId: own.tableId ?? tableId, hasBill: true };
  const outletId = useAppStore.getState().outlet?.id ?? '';
  const bills = await listBillsAt(tableId, outletId);
  for (const bill of bills.filter(({ isBooked }) => !isBooked)) {
    const { id, local_order_number: number, customer_name: name, total, total_semua: all = total } = bill;
    // The number stays whole.
    const message = `Di meja ini sudah ada nota ${number.replaceAll('-', '\u2011')}${name ? ` atas nama ${name}` : ''}, ${formatRupiah(all)}.`;
    // Also after somebody has said no, which may have been a slip.
    if (await askWhoseBill(guests, ask, message)) return { tableId, orderId: id, hasBill: true };
    await noteOthersBill(id, [guests.id]);
  }
  if (bills.length > 0) return null;
  const others = await othersWithoutBillAt(tableId, guests.id, outletId);
  return (await doAnyStay(others, ask)) ? null : { tableId, hasBill: false };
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
