import { Lock } from 'lucide-react';
import { useId, type ReactNode } from 'react';

export interface FieldProps {
  label: string;
  /** What is wrong with the value, and what to do. */
  error?: string | null;
  /** Why what it shows can't be stored: its form isn't saved meanwhile. */
  refused?: string | null;
  hint?: ReactNode;
  /** What might stand here, shown while it is empty and can be filled, in a way that nobody takes for a value. */
  example?: string;
  /** Who sets the value, for one that can't be changed here. */
  lockedBy?: string;
  /** The label is only said, not shown: where the place or a sign tells it. */
  hideLabel?: boolean;
  className?: string;
}

interface FieldFrameProps extends FieldProps {
  tall?: boolean;
  before?: ReactNode;
  after?: ReactNode;
  children: (control: {
    id: string;
    placeholder?: string;
    'aria-invalid': boolean;
    'aria-describedby': string;
  }) => ReactNode;
}

export const FIELD_CONTROL =
  'min-w-0 flex-1 self-stretch bg-transparent outline-none placeholder:text-tinta-2 disabled:text-tinta-2';

/** Label above, control in its frame, sentence below: the shape of every field. */
export function FieldFrame({
  label,
  error,
  refused,
  hint,
  example,
  lockedBy,
  hideLabel,
  tall,
  before,
  after,
  className = '',
  children,
}: FieldFrameProps) {
  const id = useId();
  const frame = lockedBy
    ? 'bg-baki inset-ring inset-ring-garis text-tinta-2'
    : error
      ? 'bg-kertas inset-ring-2 inset-ring-bahaya'
      : 'bg-kertas inset-ring inset-ring-garis-kuat focus-within:inset-ring-3 focus-within:inset-ring-fokus';
  const below = error || lockedBy || hint;
  return (
    <div
      data-field
      data-refused={refused ?? undefined}
      className={`relative flex min-w-0 scroll-my-2 flex-col ${className}`}
    >
      <label htmlFor={id} className={hideLabel ? 'sr-only' : 'mb-1 text-label text-tinta-2'}>
        {label}
      </label>
      <div
        className={`flex items-center gap-2 rounded-tombol px-3 ${tall ? 'min-h-14' : 'min-h-12'} ${frame}`}
      >
        {before}
        {children({
          id,
          ...(lockedBy ? { placeholder: '' } : example && { placeholder: `mis. ${example}` }),
          'aria-invalid': Boolean(error),
          'aria-describedby': `${id}-ket`,
        })}
        {lockedBy ? <Lock className="size-4.5 shrink-0" aria-hidden /> : after}
      </div>
      <p
        id={`${id}-ket`}
        role={error ? 'alert' : undefined}
        className={below ? `mt-1 text-kecil ${error ? 'text-bahaya' : 'text-tinta-2'}` : 'hidden'}
      >
        {below}
      </p>
    </div>
  );
}
