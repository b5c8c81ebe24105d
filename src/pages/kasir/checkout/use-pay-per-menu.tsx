import { useState, type ReactNode } from 'react';
import { cartMatchesSavedOrder, type SplitChoice } from '@/lib/money/bill-split';
import { messageOf } from '@/lib/message-of';
import { bayarSebagian } from '@/services/bills/pay-part';
import { bacaBarisPisah } from '@/services/bills/split-lines';
import { useAuthStore } from '@/stores/auth.store';
import { useCartStoring, whileStoringCart } from '@/stores/cart-storing';
import { useCartStore } from '@/stores/cart.store';
import { hasUnsavedEntries } from '@/stores/unsaved-changes';
import { loadBill } from './load-bill';
import { PartialPaymentDialog } from './PartialPaymentDialog';

/** Lets a guest pay only some dishes of a saved bill: those become the bill on the screen. */
export function usePayPerMenu(
  onError: (message: string) => void,
  onSplit: () => void,
): { open: () => void; dialog: ReactNode } {
  const orderId = useCartStore((cart) => cart.currentOrderId);
  const isStoring = useCartStoring((state) => state.isStoring);
  const [isOpen, setOpen] = useState(false);

  const open = async () => {
    onError('');
    if (!orderId) return;
    try {
      const lines = await bacaBarisPisah(orderId);
      const cart = useCartStore.getState();
      // The divided bill is loaded anew: a discount that only the cart has would be gone without a word.
      if (cartMatchesSavedOrder(cart.items, lines) && !hasUnsavedEntries(cart)) return setOpen(true);
      onError('Ada ubahan pesanan yang belum disimpan. Simpan pesanannya dulu, lalu bayar sebagian.');
    } catch (error) {
      onError(messageOf(error));
    }
  };
  const split = async (choices: SplitChoice[]) => {
    const userId = useAuthStore.getState().currentUser?.id;
    if (!orderId || !userId) return;
    onError('');
    await whileStoringCart(async () => {
      try {
        const { bayarId } = await bayarSebagian(orderId, choices, userId);
        await loadBill(bayarId);
        onSplit();
      } catch (error) {
        onError(messageOf(error));
      }
    });
    setOpen(false);
  };
  return {
    open: () => void open(),
    dialog: isOpen && orderId && (
      <PartialPaymentDialog
        orderId={orderId}
        isSaving={isStoring}
        onCancel={() => setOpen(false)}
        onConfirm={(choices) => void split(choices)}
      />
    ),
  };
}
