import type { ReactNode } from 'react';

/** Names a part of a panel, and what it comes to. */
export function SectionHead({ aside, children }: { aside?: ReactNode; children: ReactNode }) {
  return (
    <div className="flex items-baseline justify-between gap-2">
      <h2 className="text-kecil font-tebal">{children}</h2>
      {aside && <span className="text-kecil text-tinta-2">{aside}</span>}
    </div>
  );
}
