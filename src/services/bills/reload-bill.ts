import { cartSignature } from '@/lib/order/cart-signature';
import { resumeOrderToCart, type ResumedOrder } from '@/services/order/open-orders';
import { PerluPembatalanBarang } from '@/services/order/refusals';
import { recheckBillAfterSync } from './central-check';
import { saveBillFromCart, type BillSaving } from './save-bill';

/** The bill in the cart as the central server has it, together with what the cart adds to it. */
export async function reloadBillFromCentral(saving: BillSaving): Promise<ResumedOrder> {
  const { cart } = saving;
  const { currentOrderId: orderId, savedBill } = cart;
  if (!orderId || !savedBill) throw new Error('Bill belum tersimpan.');
  const isChanged = cartSignature(cart) !== cartSignature(savedBill);
  await recheckBillAfterSync(orderId, isChanged ? () => saveCartBeforeReload(saving) : undefined);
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
