import { useEffect, useEffectEvent } from 'react';
import { useLocation, useNavigate } from 'react-router';

/** What another screen sends along on the way here, by its name. It is taken once, however often the screen is loaded. */
export function useOnArrival(name: string, take: (sent: string) => void): void {
  const { state, pathname } = useLocation();
  const navigate = useNavigate();
  const { [name]: sent, ...kept } = (state ?? {}) as Record<string, string | undefined>;
  const takeNow = useEffectEvent((given: string) => {
    take(given);
    void navigate(pathname, { replace: true, state: kept });
  });
  useEffect(() => {
    if (sent) takeNow(sent);
  }, [sent]);
}
