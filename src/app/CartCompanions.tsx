import { useEffect, useRef } from 'react';
import { useLocation } from 'react-router';
import { showToast } from '@/components/ui/Toast';
import { formatRupiah } from '@/lib/money/money';
import { leaveCart } from '@/stores/cart-leave';
import { isPosPath, useCartStore } from '@/stores/cart.store';
import { OutletResetNoticeHost } from './OutletResetNoticeHost';

const PRICE_NEWS_MS = 8000;

/** What watches over the cart on every screen. Fetched after the entrance, which needs nothing that sells. */
export default function CartCompanions() {
  useCartLeave();
  usePriceNews();
  return <OutletResetNoticeHost />;
}

/** A saved bill in the cart doesn't follow the cashier to other screens, to come back as a stale copy. */
function useCartLeave(): void {
  const { pathname } = useLocation();
  const current = useRef(pathname);
  useEffect(() => {
    const previous = current.current;
    current.current = pathname;
    if (isPosPath(previous) && !isPosPath(pathname)) leaveCart();
  }, [pathname]);
}

/** A dish that isn't saved yet costs what it costs now, which the guest may have heard otherwise. */
function usePriceNews(): void {
  useEffect(
    () =>
      useCartStore.subscribe((cart, before) => {
        if (cart.items === before.items || cart.priceLevelId !== before.priceLevelId) return;
        const known = new Map(before.items.map((line) => [line.line_id, line.unit_price]));
        const changed = cart.items.filter(
          ({ line_id, unit_price }) => (known.get(line_id) ?? unit_price) !== unit_price,
        );
        if (changed.length === 0) return;
        const prices = changed.map(({ name, unit_price }) => `${name} ${formatRupiah(unit_price)}`);
        showToast(`Harga di menu baru saja berubah: ${prices.join(', ')}.`, {
          ms: PRICE_NEWS_MS,
          stays: true,
        });
      }),
    [],
  );
}
