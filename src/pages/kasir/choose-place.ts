import type { useQuestion } from '@/components/use-question';
import { formatQty } from '@/lib/money/quantity';
import { countCartUnits } from '@/lib/order/cart-line';
import type { OrderType } from '@/lib/order/order-values';
import { resolveReservationDeposit, type ReservationDeposit } from '@/services/order/ground/deposit';
import { readTableNumber } from '@/services/floor/tables.service';
import { useAppStore } from '@/stores/app.store';
import { currentUserId } from '@/stores/auth.store';
import { useCartStore } from '@/stores/cart.store';

type Ask = ReturnType<typeof useQuestion>['ask'];

export async function chooseTable(tableId: string, ask: Ask): Promise<void> {
  const { tableId: before, setTable } = useCartStore.getState();
  if (tableId === before) return;
  await leaveBookedTable(tableId, ask, () => setTable(tableId));
}

/**
 * Begins an order at a table of the plan. Guests may have moved there, with what they have ordered or paid. False where
 * others are served in between: what the cart holds isn't theirs.
 */
export async function beginAtTable(tableId: string, ask: Ask): Promise<boolean> {
  const { items, tableId: before, setOrderType, setReservationId } = useCartStore.getState();
  const haveOrdered = items.length > 0 && before !== null && before !== tableId;
  if (haveOrdered && !(await haveMoved(before, ask))) return false;
  setOrderType('dine_in');
  // Whoever has moved takes a deposit along, too.
  if (tableId !== before) await chooseTable(tableId, haveOrdered ? () => Promise.resolve(true) : ask);
  else if (items.length === 0) setReservationId(null);
  return true;
}

/** Whoever is called away amid an order finds its dishes in the cart, which a phone doesn't show. */
async function haveMoved(tableId: string, ask: Ask): Promise<boolean> {
  const units = formatQty(countCartUnits(useCartStore.getState().items));
  const number = await readTableNumber(tableId);
  return ask({
    title: `Tamu Meja ${number} pindah?`,
    message: `Keranjang berisi ${units} menu untuk Meja ${number} yang belum disimpan. Apakah tamunya pindah ke meja ini?`,
    confirmLabel: 'Ya, mereka pindah',
    cancelLabel: 'Bukan, tamu lain',
  });
}

export async function chooseMode(mode: OrderType, ask: Ask): Promise<void> {
  const { items, setOrderType } = useCartStore.getState();
  const change = () => setOrderType(mode);
  // Before anything is ordered, it is for the next buyer.
  if (mode === 'dine_in' || items.length === 0) return change();
  await leaveBookedTable(null, ask, change);
}

/**
 * Begins the order of booked guests at their table, where their deposit counts. False where the cart still holds
 * what somebody else has ordered.
 */
export async function beginForBooked(
  tableId: string,
  { id, customer_name: name }: { id: string; customer_name: string },
  ask: Ask,
): Promise<boolean> {
  const { items, reservationId, setOrderType, setTable, setReservationId, noteStrangers } =
    useCartStore.getState();
  const isTheirs =
    items.length === 0 ||
    reservationId === id ||
    (await ask({
      title: `Pesanan ${name}?`,
      message: `Keranjang berisi ${formatQty(countCartUnits(items))} menu yang belum disimpan. Apakah itu pesanan ${name}?`,
      confirmLabel: 'Ya, pesanannya',
      cancelLabel: 'Bukan, tamu lain',
      mustAnswer: true,
    }));
  if (!isTheirs) {
    noteStrangers([id]);
    return false;
  }
  setOrderType('dine_in');
  setTable(tableId);
  setReservationId(id);
  return true;
}

/**
 * What is in the cart goes elsewhere than to guests who had booked their table. They may have moved, with what they
 * have paid for it, or somebody else is served in between: only the cashier knows.
 */
async function leaveBookedTable(tableId: string | null, ask: Ask, leave: () => void): Promise<void> {
  const guests = await bookedGuests();
  if (!guests) return leave();
  const { reservationId, name, isServed } = guests;
  const isTheirs = await ask({
    title: `Masih pesanan ${name || 'tamu reservasi'}?`,
    message: 'Pesanan ini dimulai di meja mereka. Bila mereka yang pindah, DP-nya ikut.',
    confirmLabel: 'Ya, mereka pindah',
    cancelLabel: 'Bukan, tamu lain',
    mustAnswer: true,
  });
  if (isTheirs && tableId && !isServed) {
    const { setReservationStatus } = await import('@/services/floor/reservations');
    await setReservationStatus(reservationId!, 'seated', currentUserId(), { tableId });
  }
  leave();
  const { setReservationId, noteStrangers } = useCartStore.getState();
  if (isTheirs) setReservationId(reservationId);
  else noteStrangers([reservationId!]);
}

/** Those for whom the cart was begun, or who sit at its table with a deposit, unless another tablet has served them. */
async function bookedGuests(): Promise<ReservationDeposit | null> {
  const { currentOrderId, reservationId, ...cart } = useCartStore.getState();
  // A saved bill takes its guests along.
  if (currentOrderId) return null;
  const outletId = useAppStore.getState().outlet?.id ?? '';
  const guests = await resolveReservationDeposit({ ...cart, reservationId, outletId });
  return guests.dp > 0 || (reservationId && !guests.isServed) ? guests : null;
}
