import { startTransition, useLayoutEffect, useState, type ReactNode } from 'react';
import { Router } from 'react-router';
import { firstScreen, followScreens, screenHistory } from '@/components/screen-history';

/**
 * A screen stays until the next one is ready, which may take its time. With `atOnce` in its state the next one comes
 * together with whatever else has just changed: somebody waits for what it says.
 */
export function AppRouter({ children }: { children: ReactNode }) {
  const [{ location, action }, setShown] = useState(firstScreen);
  useLayoutEffect(
    () =>
      followScreens((next) => {
        const { atOnce } = (next.location.state ?? {}) as { atOnce?: boolean };
        if (atOnce) setShown(next);
        else startTransition(() => setShown(next));
      }),
    [],
  );
  return (
    <Router location={location} navigationType={action} navigator={screenHistory}>
      {children}
    </Router>
  );
}
