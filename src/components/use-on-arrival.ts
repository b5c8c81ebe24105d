import { useEffect, useEffectEvent } from 'react';
import { useLocation, useNavigate } from 'react-router';

/** What another screen sends along on the way here. It is taken once, however often the screen is loaded. */
export function useOnArrival<Sent extends object>(take: (sent: Sent) => unknown): void {
  const { state, pathname } = useLocation();
  const navigate = useNavigate();
  const takeNow = useEffectEvent(take);
  useEffect(() => {
    if (!state) return;
    takeNow(state as Sent);
    void navigate(pathname, { replace: true, state: null });
  }, [state, navigate, pathname]);
}
