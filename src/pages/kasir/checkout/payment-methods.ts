import {
  ArrowLeftRight,
  Banknote,
  CreditCard,
  NotebookPen,
  QrCode,
  Wallet,
  type LucideIcon,
} from 'lucide-react';
import { useAppStore } from '@/stores/app.store';
import type { PaymentKind } from '@/lib/money/payment-methods';

const CHECKOUT_METHODS: readonly { kind: PaymentKind; label: string; Icon: LucideIcon }[] = [
  { kind: 'cash', label: 'Tunai', Icon: Banknote },
  { kind: 'qris', label: 'QRIS', Icon: QrCode },
  { kind: 'edc', label: 'Kartu (EDC)', Icon: CreditCard },
  { kind: 'transfer', label: 'Transfer', Icon: ArrowLeftRight },
  { kind: 'credit', label: 'Bon (Piutang)', Icon: NotebookPen },
  { kind: 'saldo', label: 'Saldo Member', Icon: Wallet },
];

/** What the outlet accepts. A balance that was paid in can be used up everywhere. */
export function useEnabledMethods() {
  const outlet = useAppStore((state) => state.outlet);
  return CHECKOUT_METHODS.filter(({ kind }) => kind === 'saldo' || outlet?.[`payment_${kind}`] === 1);
}
