import type { ReactNode } from 'react';

/** One detail of a `dl`. The value wraps when it is long; an amount stays whole, and its label wraps. */
export function LabelValueRow({ label, value }: { label: string; value: ReactNode }) {
  return (
    <div className="flex justify-between gap-4 text-label">
      <dt className="text-tinta-2">{label}</dt>
      <dd className="shrink-999 text-right font-tebal wrap-anywhere">{value}</dd>
    </div>
  );
}
