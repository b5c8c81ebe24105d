import { useId, type ReactNode } from 'react';

/** Applies at once. The whole row can be tapped. */
export function ToggleSwitch({
  label,
  description,
  hideLabel,
  checked,
  onChange,
  disabled,
}: (
  | { label: ReactNode; hideLabel?: false }
  /** In rows that say already what is switched. */
  | { label: string; hideLabel: true }
) & {
  description?: ReactNode;
  checked: boolean;
  onChange: (checked: boolean) => void;
  disabled?: boolean;
}) {
  const id = useId();
  return (
    <label htmlFor={id} className="flex min-h-16 items-center gap-4 py-2">
      {!hideLabel && (
        <span className="min-w-0 flex-1">
          <span className="block font-tegas">{label}</span>
          {description && <span className="mt-0.5 block text-label text-tinta-2">{description}</span>}
        </span>
      )}
      <button
        type="button"
        role="switch"
        id={id}
        aria-label={hideLabel ? label : undefined}
        aria-checked={checked}
        data-checked={checked || undefined}
        disabled={disabled}
        onClick={() => onChange(!checked)}
        className="group/sakelar flex h-9 w-16 shrink-0 items-center rounded-bulat bg-kertas px-1.5 inset-ring-2 inset-ring-garis-kuat data-checked:justify-end data-checked:bg-pilih data-checked:inset-ring-pilih disabled:opacity-60"
      >
        <span className="size-5 rounded-bulat bg-garis-kuat group-data-checked/sakelar:bg-pada-pilih" />
      </button>
    </label>
  );
}
