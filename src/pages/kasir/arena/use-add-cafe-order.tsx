import { useNavigate } from 'react-router';
import { useSave } from '@/components/use-save';
import type { ArenaSession } from '@/lib/arena/records';
import { pathOf } from '@/lib/shell/screens';
import { putIntoCart, useBillIntoCart } from '@/pages/kasir/use-bill-into-cart';
import { useCartStore } from '@/stores/cart.store';

/** Leads to the menu, and what is chosen there onto the game's bill. */
export function useAddCafeOrder(session: ArenaSession) {
  const navigate = useNavigate();
  const { mayReplaceCart, question } = useBillIntoCart();
  const { save, busy, error } = useSave(async () => {
    const isFree = await mayReplaceCart({
      title: 'Tambah pesanan?',
      message:
        'Keranjang saat ini berisi item yang belum disimpan. Lanjutkan? Item di keranjang akan hilang.',
      confirmLabel: 'Ya, lanjutkan',
    });
    if (!isFree) return;
    const { findCafeBillOfSession } = await import('@/arena/session-bills');
    const orderId = await findCafeBillOfSession(session.id);
    const { id: sesiId, unit_nama: meja, tamu_nama: guest } = session;
    const cart = useCartStore.getState();
    if (orderId) await putIntoCart(orderId);
    else {
      cart.clearCart();
      cart.setCustomer({ customerName: guest || meja });
    }
    // Last, since whatever changes the cart's bill ends it.
    cart.setModeTambah({
      nama: [meja, guest].filter(Boolean).join(' · '),
      kembali: pathOf('arena'),
      ...(!orderId && { arena: { sesiId, meja } }),
    });
    void navigate(pathOf('cashier'));
  });
  return { addOrder: () => save(), busy, error, question };
}
