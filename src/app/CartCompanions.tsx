import { useEffect, useRef } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { showToast } from '@/components/ui/Toast';
import { formatRupiah } from '@/lib/money/money';
import { useAuthStore } from '@/stores/auth.store';
import { leaveCart } from '@/stores/cart-leave';
import { isPosPath, useCartStore } from '@/stores/cart.store';
import { keepDrafts } from '@/stores/drafts.store';
import { keepSale, takeBackSale } from '@/stores/kept-sale';
import { LostMoneyNotice } from './LostMoneyNotice';
import { OutletResetNoticeHost } from './OutletResetNoticeHost';
import { PrinterTrial } from './PrinterTrial';

const PRICE_NEWS_MS = 8000;

/** What watches over the cart on every screen. Fetched after the entrance, which needs nothing that sells. */
export default function CartCompanions() {
  useCartLeave();
  usePriceNews();
  useKeptSale();
  useEffect(keepDrafts, []);
  return (
    <>
      <OutletResetNoticeHost />
      <LostMoneyNotice />
      <PrinterTrial />
    </>
  );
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

/** Afterwards the sale is in the cart. */
let isTakenBack = false;

/** A sale outlives its page, and its cashier goes on where they were. */
function useKeptSale(): void {
  const isLocked = useAuthStore((state) => state.isLocked);
  const navigate = useNavigate();
  useEffect(() => {
    if (isLocked || isTakenBack) return;
    isTakenBack = true;
    takeBackSale()
      .then((path) => path && isPosPath(path) && navigate(path))
      .catch((error: unknown) => console.warn('[keranjang] tidak bisa dilanjutkan', error))
      .finally(() => keepSale());
  }, [isLocked, navigate]);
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
