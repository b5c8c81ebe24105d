import { Minus, Plus } from 'lucide-react';

export function Stepper({
  value,
  onChange,
  min = 1,
  max = Number.MAX_SAFE_INTEGER,
  label,
  text = String(value),
  tall,
  large,
  disabled,
}: {
  value: number;
  onChange: (value: number) => void;
  min?: number;
  max?: number;
  /** What is counted. */
  label: string;
  /** The number as shown, with its unit where it has one. */
  text?: string;
  tall?: boolean;
  /** The number is what the sheet is about. */
  large?: boolean;
  disabled?: boolean;
}) {
  const button = `grid h-full place-items-center disabled:text-tinta-2/60 ${large ? 'w-18' : 'w-12'}`;
  const height = large ? 'h-18 ceper:h-14' : tall ? 'h-14' : 'h-12';
  return (
    <div
      role="group"
      aria-label={label}
      className={`inline-flex w-fit shrink-0 items-center rounded-tombol bg-kertas font-tebal inset-ring inset-ring-garis-kuat inset-shadow-tuts ${height}`}
    >
      <button
        type="button"
        className={button}
        disabled={disabled || value <= min}
        aria-label={`Kurangi ${label}`}
        onClick={() => onChange(value - 1)}
      >
        <Minus className="size-5.5" />
      </button>
      <output
        className={`text-center whitespace-nowrap ${large ? 'min-w-20 text-uang-besar ceper:text-uang' : 'min-w-8'}`}
      >
        {text}
      </output>
      <button
        type="button"
        className={button}
        disabled={disabled || value >= max}
        aria-label={`Tambah ${label}`}
        onClick={() => onChange(value + 1)}
      >
        <Plus className="size-5.5" />
      </button>
    </div>
  );
}
