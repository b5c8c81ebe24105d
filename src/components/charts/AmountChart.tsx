import { Bar, BarChart, Cell, LabelList, Line, LineChart, Tooltip } from 'recharts';
import { formatRupiah } from '@/lib/money/money';
import { formatShortAmount } from '@/lib/sales-chart';
import { ChartAxes, placed } from './ChartAxes';
import { layOutChart } from './chart-layout';
import { MARGIN, TIP } from './chart-look';
import { SizedChart } from './SizedChart';

export interface AmountPoint {
  label: string;
  value: number;
}

const LABELS = {
  dataKey: 'value',
  position: 'top',
  offset: 9,
  formatter: (value: unknown) => formatShortAmount(Number(value)),
  fill: 'var(--color-tinta)',
  fontSize: 13,
  fontWeight: 500,
  // A line that passes behind a number leaves room for it.
  stroke: 'var(--color-kertas)',
  strokeWidth: 8,
  strokeLinejoin: 'round',
  style: { paintOrder: 'stroke' },
} as const;

/** Amounts over time; where there is room, each with its number. The last one stands out, since it is now, unless told which. */
export default function AmountChart({
  points,
  shape = 'bars',
  strong = points.length - 1,
  say = formatRupiah,
}: {
  points: readonly AmountPoint[];
  shape?: 'bars' | 'line';
  strong?: number;
  /** What the tip makes of a number. */
  say?: (value: number) => string;
}) {
  const labels = points.map(({ label }) => label);
  const values = points.map(({ value }) => value);
  return (
    <SizedChart>
      {(size) => {
        const layout = layOutChart({
          width: size.width - MARGIN.left - MARGIN.right,
          labels,
          values,
          say: formatShortAmount,
          mayCarryAmounts: true,
          isLine: shape === 'line',
        });
        const frame = { ...size, accessibilityLayer: false, data: placed(points), margin: MARGIN };
        const common = [
          <ChartAxes key="axes" layout={layout} labels={labels} say={formatShortAmount} />,
          <Tooltip
            key="tip"
            {...TIP}
            labelFormatter={(place) => labels[Number(place)]}
            formatter={(value) => [say(Number(value)), '']}
            separator=""
          />,
        ];
        const amounts = layout.hasAmounts && <LabelList {...LABELS} />;
        return shape === 'line' ? (
          <LineChart {...frame}>
            {common}
            <Line
              dataKey="value"
              stroke="var(--color-baik)"
              strokeWidth={3}
              dot={{ fill: 'var(--color-baik)', r: 4 }}
              isAnimationActive={false}
            >
              {amounts}
            </Line>
          </LineChart>
        ) : (
          <BarChart {...frame} barCategoryGap="11%" maxBarSize={120}>
            {common}
            <Bar dataKey="value" radius={[6, 6, 0, 0]} isAnimationActive={false}>
              {points.map((_, place) => (
                <Cell key={place} fill="var(--color-baik)" fillOpacity={place === strong ? 1 : 0.4} />
              ))}
              {amounts}
            </Bar>
          </BarChart>
        );
      }}
    </SizedChart>
  );
}
