import { useCallback, useEffect, useRef, useState } from 'react';

/** What most screens show at once; the rest follows a frame later, so that no key or tap waits for it. */
const FIRST = 16;
/** Few at a time, so that scrolling doesn't stumble over them. */
const MORE = 4;

/**
 * Draws the first of a long list, and more as soon as the element of `endRef` can be seen. Let that
 * reach up from the list's end, so that the next ones are there before the last one is.
 */
export function useGrowingList<Item>(items: readonly Item[], list: unknown = items) {
  const [shown, setShown] = useState({ list, count: FIRST });
  // Another list starts from its beginning.
  if (shown.list !== list) setShown({ list, count: FIRST });
  const end = useRef<Element | null>(null);
  const observer = useRef<IntersectionObserver | null>(null);
  const endRef = useCallback((element: Element | null) => {
    observer.current?.disconnect();
    end.current = element;
    if (!element) return;
    observer.current = new IntersectionObserver((entries) => {
      if (entries.some((entry) => entry.isIntersecting)) {
        setShown((state) => ({ ...state, count: state.count + MORE }));
      }
    });
    observer.current.observe(element);
  }, []);
  // The end may still be near after growing, of which the observer would say nothing more.
  useEffect(() => {
    if (!end.current) return;
    observer.current?.unobserve(end.current);
    observer.current?.observe(end.current);
  }, [shown.count]);
  return { visible: items.slice(0, shown.count), hasMore: shown.count < items.length, endRef };
}
