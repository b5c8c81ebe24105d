import { lazy, Suspense, type ComponentType, type ReactNode } from 'react';
import { Panel } from '@/components/ui/Panel';

/** A chart whose code, with all that it draws with, is fetched when the first one is shown. */
export function lazyChart<Props extends object>(load: () => Promise<{ default: ComponentType<Props> }>) {
  const Drawn = lazy(load) as unknown as ComponentType<Props>;
  return (props: Props) => (
    <Suspense fallback={null}>
      <Drawn {...props} />
    </Suspense>
  );
}

/** A chart with its title, and its numbers for whoever can't see it. */
export function ChartPanel({
  title,
  summary,
  tall = true,
  children,
}: {
  title: string;
  /** Each point as people say it: "Senin 8: Rp 6.100.000". */
  summary: readonly string[];
  tall?: boolean;
  children: ReactNode;
}) {
  return (
    <Panel title={title}>
      <div aria-hidden className={tall ? 'h-56 tegak:h-80 tegak:padat:h-66 ceper:h-44' : 'h-44'}>
        {children}
      </div>
      <ul className="sr-only">
        {summary.map((line) => (
          <li key={line}>{line}</li>
        ))}
      </ul>
    </Panel>
  );
}
