import { Cell, Pie, PieChart, ResponsiveContainer } from 'recharts';
import { partColour } from './part-colour';

/** How a whole is made up. Its parts are named beside it, in the same colours. */
export default function RingChart({ parts }: { parts: readonly { name: string; value: number }[] }) {
  return (
    <ResponsiveContainer width="100%" height="100%">
      <PieChart accessibilityLayer={false}>
        <Pie
          data={[...parts]}
          dataKey="value"
          nameKey="name"
          innerRadius="56%"
          outerRadius="98%"
          startAngle={90}
          endAngle={-270}
          // A ring of one piece has no seam.
          stroke={parts.length > 1 ? 'var(--color-kertas)' : 'none'}
          strokeWidth={3}
          // It is only looked at.
          rootTabIndex={-1}
          isAnimationActive={false}
        >
          {parts.map(({ name }, index) => (
            <Cell key={name} fill={partColour(index)} />
          ))}
        </Pie>
      </PieChart>
    </ResponsiveContainer>
  );
}
