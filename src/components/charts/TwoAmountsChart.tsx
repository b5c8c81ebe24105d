import { Area, AreaChart, Legend, ResponsiveContainer, Tooltip, XAxis, YAxis } from 'recharts';
import { formatRupiah } from '@/lib/money/money';
import { AXIS, MARGIN, TIP } from './chart-look';
import { partColour } from './part-colour';

/** Two amounts over the same days, one above the other's share of it. */
export default function TwoAmountsChart({
  points,
  names,
}: {
  points: readonly { label: string; first: number; second: number }[];
  names: readonly [string, string];
}) {
  return (
    <ResponsiveContainer width="100%" height="100%">
      <AreaChart accessibilityLayer={false} data={[...points]} margin={MARGIN}>
        <XAxis {...AXIS} dataKey="label" interval="preserveStartEnd" />
        <YAxis
          {...AXIS}
          width={52}
          axisLine={false}
          tickFormatter={(value: number) => `${(value / 1000).toFixed(0)}k`}
        />
        <Tooltip {...TIP} formatter={(value) => formatRupiah(Number(value))} />
        <Legend />
        {(['first', 'second'] as const).map((key, index) => (
          <Area
            key={key}
            dataKey={key}
            name={names[index]}
            stroke={partColour(2 - 2 * index)}
            fill={partColour(2 - 2 * index)}
            fillOpacity={0.25}
            strokeWidth={2}
            isAnimationActive={false}
          />
        ))}
      </AreaChart>
    </ResponsiveContainer>
  );
}
