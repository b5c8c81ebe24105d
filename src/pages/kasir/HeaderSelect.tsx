/*
 * Draws a labelled drop-down with an icon for the sale's header. The parent holds the value and
 * hears of each choice.
 */
import type { LucideIcon } from 'lucide-react';

/**
 * Exported so that other header controls can share the look. The has-disabled part dims the whole
 * label, icon included, when the select inside is disabled.
 */
export const HEADER_CONTROL =
  'flex min-h-12 min-w-0 items-center gap-2 rounded-tombol bg-kertas px-3 text-label font-tegas whitespace-nowrap shadow-kartu max-tegak:shrink-0 max-tegak:gap-1 max-tegak:px-2 has-disabled:opacity-60 [&_svg]:size-5.5 [&_svg]:shrink-0';

/** A setting of the sale, small enough to stand beside the search field. */
export function HeaderSelect({
  label,
  Icon,
  value,
  options,
  lockedBy,
  onChange,
}: {
  label: string;
  Icon: LucideIcon;
  value: string;
  options: readonly { value: string; label: string }[];
  /** Why it can't be changed now. */
  lockedBy?: string | null;
  onChange: (value: string) => void;
}) {
  // One text does two jobs: a reason in lockedBy disables the select and appears as the tooltip.
  // Null, undefined or an empty text leaves it free to change.
  return (
    <label className={HEADER_CONTROL} title={lockedBy ?? undefined}>
      <Icon aria-hidden />
      <select
        aria-label={label}
        className="min-h-12 min-w-0 bg-transparent outline-none"
        disabled={Boolean(lockedBy)}
        value={value}
        onChange={(event) => onChange(event.target.value)}
      >
        {options.map((option) => (
          <option key={option.value} value={option.value}>
            {option.label}
          </option>
        ))}
      </select>
    </label>
  );
}
