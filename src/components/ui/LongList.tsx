import {
  memo,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  type ReactNode,
  type RefObject,
} from 'react';
import { flushSync } from 'react-dom';
import { useIsAtRest } from '@/components/use-at-rest';

/** Rows that are drawn beyond what is seen, so that they are there before a thumb brings them into sight. */
const BEYOND = 6;
/** Of a list that hasn't been measured yet. */
const FIRST = 8;

/**
 * Any number of rows of one height, all as high as the tallest, where letters are large or names long: only those near
 * what can be seen are drawn. The list scrolls with what it lies in, so filters above it scroll away.
 */
export function LongList<Row>({
  label,
  rows,
  rowKey,
  row,
  // A `ListRow` and the line above it.
  rowHeight: least = 65,
}: {
  label: string;
  rows: readonly Row[];
  rowKey: (row: Row) => string;
  /** The same function as long as it draws the same: while somebody types a search, rows that stay aren't drawn anew. */
  row: (row: Row) => ReactNode;
  rowHeight?: number;
}) {
  const list = useRef<HTMLDivElement>(null);
  const drawn = useRef<HTMLDivElement>(null);
  const [seen, setSeen] = useState({ first: 0, end: FIRST });
  const { rowHeight, measure } = useRowHeight(list, least);

  useEffect(() => {
    const element = list.current!;
    const scroller = scrollerOf(element);
    const look = () => {
      const above = scroller.getBoundingClientRect().top - element.getBoundingClientRect().top;
      const first = Math.max(0, Math.floor(above / rowHeight));
      const end = Math.ceil((above + scroller.clientHeight) / rowHeight);
      setSeen((before) => (before.first === first && before.end === end ? before : { first, end }));
    };
    // Drawn in the frame that scrolls: later, it would cost a second one.
    const onScroll = () => flushSync(look);
    const sizes = new ResizeObserver(look);
    sizes.observe(scroller);
    const heights = new ResizeObserver(() => measure(drawn.current!));
    heights.observe(drawn.current!);
    // Fewer rows, or less above them, move what can be seen without any scrolling.
    sizes.observe(element);
    scroller.addEventListener('scroll', onScroll, { passive: true });
    return () => {
      sizes.disconnect();
      heights.disconnect();
      scroller.removeEventListener('scroll', onScroll);
    };
  }, [rowHeight, measure]);

  // What a search has found is seen at once; what lies beyond follows.
  const beyond = useIsAtRest(rows) ? BEYOND : 0;
  // There may be fewer now, and room for more would keep the list from getting shorter.
  const first = Math.min(Math.max(0, seen.first - beyond), rows.length);
  return (
    // Whatever is drawn in it, the screen around it needn't be laid out anew.
    <div
      ref={list}
      role="list"
      aria-label={label}
      className="contain-layout contain-size"
      style={{ height: rows.length * rowHeight }}
    >
      {/* Unlike moving them all, room above leaves rows that stay as they are painted. */}
      <div ref={drawn} style={{ paddingTop: first * rowHeight }}>
        {rows.slice(first, seen.end + beyond).map((item, place) => (
          <div
            key={rowKey(item)}
            role="listitem"
            aria-setsize={rows.length}
            aria-posinset={first + place + 1}
            style={{ minHeight: rowHeight }}
            // Laid out and painted on its own: the others need nothing when it comes.
            className="grid grid-cols-[minmax(0,1fr)] items-center contain-layout not-first:border-t not-first:border-garis"
          >
            <DrawnRow item={item} row={row} />
          </div>
        ))}
      </div>
    </div>
  );
}

/** The tallest row so far. While somebody scrolls down and meets a taller one, what they look at stays in its place. */
function useRowHeight(list: RefObject<HTMLDivElement | null>, least: number) {
  const [tallest, setTallest] = useState({ height: 0, width: 0 });
  const rowHeight = Math.max(least, tallest.height);
  const before = useRef(rowHeight);
  useLayoutEffect(() => {
    if (before.current === rowHeight) return;
    const scroller = scrollerOf(list.current!);
    const above = scroller.getBoundingClientRect().top - list.current!.getBoundingClientRect().top;
    if (above > 0) scroller.scrollTop += (above / before.current) * (rowHeight - before.current);
    before.current = rowHeight;
  }, [list, rowHeight]);
  const measure = useCallback(
    (rows: HTMLElement) => {
      const width = rows.offsetWidth;
      const height = Math.max(0, ...Array.from(rows.children, (row) => row.getBoundingClientRect().height));
      setTallest((known) => {
        // On a turned tablet names may need fewer lines: rows that were taller have to be let go first.
        if (known.width > 0 && known.width !== width)
          return { height: known.height > least ? 0 : height, width };
        return height > known.height ? { height, width } : known;
      });
    },
    [least],
  );
  return { rowHeight, measure };
}

/** Scrolling and searching draw only what comes into sight: a row that stays needs nothing. */
const DrawnRow = memo(RowContent) as typeof RowContent;

function RowContent<Row>({ item, row }: { item: Row; row: (row: Row) => ReactNode }) {
  return row(item);
}

function scrollerOf(element: HTMLElement): HTMLElement {
  let outer = element.parentElement;
  while (outer && !/auto|scroll/.test(getComputedStyle(outer).overflowY)) outer = outer.parentElement;
  return outer ?? document.documentElement;
}
