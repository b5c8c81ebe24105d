import { useEffect, useRef } from 'react';
import { useLocation } from 'react-router';
import { leaveCart } from '@/stores/cart-leave';
import { isPosPath } from '@/stores/cart.store';

/** A saved bill in the cart doesn't follow the cashier to other screens, to come back as a stale copy. */
export function CartLeaveGuard() {
  const { pathname } = useLocation();
  const current = useRef(pathname);
  useEffect(() => {
    const previous = current.current;
    current.current = pathname;
    if (isPosPath(previous) && !isPosPath(pathname)) leaveCart();
  }, [pathname]);
  return null;
}
