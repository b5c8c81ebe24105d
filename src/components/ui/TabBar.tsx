import { Tabs } from '@base-ui/react/tabs';
import { ChevronRight } from 'lucide-react';
import { useEffect, useLayoutEffect, useRef, useState, type ReactNode, type RefObject } from 'react';
import { afterNextFrame } from './next-frame';

export interface TabOption<Id extends string> {
  id: Id;
  label: ReactNode;
}

const LINE = 'text-tinta-2 data-active:text-tinta data-active:inset-shadow-[0_-3px_0_var(--color-pilih)]';
const UNDER = 'inset-shadow-[0_-1px_0_var(--color-garis-kuat)]';
const LOOKS = {
  garis: { list: `grid auto-cols-fr grid-flow-col ${UNDER}`, tab: LINE },
  gulir: { list: 'tanpa-gulir flex min-w-0 flex-1 gap-5 overflow-x-auto', tab: `min-w-12 shrink-0 ${LINE}` },
  isi: {
    list: 'tanpa-gulir flex gap-1 overflow-x-auto',
    tab: 'shrink-0 rounded-tombol px-4 data-active:bg-pilih data-active:text-pada-pilih',
  },
};

/** Tabs that draw the whole screen bring a new row with them, on which the keyboard goes on. */
let usedRow: string | null = null;

/**
 * The parts of a screen, as words on a line that scrolls where they are too many ("gulir"). Halves of one thing
 * share the line between them ("garis"). Filled ("isi") are the groups of what is sold or played, which a business
 * has as many of as it likes. What else narrows a list is a `SegmentedChoice`.
 */
export function TabBar<Id extends string>({
  tabs,
  value,
  onChange,
  label,
  look = 'gulir',
}: {
  tabs: readonly TabOption<Id>[];
  value: Id;
  onChange: (id: Id) => void;
  label: string;
  look?: 'garis' | 'gulir' | 'isi';
}) {
  const bar = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    // The chosen one is in sight, wherever in a long row it stands and however the tablet is turned.
    const show = () => {
      const chosen = bar.current?.querySelector('[data-active]')?.getBoundingClientRect();
      if (!bar.current || !chosen) return;
      const { left, width } = bar.current.getBoundingClientRect();
      bar.current.scrollLeft += chosen.left + chosen.width / 2 - (left + width / 2);
    };
    show();
    // The screen has then found its new layout.
    const showAgain = () => afterNextFrame(show);
    window.addEventListener('resize', showAgain);
    return () => window.removeEventListener('resize', showAgain);
  }, [value]);
  useEffect(() => {
    const isNew = usedRow === label && document.activeElement === document.body;
    usedRow = null;
    // Until then the tabs don't know their order.
    if (isNew) {
      afterNextFrame(() =>
        bar.current?.querySelector<HTMLElement>('[data-active]')?.focus({ preventScroll: true }),
      );
    }
  }, [value, label]);
  const { list, tab } = LOOKS[look];
  return (
    <Tabs.Root
      value={value}
      onValueChange={(id) => {
        usedRow = label;
        onChange(id as Id);
      }}
      className={look === 'gulir' ? `flex items-center ${UNDER}` : ''}
    >
      <Tabs.List ref={bar} aria-label={label} className={list}>
        {tabs.map(({ id, label: name }) => (
          <Tabs.Tab
            key={id}
            value={id}
            className={`flex min-h-12 items-center justify-center gap-2 font-tegas whitespace-nowrap data-active:font-tebal ${tab}`}
          >
            {name}
          </Tabs.Tab>
        ))}
      </Tabs.List>
      {look === 'gulir' && <FollowingArrow key={tabs.length} row={bar} />}
    </Tabs.Root>
  );
}

/** Tells that more follow at the right, and brings them. */
function FollowingArrow({ row }: { row: RefObject<HTMLDivElement | null> }) {
  const [hasMore, setHasMore] = useState(false);
  useEffect(() => {
    const tabs = row.current!;
    const update = () => setHasMore(tabs.scrollLeft + tabs.clientWidth < tabs.scrollWidth - 1);
    const sizes = new ResizeObserver(update);
    sizes.observe(tabs);
    tabs.addEventListener('scroll', update, { passive: true });
    return () => {
      sizes.disconnect();
      tabs.removeEventListener('scroll', update);
    };
  }, [row]);
  return (
    hasMore && (
      <button
        type="button"
        // By keyboard one walks from tab to tab.
        aria-hidden
        tabIndex={-1}
        className="grid size-12 shrink-0 place-items-center"
        onClick={() => row.current!.scrollBy({ left: row.current!.clientWidth * 0.8, behavior: 'smooth' })}
      >
        <ChevronRight className="size-5.5" />
      </button>
    )
  );
}
