import type { ReactNode } from 'react';
import { useNavigate } from 'react-router';
import { showToast } from '@/components/ui/Toast';
import { useTask } from '@/components/use-task';
import { bookedTableQuestion, payingGuestsQuestion, type MealTimes } from '@/lib/floor/table-status';
import { pathOf } from '@/lib/shell/screens';
import type { OpenBillCard } from '@/lib/order/open-bill';
import { beginAtTable, beginForBooked } from '@/pages/kasir/choose-place';
import { screenFor, type OpenBillPurpose } from '@/pages/kasir/open-bill/use-open-bill';
import { useSeatGuests } from '@/pages/kasir/reservations/use-seat-guests';
import { useBillIntoCart } from '@/pages/kasir/use-bill-into-cart';
import type { FloorTable } from '@/services/floor/rooms';
import { currentUserId } from '@/stores/auth.store';
import { useCartStore } from '@/stores/cart.store';

type Reservation = NonNullable<FloorTable['reservasi_berikut']>;

/** All that staff do from a table of the plan. One thing runs at a time. */
export function useTableActions(mealTimes: MealTimes, closeSheet: () => void) {
  const navigate = useNavigate();
  const { ask, question, emptyCart, openBill } = useBillIntoCart();
  const seating = useSeatGuests(ask);
  const {
    run: runTask,
    busy: isBusy,
    running,
  } = useTask(({ task }: { task: () => Promise<unknown>; opensFor?: OpenBillPurpose }) => task(), {
    onFailed: (text) => showToast(text, { failed: true }),
  });
  const run = (task: () => Promise<unknown>) => runTask({ task });

  /** A saved bill leaves the cart, after a question where something of it isn't saved. A new sale stays in it. */
  const freeCart = async (): Promise<boolean> => {
    const { modeTambah, currentOrderId } = useCartStore.getState();
    if (!modeTambah && currentOrderId === null) return true;
    return emptyCart({
      title: 'Buang yang belum dikirim?',
      message: modeTambah
        ? `Menu untuk bill ${modeTambah.nama} belum dikirim. Buang dan mulai pesanan meja ini?`
        : 'Perubahan bill di keranjang belum disimpan. Buang dan mulai pesanan meja ini?',
      confirmLabel: 'Ya, buang',
    });
  };

  const orderFor = async (tableId: string, guests: Reservation) => {
    closeSheet();
    if (await beginForBooked(tableId, guests, ask)) return void navigate(pathOf('cashier'));
    showToast(
      `Simpan atau bayar dulu isi keranjang, lalu buat pesanan ${guests.customer_name} dari mejanya.`,
    );
  };

  const startOrder = (table: FloorTable) =>
    run(async () => {
      const warning = bookedTableQuestion(table, mealTimes, Date.now());
      const paying = payingGuestsQuestion(table);
      const isWelcome =
        (!paying || (await ask(paying))) &&
        (!warning ||
          (await ask({
            title: 'Meja ini sudah dipesan',
            message: <span className="whitespace-pre-line">{warning}</span>,
            confirmLabel: 'OK',
          })));
      if (!isWelcome || !(await freeCart())) return;
      closeSheet();
      if (!(await beginAtTable(table.id, ask))) {
        showToast(`Simpan atau bayar dulu isi keranjang, lalu buka Meja ${table.table_number} lagi.`);
      } else if (table.reservasi_duduk) useCartStore.getState().noteStrangers([table.reservasi_duduk.id]);
      void navigate(pathOf('cashier'));
    });

  return {
    isBusy,
    /** What a bill is being opened for, which may take as long as the server. */
    opensFor: running?.opensFor ?? null,
    question: (
      <>
        {seating.dialog}
        {question}
      </>
    ),
    run,
    startOrder,
    continueOrder: (bill: OpenBillCard, purpose: OpenBillPurpose = 'tambah') =>
      runTask({
        task: () => openBill(bill.orderIds[0]!, { to: screenFor(purpose), onReady: closeSheet }),
        opensFor: purpose,
      }),
    seatReservation: (table: FloorTable, reservation: Reservation) =>
      run(async () => {
        if (!(await freeCart())) return;
        const seated = await seating.seat(reservation, table.id);
        if (seated?.hasBill) closeSheet();
        else if (seated) await orderFor(seated.tableId, reservation);
      }),
    /** For guests who sit there already. */
    orderForReservation: (table: FloorTable, reservation: Reservation) =>
      run(async () => {
        if (await freeCart()) await orderFor(table.id, reservation);
      }),
    markNoShow: ({ id, customer_name: name }: Reservation) =>
      run(async () => {
        const isSure = await ask({
          title: 'Tamu tidak datang?',
          message: `Tandai reservasi ${name} sebagai No Show?`,
          confirmLabel: 'Ya, tandai',
        });
        if (!isSure) return;
        const { setReservationStatus } = await import('@/services/floor/reservations');
        await setReservationStatus(id, 'no_show', currentUserId());
        closeSheet();
        showToast(`Reservasi ${name} ditandai No Show.`);
      }),
  } satisfies Record<string, unknown> & { question: ReactNode };
}
