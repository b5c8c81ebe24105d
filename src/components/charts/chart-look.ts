/** What all charts have in common. */
export const AXIS = {
  tickLine: false,
  stroke: 'var(--color-garis-kuat)',
  tick: { fill: 'var(--color-tinta-2)', fontSize: 13 },
} as const;

export const MARGIN = { top: 24, right: 4, bottom: 0, left: 4 };

export const TIP = {
  cursor: { fill: 'var(--color-baki)' },
  contentStyle: {
    background: 'var(--color-kertas)',
    border: '1px solid var(--color-garis)',
    borderRadius: 12,
  },
  itemStyle: { color: 'var(--color-tinta)' },
  labelStyle: { color: 'var(--color-tinta-2)' },
};
