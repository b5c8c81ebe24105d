/*
 * Offers to turn the current cart into an order with a deposit and opens DpPreOrderSheet for it.
 * After a save it closes the sheet, empties the cart, confirms with a toast and, if a deposit was
 * paid, prints its receipt. The order is already stored when printing starts, so a failed print
 * only leads to a second toast.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { showToast } from '@/components/ui/Toast';
import { preOrderPrices } from '@/lib/floor/pre-order';
import { defaultPriceLevel } from '@/lib/menu/price-levels';
import { priceLevelsQuery } from '@/services/menu/price-level.service';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { useCartStore } from '@/stores/cart.store';
import { DpPreOrderSheet } from './DpPreOrderSheet';
import { useMayManageReservations } from './use-may-manage-reservations';

const SAVED_MS = 5000;
/**
 * Longer than the confirmation, as this message carries a reason and tells where to print again.
 */
const UNPRINTED_MS = 8000;

/** Keeps a new sale for another day. Saved bills and bills of a pre-order can't become one. */
export function PreOrderButton() {
  const mayManage = useMayManageReservations();
  const isOffered = useCartStore(
    ({ items, isResumed, kunciHarga }) => items.length > 0 && !isResumed && kunciHarga === null,
  );
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const { data: levels = [] } = useQuery(priceLevelsQuery(outletId));
  // Compared with the cart's level below: if they differ, a note under the button names the
  // default level.
  const own = defaultPriceLevel(levels, outletId);
  const levelId = useCartStore((cart) => cart.priceLevelId);
  const [isOpen, setOpen] = useState(false);
  // Stands after all the hooks, which have to run in the same order on each render.
  if (!mayManage || !isOffered) return null;
  return (
    <>
      <Button kind="polos" size="sedang" className="-my-2 w-full" onClick={() => setOpen(true)}>
        Pesanan DP, diambil nanti
      </Button>
      {own && levelId !== own.id && (
        <p className="-mt-5 text-center text-kecil text-balance text-tinta-2">
          {preOrderPrices(own.name)} Level harga diganti saat keranjang kosong.
        </p>
      )}
      {isOpen && (
        <DpPreOrderSheet
          onCancel={() => setOpen(false)}
          onSaved={({ id, nama, dp }) => {
            setOpen(false);
            // The sheet leaves the cart alone, so it is emptied here, and only after a successful
            // save. With no items left isOffered turns false, and the button disappears as well.
            useCartStore.getState().clearCart();
            showToast(`Pesanan ${nama} tersimpan. Lihat di menu Reservasi, tab Pesanan DP.`, {
              ms: SAVED_MS,
            });
            // Not awaited: the cashier can go on with the next sale while the receipt prints.
            if (dp > 0) void printReceipt(id);
          }}
        />
      )}
    </>
  );
}

async function printReceipt(id: string): Promise<void> {
  // Loaded only when there is something to print.
  const { cetakTandaTerimaDp } = await import('@/services/printing/deposit-receipt');
  const result = await cetakTandaTerimaDp(id, useAuthStore.getState().currentUser?.id ?? null);
  // Only 'gagal' is reported; any other status ends silently.
  if (result.status !== 'gagal') return;
  showToast(
    `Tanda terima DP tidak tercetak: ${result.pesan} Cetak ulang dari menu Reservasi, tab Pesanan DP.`,
    { failed: true, ms: UNPRINTED_MS },
  );
}
