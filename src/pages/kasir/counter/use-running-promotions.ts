import { useEffect, useState } from 'react';
import { isPromotionActiveAt, type Promotion } from '@/services/customers/promo-period';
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

function runningNow(): readonly Promotion[] {
  const now = new Date();
  return useOffers.getState().promotions.filter((promotion) => isPromotionActiveAt(promotion, now));
}

function isSameList(a: readonly Promotion[], b: readonly Promotion[]): boolean {
  return a.length === b.length && a.every((promotion, index) => promotion === b[index]);
}
