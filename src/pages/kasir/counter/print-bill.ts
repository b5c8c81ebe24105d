import type { PrintResult } from '@/services/printing/print-result';
import { currentUserId } from '@/stores/auth.store';
import { useCartStore } from '@/stores/cart.store';
import { recallPrinter } from '@/stores/recall-printer';

/** The bill that guests see before they pay. It holds what is saved, not what was added since. */
export async function printBillInCart(orderId: string): Promise<PrintResult> {
  await recallPrinter(['kasir']);
  const { cetakTagihanNota } = await import('@/services/printing/receipt-print.service');
  const result = await cetakTagihanNota(orderId, currentUserId() || null);
  if (result.status === 'tercetak') await showWhatWasPrinted().catch(() => undefined);
  return result;
}

/** What other tablets have changed of the bill is on the paper: the cart says the same. */
async function showWhatWasPrinted(): Promise<void> {
  const { changedSinceOpened } = await import('@/services/bills/bill-news');
  const cart = useCartStore.getState();
  const news = await changedSinceOpened(cart, new Set());
  // Whoever has gone on meanwhile hears of it at the checkout.
  if (news && useCartStore.getState() === cart) cart.takeNews(news);
}
