import { ChevronDown, Lock, type LucideIcon } from 'lucide-react';
import { showToast } from '@/components/ui/Toast';

export const HEADER_CONTROL =
  'flex min-h-12 shrink-0 items-center gap-2 rounded-tombol bg-kertas px-3 text-label font-tegas whitespace-nowrap shadow-kartu max-lebar:gap-1 max-lebar:px-2 [&_svg]:size-5.5 [&_svg]:shrink-0';

/** A setting of the sale, small enough to stand beside the search field. */
export function HeaderSelect<Value extends string>({
  label,
  Icon,
  value,
  options,
  lockedBy,
  onChange,
}: {
  label: string;
  Icon: LucideIcon;
  value: Value;
  options: readonly { value: Value; label: string }[];
  /** Why it can't be changed now; said when it is touched. */
  lockedBy?: string | null;
  onChange: (value: Value) => void;
}) {
  if (lockedBy) {
    const shown = options.find((option) => option.value === value)?.label ?? '';
    return (
      <button
        type="button"
        aria-label={`${label}: ${shown}`}
        aria-disabled
        title={lockedBy}
        onClick={() => showToast(lockedBy)}
        className={`${HEADER_CONTROL} text-tinta-2`}
      >
        <Icon aria-hidden />
        {shown}
        <Lock aria-hidden className="mx-0.5 size-4!" />
      </button>
    );
  }
  return (
    <label className={HEADER_CONTROL}>
      <Icon aria-hidden />
      {/* Safari on a phone magnifies the page for fields with smaller letters, and leaves it so. */}
      <select
        aria-label={label}
        className="text-[16px] -mr-7 field-sizing-content min-h-12 min-w-0 appearance-none bg-transparent pr-7 outline-none"
        value={value}
        onChange={(event) => onChange(event.target.value as Value)}
      >
        {options.map((option) => (
          <option key={option.value} value={option.value}>
            {option.label}
          </option>
        ))}
      </select>
      <ChevronDown aria-hidden className="pointer-events-none size-5!" />
    </label>
  );
}
