import { Area, AreaChart, ResponsiveContainer, Tooltip, XAxis, YAxis } from 'recharts';
import { AXIS, MARGIN, TIP } from './chart-look';
import type { AmountPoint } from './AmountChart';

/** A share in percent over time. */
export default function ShareAreaChart({ points, name }: { points: readonly AmountPoint[]; name: string }) {
  return (
    <ResponsiveContainer width="100%" height="100%">
      <AreaChart accessibilityLayer={false} data={[...points]} margin={MARGIN}>
        <XAxis {...AXIS} dataKey="label" interval="preserveStartEnd" />
        <YAxis {...AXIS} width={52} axisLine={false} tickFormatter={(value: number) => `${value}%`} />
        <Tooltip {...TIP} formatter={(value) => `${Number(value).toFixed(1)}%`} />
        <Area
          dataKey="value"
          name={name}
          stroke="var(--color-baik)"
          fill="var(--color-baik)"
          fillOpacity={0.25}
          strokeWidth={2}
          // A single day is a point without any area.
          dot={points.length === 1}
          isAnimationActive={false}
        />
      </AreaChart>
    </ResponsiveContainer>
  );
}
