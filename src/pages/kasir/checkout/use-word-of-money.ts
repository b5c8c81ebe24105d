import { useEffect, useEffectEvent } from 'react';
import { pathOf } from '@/lib/shell/screens';
import { useAuthStore } from '@/stores/auth.store';
import { useCartStore } from '@/stores/cart.store';
import { leaveWordOfMoney } from '@/stores/kept-sale';

/**
 * The checkout may close under its cashier's hands: somebody else signs in, or their drawer was closed elsewhere. Then
 * others hear what guests have given, and what they may have paid.
 */
export function useWordOfMoney(isBeingPaid: () => boolean): void {
  // As they were: whoever signs out takes the bill along.
  const cart = useCartStore();
  const cashier = useAuthStore((state) => state.currentUser?.name ?? '');
  const onClosed = useEffectEvent(() => {
    const hasGoneOn = !location.hash.startsWith(`#${pathOf('checkout')}`);
    const isPaying = isBeingPaid();
    // Whoever has gone on was asked, but for a payment that is under way.
    if (isPaying || !hasGoneOn) leaveWordOfMoney(cart, cashier, isPaying);
  });
  // The steps of the payment are forgotten after this: they belong to what lies within this screen.
  useEffect(() => () => onClosed(), []);
}
