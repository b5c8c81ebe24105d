import { useEffect, useEffectEvent } from 'react';
import { useLocation, useNavigate } from 'react-router';

/** The counter sends its cashier back with what has been added. It is told once, however often the screen is loaded. */
export function useToldOnArrival(tell: (news: string) => void): void {
  const { state, pathname } = useLocation();
  const navigate = useNavigate();
  const told = (state as { kabar?: string } | null)?.kabar;
  const tellNow = useEffectEvent(tell);
  useEffect(() => {
    if (!told) return;
    tellNow(told);
    void navigate(pathname, { replace: true, state: null });
  }, [told, navigate, pathname]);
}
