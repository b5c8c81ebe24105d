import { resumeOrderToCart, type ResumedOrder } from '@/services/order/open-orders';
import { PerluPembatalanBarang } from '@/services/order/refusals';
import { recheckBillAfterSync } from './central-check';
import { saveBillFromCart, type BillSaving } from './save-bill';
import { holdOrder } from './take-over';

/** The bill in the cart as the central server has it, together with what the cart has changed. */
export async function reloadBillFromCentral(saving: BillSaving, isChanged: boolean): Promise<ResumedOrder> {
  const { currentOrderId: orderId } = saving.cart;
  if (!orderId) throw new Error('Bill belum tersimpan.');
  await recheckBillAfterSync(orderId, isChanged ? () => saveCartBeforeReload(saving) : undefined);
  // Another tablet may have taken it meanwhile, and the guest is about to pay here.
  await holdOrder(orderId);
  return resumeOrderToCart(orderId);
}

async function saveCartBeforeReload(saving: BillSaving): Promise<void> {
  try {
    await saveBillFromCart(saving);
  } catch (error) {
    if (!(error instanceof PerluPembatalanBarang)) throw error;
    throw new Error(
      'Ada barang yang dikurangi di keranjang. Kembali ke layar pesanan, simpan dengan alasannya, lalu bayar lagi.',
      { cause: error },
    );
  }
}
