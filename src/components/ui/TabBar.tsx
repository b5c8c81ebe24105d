import { Tabs } from '@base-ui/react/tabs';
import { useLayoutEffect, useRef, type ReactNode } from 'react';

export interface TabOption<Id extends string> {
  id: Id;
  label: ReactNode;
}

const LINE = 'text-tinta-2 data-active:text-tinta data-active:inset-shadow-[0_-3px_0_var(--color-pilih)]';
const UNDER = 'inset-shadow-[0_-1px_0_var(--color-garis-kuat)]';
const LOOKS = {
  garis: { list: `grid auto-cols-fr grid-flow-col ${UNDER}`, tab: LINE },
  gulir: { list: `tanpa-gulir flex gap-5 overflow-x-auto ${UNDER}`, tab: `shrink-0 ${LINE}` },
  isi: {
    list: 'tanpa-gulir flex gap-1 overflow-x-auto',
    tab: 'shrink-0 rounded-tombol px-4 data-active:bg-pilih data-active:text-pada-pilih',
  },
};

/** Views of the same thing: words on a line ("garis"), more of them than fit ("gulir"), or filled buttons ("isi"). */
export function TabBar<Id extends string>({
  tabs,
  value,
  onChange,
  label,
  look = 'garis',
}: {
  tabs: readonly TabOption<Id>[];
  value: Id;
  onChange: (id: Id) => void;
  label: string;
  look?: 'garis' | 'gulir' | 'isi';
}) {
  const bar = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const chosen = bar.current?.querySelector('[data-active]')?.getBoundingClientRect();
    if (!bar.current || !chosen) return;
    const { left, width } = bar.current.getBoundingClientRect();
    // The chosen one is in sight, wherever in a long row it stands.
    bar.current.scrollLeft += chosen.left + chosen.width / 2 - (left + width / 2);
  }, [value]);
  const { list, tab } = LOOKS[look];
  return (
    <Tabs.Root value={value} onValueChange={(id) => onChange(id as Id)}>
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
    </Tabs.Root>
  );
}
