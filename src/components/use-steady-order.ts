import { useCallback, useEffect, useRef, useState, type MouseEvent } from 'react';

/** Untouched for so long, a screen may sort anew. */
const QUIET_MS = 4000;
/** A finger on its way when the rows moved meant another one. */
export const BLIND_MS = 400;

/** Acts once nobody has touched the screen for a while. */
export function useQuietMoment(isDue: boolean, act: () => void): void {
  useEffect(() => {
    if (!isDue) return;
    let timer = setTimeout(act, QUIET_MS);
    const wait = () => {
      clearTimeout(timer);
      timer = setTimeout(act, QUIET_MS);
    };
    window.addEventListener('pointerdown', wait, true);
    return () => {
      clearTimeout(timer);
      window.removeEventListener('pointerdown', wait, true);
    };
  }, [isDue, act]);
}

/**
 * Rows that other tablets change, without one taking another's place under a finger: what is new comes last until
 * nobody touches the screen. `ignoreBlindTap` swallows the tap that was on its way when they were sorted. A different `view` starts anew.
 */
export function useSteadyOrder<Row>(rows: readonly Row[], keyOf: (row: Row) => string, view: string) {
  const byKey = new Map(rows.map((row) => [keyOf(row), row]));
  const wanted = [...byKey.keys()].join('\n');
  const [held, setHeld] = useState({ view, order: wanted });
  const kept = held.view === view ? held.order.split('\n').filter((key) => byKey.has(key)) : [];
  const order = [...new Set([...kept, ...byKey.keys()])].join('\n');
  if (held.view !== view || held.order !== order) setHeld({ view, order });
  const sortedAt = useRef(-BLIND_MS);
  const sort = useCallback(() => {
    sortedAt.current = performance.now();
    setHeld({ view, order: wanted });
  }, [view, wanted]);
  useQuietMoment(order !== wanted, sort);
  const ignoreBlindTap = useCallback((event: MouseEvent) => {
    if (performance.now() - sortedAt.current < BLIND_MS) event.stopPropagation();
  }, []);
  return { shown: order === '' ? [] : order.split('\n').map((key) => byKey.get(key)!), ignoreBlindTap };
}
