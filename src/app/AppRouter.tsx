import { startTransition, useLayoutEffect, useState, type ReactNode } from 'react';
import { Router, UNSAFE_createHashHistory as createHashHistory } from 'react-router';

/**
 * A screen stays until the next one is ready, which may take its time. With `atOnce` in its state the next one comes
 * together with whatever else has just changed: somebody waits for what it says.
 */
export function AppRouter({ children }: { children: ReactNode }) {
  const [history] = useState(() => createHashHistory({ v5Compat: true }));
  const [{ location, action }, setShown] = useState({ location: history.location, action: history.action });
  useLayoutEffect(
    () =>
      history.listen((next) => {
        const { atOnce } = (next.location.state ?? {}) as { atOnce?: boolean };
        if (atOnce) setShown(next);
        else startTransition(() => setShown(next));
      }),
    [history],
  );
  return (
    <Router location={location} navigationType={action} navigator={history}>
      {children}
    </Router>
  );
}
