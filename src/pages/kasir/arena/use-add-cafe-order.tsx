/*
 * Prepares the cart for café orders to a game and leads to the menu. Once the cart is free, a game
 * that has a café bill gets that bill opened; otherwise the cart starts afresh and carries the
 * session's id.
 */
import { useNavigate } from 'react-router';
import { useSave } from '@/components/use-save';
import type { ArenaSession } from '@/lib/arena/records';
import { pathOf } from '@/lib/shell/screens';
import { useBillIntoCart } from '@/pages/kasir/use-bill-into-cart';
import { useCartStore } from '@/stores/cart.store';

/** Leads to the menu, and what is chosen there onto the game's bill. */
export function useAddCafeOrder(session: ArenaSession) {
  const navigate = useNavigate();
  const { emptyCart, openBill, question } = useBillIntoCart();
  const { save, busy, error } = useSave(async () => {
    const isFree = await emptyCart({
      title: 'Tambah pesanan?',
      message:
        'Keranjang saat ini berisi item yang belum disimpan. Lanjutkan? Item di keranjang akan hilang.',
      confirmLabel: 'Ya, lanjutkan',
    });
    // Declined: cart and screen stay as they are.
    if (!isFree) return;
    const { findCafeBillOfSession } = await import('@/arena/session-bills');
    const orderId = await findCafeBillOfSession(session.id);
    const { id: sesiId, unit_nama: meja, tamu_nama: guest } = session;
    // Read past the hook, so that changes in the cart don't redraw the caller.
    const { setCustomer, setModeTambah } = useCartStore.getState();
    // `filter` drops a missing guest, so no separator is left hanging.
    const add = { nama: [meja, guest].filter(Boolean).join(' · '), kembali: pathOf('arena') };
    const to = pathOf('cashier');
    if (orderId) return openBill(orderId, { isAlone: true, to, onReady: () => setModeTambah(add) });
    setCustomer({ customerName: guest || meja });
    // No bill exists yet, so the session travels with the mode.
    setModeTambah({ ...add, arena: { sesiId, meja } });
    void navigate(to);
  });
  return { addOrder: () => save(), busy, error, question };
}
