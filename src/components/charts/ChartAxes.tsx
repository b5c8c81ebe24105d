import { XAxis, YAxis } from 'recharts';
import type { ChartLayout } from './chart-layout';
import { AXIS } from './chart-look';

/** Each point lies at its place in the list, since two of them may have the same name. */
export function placed<Point extends object>(points: readonly Point[]): (Point & { place: number })[] {
  return points.map((point, place) => ({ ...point, place }));
}

export function ChartAxes({
  layout: { named, hasAmounts, marks, axisWidth, padding },
  labels,
  say,
}: {
  layout: ChartLayout;
  labels: readonly string[];
  say: (value: number) => string;
}) {
  return (
    <>
      <XAxis
        {...AXIS}
        dataKey="place"
        ticks={named}
        interval={0}
        padding={{ left: padding, right: padding }}
        tickFormatter={(place: number) => labels[place] ?? ''}
      />
      <YAxis
        {...AXIS}
        hide={hasAmounts}
        width={axisWidth}
        axisLine={false}
        ticks={marks}
        domain={[marks[0]!, marks.at(-1)!]}
        interval={0}
        tickFormatter={say}
      />
    </>
  );
}
