import { useEffect, useRef } from 'react';
import { useLocation, useNavigate, useNavigationType } from 'react-router';
import { takeSecondEntry } from './leave-screen';

/** From which screen each entry of the browser's history was reached, as far as that happened in the app. */
const cameFrom = new Map<string, string | undefined>();
/** Entries in the place of a screen that had two. */
const doubled = new Set<string>();

/** For the shell, which sees every step. */
export function useRememberedSteps(): void {
  const { pathname, search, state, key } = useLocation();
  const navigate = useNavigate();
  const step = useNavigationType();
  const before = useRef({ pathname, key });
  useEffect(() => {
    const last = before.current;
    if (last.key === key && last.pathname === pathname) return;
    before.current = { pathname, key };
    const isDoubled = takeSecondEntry(last.key) || doubled.has(last.key);
    if (step === 'PUSH') cameFrom.set(key, last.pathname);
    if (step !== 'REPLACE') return;
    const from = cameFrom.get(last.key);
    cameFrom.set(key, from);
    if (isDoubled) doubled.add(key);
    // A way that ends where it began, such as a sale's, leaves no entry: the back button would seem to do nothing.
    if (from === pathname && !search && !state) void navigate(isDoubled ? -2 : -1);
  }, [pathname, search, state, key, step, navigate]);
}

/**
 * Leaves for the screen at a path, with what that is to be told. Whoever came from there finds it as it was left, and the
 * device's back button doesn't lead here again: it would go to and fro between the two.
 */
export function useStepBack(): (path: string, state?: object) => void {
  const { key } = useLocation();
  const navigate = useNavigate();
  const hasLeft = useRef(false);
  useEffect(() => {
    hasLeft.current = false;
  }, [key]);
  return (path, state) => {
    // A second tap would go a step further.
    if (hasLeft.current) return;
    hasLeft.current = true;
    const tell = () => void navigate(path, { replace: true, state });
    if (cameFrom.get(key) !== path) return tell();
    if (state) addEventListener('popstate', tell, { once: true });
    // Where something unsaved was held back, the screen has two entries.
    const { isHeld } = (history.state ?? {}) as { isHeld?: true };
    void navigate(isHeld ? -2 : -1);
  };
}
