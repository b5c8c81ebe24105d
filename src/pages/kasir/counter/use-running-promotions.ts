import { useEffect, useState } from 'react';
import type { Promotion } from '@/services/customers/promo-period';
import { promotionsGiven } from '@/services/order/price/offers';
import { useCartStoring } from '@/stores/cart-storing';
import { useCartStore } from '@/stores/cart.store';
import { useOffers } from '@/stores/offers.store';

const TICK_MS = 10_000;

/** The promotions of this moment. What is being ordered follows the clock with them, until the guest pays. */
export function useRunningPromotions(): readonly Promotion[] {
  const [running, setRunning] = useState(runningNow);
  useEffect(() => {
    // The same list until one starts or ends, so that the menu isn't drawn again for nothing.
    const show = () => setRunning((known) => (isSameList(known, runningNow()) ? known : runningNow()));
    const tick = () => {
      if (!useCartStoring.getState().isStoring) useCartStore.getState().reprice();
      show();
    };
    tick();
    const timer = setInterval(tick, TICK_MS);
    const stop = useOffers.subscribe(show);
    return () => {
      clearInterval(timer);
      stop();
    };
  }, []);
  return running;
}

const runningNow = (): readonly Promotion[] => promotionsGiven(useOffers.getState(), new Date());

function isSameList(a: readonly Promotion[], b: readonly Promotion[]): boolean {
  return a.length === b.length && a.every((promotion, index) => promotion === b[index]);
}
