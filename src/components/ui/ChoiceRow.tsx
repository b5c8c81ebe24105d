import { Check } from 'lucide-react';
import type { ReactNode } from 'react';

/** One choice among several: a round mark where only one holds, a square one where many may. */
export function ChoiceRow({
  kind,
  checked,
  onSelect,
  disabled,
  detail,
  children,
}: {
  kind: 'radio' | 'checkbox';
  checked: boolean;
  onSelect: () => void;
  disabled?: boolean;
  /** At the right: what the choice costs. */
  detail?: ReactNode;
  children: ReactNode;
}) {
  const frame = checked
    ? 'bg-baki inset-ring-2 inset-ring-pilih font-tebal'
    : 'inset-ring inset-ring-garis-kuat';
  const mark = checked ? 'bg-pilih text-pada-pilih' : 'inset-ring-2 inset-ring-garis-kuat';
  return (
    <button
      type="button"
      role={kind}
      aria-checked={checked}
      disabled={disabled}
      onClick={onSelect}
      className={`flex shrink-0 min-h-12 w-full items-center gap-3 rounded-tombol px-3 py-2 text-left disabled:text-tinta-2 disabled:opacity-70 ${frame}`}
    >
      <span
        className={`grid size-6 shrink-0 place-items-center ${kind === 'radio' ? 'rounded-bulat' : 'rounded-tanda'} ${mark}`}
      >
        {checked && <Check className="size-4.5" strokeWidth={3} aria-hidden />}
      </span>
      <span className="min-w-0 flex-1">{children}</span>
      {detail}
    </button>
  );
}
