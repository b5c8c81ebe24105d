import { cartMatchesSavedOrder, type SplitChoice } from '@/lib/money/bill-split';
import { messageOf } from '@/lib/message-of';
import { asTask } from '@/lib/server-wait';
import { bayarSebagian } from '@/services/bills/pay-part';
import { bacaBarisPisah } from '@/services/bills/split-lines';
import { useAuthStore } from '@/stores/auth.store';
import { whileStoringCart } from '@/stores/cart-storing';
import { useCartStore } from '@/stores/cart.store';
import { differsFromSavedBill, hasUnsavedEntries } from '@/stores/unsaved-changes';
import { loadBill } from './load-bill';

/** Lets a guest pay only some dishes of a saved bill: those become the bill on the screen. */
export function usePayPerMenu({
  onError,
  onReady,
  onDivided,
  onSplit,
  onEnd,
}: {
  onError: (message: string) => void;
  /** The dishes may be chosen. */
  onReady: () => void;
  /** Others pay the rest later. */
  onDivided: () => void;
  /** The chosen dishes are the bill on the screen now. */
  onSplit: () => void;
  onEnd: () => void;
}): { open: () => void; split: (choices: SplitChoice[]) => void } {
  const orderId = useCartStore((cart) => cart.currentOrderId);

  const open = async () => {
    onError('');
    if (!orderId) return;
    try {
      await loadIfUntouched(orderId);
      const lines = await bacaBarisPisah(orderId);
      const cart = useCartStore.getState();
      // The divided bill is loaded anew: a discount that only the cart has would be gone without a word.
      if (cartMatchesSavedOrder(cart.items, lines) && !hasUnsavedEntries(cart)) return onReady();
      onError('Ada ubahan pesanan yang belum disimpan. Simpan pesanannya dulu, lalu bayar sebagian.');
    } catch (error) {
      onError(messageOf(error));
    }
  };
  const split = async (choices: SplitChoice[]) => {
    const userId = useAuthStore.getState().currentUser?.id;
    if (!orderId || !userId) return;
    onError('');
    const divide = async () => {
      try {
        const { bayarId, sisaId } = await bayarSebagian(orderId, choices, userId);
        if (sisaId) onDivided();
        await loadBill(bayarId);
        onSplit();
      } catch (error) {
        onError(messageOf(error));
        await loadIfUntouched(orderId).catch(() => undefined);
      }
    };
    await asTask(() => whileStoringCart(divide));
    onEnd();
  };
  return { open: () => void open(), split: (choices) => void split(choices) };
}

/** What another tablet has done to the bill since it was opened is no change that somebody has to save here. */
async function loadIfUntouched(orderId: string): Promise<void> {
  const lines = await bacaBarisPisah(orderId);
  const cart = useCartStore.getState();
  if (!cartMatchesSavedOrder(cart.items, lines) && !differsFromSavedBill(cart)) await loadBill(orderId);
}
