import type { ReactNode } from 'react';
import { Panel } from '@/components/ui/Panel';
import { lazyChart } from './Chart';
import { partColour } from './part-colour';

const RingChart = lazyChart(() => import('./RingChart'));

/** How a whole is made up: a ring, and beside it each part by its name, its share and its worth. */
export function SharesPanel({
  title,
  parts,
  worth,
}: {
  title: string;
  parts: readonly { name: string; value: number }[];
  worth: (value: number) => ReactNode;
}) {
  const whole = parts.reduce((sum, { value }) => sum + value, 0);
  return (
    <Panel title={title}>
      <div className="flex flex-wrap items-center gap-4">
        <div aria-hidden className="mx-auto size-32 shrink-0">
          <RingChart parts={parts} />
        </div>
        <ul className="flex min-w-0 grow basis-56 flex-col gap-2 text-label">
          {parts.map(({ name, value }, index) => (
            <li key={name} className="flex flex-wrap items-center gap-x-2">
              <i aria-hidden className="size-3 rounded-bulat" style={{ background: partColour(index) }} />
              <span className="grow">
                {name} <b className="font-tebal">{whole > 0 ? Math.round((value / whole) * 100) : 0}%</b>
              </span>
              <span className="ml-auto whitespace-nowrap">{worth(value)}</span>
            </li>
          ))}
        </ul>
      </div>
    </Panel>
  );
}
