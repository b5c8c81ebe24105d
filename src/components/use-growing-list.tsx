import { useCallback, useEffect, useRef, useState, type ReactNode } from 'react';
import { useIsAtRest } from './use-at-rest';

/** What most screens show at once; the rest follows a frame later, so that no key or tap waits for it. */
const FIRST = 16;
/** Few at a time, so that scrolling doesn't stumble over them. */
const MORE = 4;

/**
 * Draws the first of a long list, and more as somebody comes near its end: `end` belongs into the list, which is `relative`,
 * as its last part. `list` tells one list from the next: fresh rows of the same one stay where somebody has scrolled them.
 */
export function useGrowingList<Item>(
  items: readonly Item[],
  list: unknown,
): { visible: readonly Item[]; end: ReactNode } {
  const [shown, setShown] = useState({ list, items, count: FIRST });
  // Another list starts from its beginning, unless a search has found all of it again.
  if (shown.list !== list) setShown({ list, items, count: shown.items === items ? shown.count : FIRST });
  const grow = useCallback(() => setShown((state) => ({ ...state, count: state.count + MORE })), []);
  return {
    visible: items.slice(0, shown.count),
    end: shown.count < items.length && <ListEnd list={list} count={shown.count} onNear={grow} />,
  };
}

/** Reaches up from the end, so that the next ones are there before the last one is. */
function ListEnd({ list, count, onNear }: { list: unknown; count: number; onNear: () => void }) {
  const element = useRef<HTMLLIElement>(null);
  const isAtRest = useIsAtRest(list);
  useEffect(() => {
    const observer = new IntersectionObserver((entries) => {
      if (entries.some((entry) => entry.isIntersecting)) onNear();
    });
    observer.observe(element.current!);
    return () => observer.disconnect();
    // The end may still be near after growing, of which the same observer would say nothing more.
  }, [count, isAtRest, onNear]);
  return (
    <li
      ref={element}
      aria-hidden
      className={`pointer-events-none absolute bottom-0 w-px list-none ${isAtRest ? 'h-160' : 'h-px'}`}
    />
  );
}
