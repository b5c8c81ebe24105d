import type { ReactNode } from 'react';
import { Amount } from '@/components/ui/Amount';

/** The one number that the report is about, large, and a few others beside it: at the same place on every tab. */
export function ReportFigures({
  main,
  others,
}: {
  main: { label: string; value: number | string };
  others: readonly { label: string; value: ReactNode }[];
}) {
  return (
    <dl className="flex flex-wrap gap-x-8 gap-y-3 rounded-kartu bg-kertas px-4 py-3">
      <div className="max-tegak:w-full">
        <dt className="text-label text-tinta-2">{main.label}</dt>
        <dd className="text-uang font-tebal tracking-tight">
          {typeof main.value === 'number' ? <Amount value={main.value} size="uang" /> : main.value}
        </dd>
      </div>
      {others.map(({ label, value }) => (
        <div key={label} className="flex flex-col justify-between">
          <dt className="text-label text-tinta-2">{label}</dt>
          <dd className="pb-0.5 text-judul font-tebal">{value}</dd>
        </div>
      ))}
    </dl>
  );
}
