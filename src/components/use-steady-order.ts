import { useCallback, useEffect, useRef, useState } from 'react';

/** Untouched for so long, a screen may sort anew. */
const QUIET_MS = 4000;
/** A finger on its way when the rows moved meant another one. */
export const BLIND_MS = 400;

/**
 * Moves things once nobody has touched the screen for a while. Gives what swallows the tap that was on its way then,
 * to catch the clicks on what has moved.
 */
export function useQuietMoment(
  isDue: boolean,
  act: () => void,
): (event: { stopPropagation: () => void }) => void {
  const movedAt = useRef(-BLIND_MS);
  useEffect(() => {
    if (!isDue) return;
    const move = () => {
      movedAt.current = performance.now();
      act();
    };
    let timer = setTimeout(move, QUIET_MS);
    const wait = () => {
      clearTimeout(timer);
      timer = setTimeout(move, QUIET_MS);
    };
    window.addEventListener('pointerdown', wait, true);
    return () => {
      clearTimeout(timer);
      window.removeEventListener('pointerdown', wait, true);
    };
  }, [isDue, act]);
  return useCallback((event) => {
    if (performance.now() - movedAt.current < BLIND_MS) event.stopPropagation();
  }, []);
}

/**
 * Rows that other tablets change, without one taking another's place under a finger: until nobody touches the screen,
 * what is new comes last and what is gone leaves its place empty, which `isGone` tells.
 * A different `view` starts anew. What a screen remembers from its last visit counts for nothing.
 */
export function useSteadyOrder<Row>(rows: readonly Row[], keyOf: (row: Row) => string, view: string) {
  const byKey = new Map(rows.map((row) => [keyOf(row), row]));
  const wanted = [...byKey.keys()].join('\n');
  const [held, setHeld] = useState({ view, order: wanted, known: byKey });
  const isOpening = useIsOpening();
  const kept =
    !isOpening && held.view === view && held.order !== '' && byKey.size > 0 ? held.order.split('\n') : [];
  const order = [...new Set([...kept, ...byKey.keys()])].join('\n');
  if (held.view !== view || held.order !== order) {
    setHeld({ view, order, known: new Map([...held.known, ...byKey]) });
  }
  const sort = useCallback(() => setHeld(({ known }) => ({ view, order: wanted, known })), [view, wanted]);
  const ignoreBlindTap = useQuietMoment(order !== wanted, sort);
  const shown = order === '' ? [] : order.split('\n').map((key) => byKey.get(key) ?? held.known.get(key)!);
  return { shown, isGone: (row: Row) => !byKey.has(keyOf(row)), ignoreBlindTap };
}

/** Too short a time for anybody to read and reach for something. */
export function useIsOpening(): boolean {
  const [isOpening, setOpening] = useState(true);
  useEffect(() => {
    const timer = setTimeout(() => setOpening(false), BLIND_MS);
    return () => clearTimeout(timer);
  }, []);
  return isOpening;
}
