import type { ReactNode } from 'react';

/** One detail of a `dl`. A value without room beside its label stands below it, and an amount stays whole. */
export function LabelValueRow({ label, value }: { label: string; value: ReactNode }) {
  return (
    <div className="flex flex-wrap justify-between gap-x-4 text-label">
      <dt className="text-tinta-2">{label}</dt>
      <dd className="ml-auto text-right font-tebal wrap-anywhere">{value}</dd>
    </div>
  );
}
