import { Area, AreaChart, Legend, Tooltip } from 'recharts';
import { ChartAxes, placed } from './ChartAxes';
import { layOutChart } from './chart-layout';
import { MARGIN, TIP } from './chart-look';
import { SizedChart } from './SizedChart';

interface Series {
  name: string;
  colour: string;
  /** One for each label. */
  values: readonly number[];
}

/** One thing over time, or several above each other. */
export default function AreasChart({
  labels,
  series,
  say,
  sayShort,
}: {
  labels: readonly string[];
  series: readonly Series[];
  /** What the tip makes of a number, and the axis. */
  say: (value: number) => string;
  sayShort: (value: number) => string;
}) {
  return (
    <SizedChart>
      {(size) => {
        const layout = layOutChart({
          width: size.width - MARGIN.left - MARGIN.right,
          labels,
          values: series.flatMap(({ values }) => values),
          say: sayShort,
          isLine: true,
        });
        const points = labels.map((_, place) =>
          Object.fromEntries(series.map(({ values }, of) => [of, values[place]])),
        );
        return (
          <AreaChart {...size} accessibilityLayer={false} data={placed(points)} margin={MARGIN}>
            <ChartAxes layout={layout} labels={labels} say={sayShort} />
            <Tooltip
              {...TIP}
              labelFormatter={(place) => labels[Number(place)]}
              formatter={(value) => say(Number(value))}
            />
            {series.length > 1 && <Legend />}
            {series.map(({ name, colour }, of) => (
              <Area
                key={name}
                dataKey={of}
                name={name}
                stroke={colour}
                fill={colour}
                fillOpacity={0.25}
                strokeWidth={2}
                // A single day is a point without any area.
                dot={labels.length === 1}
                isAnimationActive={false}
              />
            ))}
          </AreaChart>
        );
      }}
    </SizedChart>
  );
}
