import { useCallback, useRef, useState } from 'react';

const STEP = 60;

/** Draws the first of a long list, and more as the end comes near. */
export function useGrowingList<Item>(items: readonly Item[], list: unknown = items) {
  const [shown, setShown] = useState({ list, count: STEP });
  // Another list starts from its beginning.
  if (shown.list !== list) setShown({ list, count: STEP });
  const observer = useRef<IntersectionObserver | null>(null);
  const endRef = useCallback((end: Element | null) => {
    observer.current?.disconnect();
    if (!end) return;
    observer.current = new IntersectionObserver(
      (entries) => {
        if (entries.some((entry) => entry.isIntersecting)) {
          setShown((state) => ({ ...state, count: state.count + STEP }));
        }
      },
      { rootMargin: '1200px' },
    );
    observer.current.observe(end);
  }, []);
  return { visible: items.slice(0, shown.count), hasMore: shown.count < items.length, endRef };
}
