import { resumeOrderToCart, type ResumedOrder } from '@/services/order/bill/resume-order';
import { PerluPembatalanBarang } from '@/services/order/ground/refusals';
import { changedSinceOpened } from './bill-news';
import { recheckBillAfterSync } from './central-check';
import { saveBillFromCart, type BillSaving } from './save-bill';
import { holdOrder } from './take-over';

/**
 * The bill in the cart as the central server has it, together with what the cart has changed. That is stored
 * first, and told at once: were the server out of reach then, the next attempt would store it again.
 */
export async function reloadBillFromCentral(
  saving: BillSaving,
  isChanged: boolean,
  onSaved: (bill: ResumedOrder) => void,
): Promise<ResumedOrder> {
  const { currentOrderId: orderId } = saving.cart;
  if (!orderId) throw new Error('Bill belum tersimpan.');
  const save = async () => {
    await saveCartBeforeReload(saving);
    onSaved(await resumeOrderToCart(orderId));
  };
  await recheckBillAfterSync(orderId, isChanged ? save : undefined);
  // Another tablet may have taken it meanwhile, and the guest is about to pay here.
  await holdOrder(orderId);
  return resumeOrderToCart(orderId);
}

async function saveCartBeforeReload(saving: BillSaving): Promise<void> {
  // Whoever asks for the bill as it is now knows that others have changed it.
  const cart = (await changedSinceOpened(saving.cart, new Set())) ?? saving.cart;
  try {
    await saveBillFromCart({ ...saving, cart });
  } catch (error) {
    if (!(error instanceof PerluPembatalanBarang)) throw error;
    throw new Error(
      'Ada barang yang dikurangi di keranjang. Kembali ke layar pesanan, simpan dengan alasannya, lalu bayar lagi.',
      { cause: error },
    );
  }
}
