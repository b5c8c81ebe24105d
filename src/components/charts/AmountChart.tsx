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
const tip = <Tooltip {...TIP} formatter={(value) => [formatRupiah(Number(value)), '']} separator="" />;

/** Amounts over time. Few points carry their amount; the last one stands out, since it is now. */
export default function AmountChart({
  points,
  shape = 'bars',
  hasLabels,
}: {
  points: readonly AmountPoint[];
  shape?: 'bars' | 'line';
  hasLabels: boolean;
}) {
  const data = [...points];
  const axes = (interval: 0 | 'preserveStartEnd') => [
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
        <LineChart data={data} margin={MARGIN}>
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
        <BarChart data={data} margin={MARGIN} barCategoryGap="18%">
          {axes(0)}
          {tip}
          <Bar dataKey="value" radius={[6, 6, 0, 0]} isAnimationActive={false}>
            {data.map(({ label }, index) => (
              <Cell key={label} fill="var(--color-baik)" fillOpacity={index === data.length - 1 ? 1 : 0.4} />
            ))}
            {hasLabels && <LabelList {...LABELS} />}
          </Bar>
        </BarChart>
      )}
    </ResponsiveContainer>
  );
}
