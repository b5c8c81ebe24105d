import type { ReactNode } from 'react';

/** One detail of a `dl`. The value wraps when it is long. */
export function LabelValueRow({ label, value }: { label: string; value: ReactNode }) {
  return (
    <div className="flex justify-between gap-4 text-label">
      <dt className="shrink-0 text-tinta-2">{label}</dt>
      <dd className="min-w-0 text-right font-tebal wrap-anywhere">{value}</dd>
    </div>
  );
}
