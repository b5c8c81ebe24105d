import { startTransition, useEffect, useState } from 'react';

/** Longer than between two letters of somebody who types. */
const PAUSE_MS = 300;

/**
 * Whether a list has stayed the same for a moment. What lies beyond the screen is only drawn then: each letter of a search
 * would otherwise draw it for nothing, and throw it away again.
 */
export function useIsAtRest(list: unknown): boolean {
  const [resting, setResting] = useState<unknown>(null);
  useEffect(() => {
    const timer = setTimeout(() => startTransition(() => setResting(() => list)), PAUSE_MS);
    return () => clearTimeout(timer);
  }, [list]);
  return resting === list;
}
