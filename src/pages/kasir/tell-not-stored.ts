import { showToast, withdrawToast } from '@/components/ui/Toast';
import type { Cart } from '@/stores/cart.store';
import { onceSettled } from '@/stores/once-settled';

const SHOWN_MS = 8000;
const idOf = ({ currentOrderId, saleId }: Cart) => currentOrderId ?? saleId;
let told = { id: '', forget: () => {} };

/** Whoever has gone on taps on, and would take the order for paid or kept: it stays for as long as that isn't so. */
export function tellNotStored(text: string, sale: Cart): void {
  told.forget();
  showToast(text, { failed: true, ms: SHOWN_MS, stays: true });
  const forget = () => {
    clearTimeout(end);
    stop();
    withdrawToast(text);
  };
  const stop = onceSettled(sale, forget);
  const end = setTimeout(stop, SHOWN_MS);
  told = { id: idOf(sale), forget };
}

/** The next try has an end of its own. What was said of another order still holds. */
export function forgetNotStored(sale: Cart): void {
  if (idOf(sale) === told.id) told.forget();
}
