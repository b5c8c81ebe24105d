import type { ReactNode } from 'react';

/** A few numbers that a screen is about, side by side above its list. */
export function Figures({
  figures,
}: {
  figures: readonly { label: string; value: ReactNode; tone?: 'baik' | 'awas' | 'bahaya' }[];
}) {
  const tones = { baik: 'text-baik', awas: 'text-awas', bahaya: 'text-bahaya' };
  return (
    <dl className="grid auto-cols-fr grid-flow-col gap-3">
      {figures.map(({ label, value, tone }) => (
        <div key={label} className="min-w-0 rounded-kartu bg-kertas p-4 max-tegak:p-3">
          <dt className="text-label text-tinta-2">{label}</dt>
          <dd className={`text-judul font-tebal wrap-anywhere ${tone ? tones[tone] : ''}`}>{value}</dd>
        </div>
      ))}
    </dl>
  );
}
