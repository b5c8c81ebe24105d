import {
  Bar,
  BarChart,
  Cell,
  LabelList,
  Line,
  LineChart,
  ResponsiveContainer,
  Tooltip,
  XAxis,
  YAxis,
} from 'recharts';
import { formatRupiah } from '@/lib/money/money';
import { formatShortAmount } from '@/lib/sales-chart';
import { AXIS, MARGIN, TIP } from './chart-look';

export interface AmountPoint {
  label: string;
  value: number;
}

const LABELS = {
  dataKey: 'value',
  position: 'top',
  formatter: (value: unknown) => formatShortAmount(Number(value)),
  fill: 'var(--color-tinta)',
  fontSize: 13,
  fontWeight: 500,
} as const;

/** Amounts over time. Few points carry their amount; the last one stands out, since it is now, unless told which. */
export default function AmountChart({
  points,
  shape = 'bars',
  hasLabels,
  strong = points.length - 1,
  labelEvery = 1,
  say = formatRupiah,
}: {
  points: readonly AmountPoint[];
  shape?: 'bars' | 'line';
  hasLabels: boolean;
  strong?: number;
  /** Of so many bars one has its name below it. */
  labelEvery?: number;
  /** What the tip makes of a number. */
  say?: (value: number) => string;
}) {
  const data = [...points];
  const tip = <Tooltip {...TIP} formatter={(value) => [say(Number(value)), '']} separator="" />;
  const axes = (interval: number | 'preserveStartEnd') => [
    <XAxis key="x" {...AXIS} dataKey="label" interval={interval} />,
    <YAxis
      key="y"
      {...AXIS}
      hide={hasLabels}
      width={52}
      axisLine={false}
      tickFormatter={(value: number) => formatShortAmount(value)}
    />,
  ];
  return (
    <ResponsiveContainer width="100%" height="100%">
      {shape === 'line' ? (
        <LineChart accessibilityLayer={false} data={data} margin={MARGIN}>
          {axes('preserveStartEnd')}
          {tip}
          <Line
            dataKey="value"
            stroke="var(--color-baik)"
            strokeWidth={3}
            dot={{ fill: 'var(--color-baik)', r: 4 }}
            isAnimationActive={false}
          >
            {hasLabels && <LabelList {...LABELS} />}
          </Line>
        </LineChart>
      ) : (
        <BarChart
          accessibilityLayer={false}
          data={data}
          margin={MARGIN}
          barCategoryGap="11%"
          maxBarSize={120}
        >
          {axes(labelEvery - 1)}
          {tip}
          <Bar dataKey="value" radius={[6, 6, 0, 0]} isAnimationActive={false}>
            {data.map(({ label }, index) => (
              <Cell key={label} fill="var(--color-baik)" fillOpacity={index === strong ? 1 : 0.4} />
            ))}
            {hasLabels && <LabelList {...LABELS} />}
          </Bar>
        </BarChart>
      )}
    </ResponsiveContainer>
  );
}
