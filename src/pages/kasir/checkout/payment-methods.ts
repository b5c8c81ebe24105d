import { ArrowLeftRight, Banknote, CreditCard, NotebookPen, QrCode, type LucideIcon } from 'lucide-react';
import { useAppStore } from '@/stores/app.store';
import type { CheckoutMethod } from '@/services/payment/process-payment';

const CHECKOUT_METHODS: readonly { kind: CheckoutMethod; label: string; Icon: LucideIcon }[] = [
  { kind: 'cash', label: 'Tunai', Icon: Banknote },
  { kind: 'qris', label: 'QRIS', Icon: QrCode },
  { kind: 'edc', label: 'Kartu (EDC)', Icon: CreditCard },
  { kind: 'transfer', label: 'Transfer', Icon: ArrowLeftRight },
  { kind: 'credit', label: 'Bon (Piutang)', Icon: NotebookPen },
];

/** What the outlet accepts. */
export function useEnabledMethods() {
  const outlet = useAppStore((state) => state.outlet);
  return CHECKOUT_METHODS.filter(({ kind }) => outlet?.[`payment_${kind}`] === 1);
}
