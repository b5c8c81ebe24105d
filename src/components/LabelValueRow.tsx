import type { ReactNode } from 'react';

/** A detail as label and value. The value wraps when it is long. */
export function LabelValueRow({ label, nilai }: { label: string; nilai: ReactNode }) {
  return (
    <div className="flex justify-between gap-3 text-label">
      <span className="shrink-0 text-tinta-2">{label}</span>
      <span className="min-w-0 text-right font-tebal wrap-anywhere">{nilai}</span>
    </div>
  );
}
