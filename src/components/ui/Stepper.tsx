import { Minus, Plus } from 'lucide-react';
import { useState } from 'react';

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
  step = 1,
  canType,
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
  /** What one tap adds or takes off. */
  step?: number;
  /** Numbers that are often too far away for taps. */
  canType?: boolean;
}) {
  const change = (next: number) => {
    const possible = Math.min(max, Math.max(min, next));
    onChange(possible);
    return possible;
  };
  const button = `grid h-full place-items-center rounded-tombol -outline-offset-3 disabled:text-tinta-2/60 ${large ? 'w-18' : 'w-12'}`;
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
        onClick={() => change(value - step)}
      >
        <Minus className="size-5.5" />
      </button>
      {canType ? (
        <TypedNumber label={label} value={value} onChange={change} />
      ) : (
        <output
          className={`text-center whitespace-nowrap ${large ? 'min-w-20 text-uang-besar ceper:text-uang' : 'min-w-8'}`}
        >
          {text}
        </output>
      )}
      <button
        type="button"
        className={button}
        disabled={disabled || value >= max}
        aria-label={`Tambah ${label}`}
        onClick={() => change(value + step)}
      >
        <Plus className="size-5.5" />
      </button>
    </div>
  );
}

/**
 * While it is being typed it may be empty or 0, as on the way from 10 to 20. The number is then what it was before, also
 * where a scanner has typed into it meanwhile.
 */
function TypedNumber({
  label,
  value,
  onChange,
}: {
  label: string;
  value: number;
  /** Returns what has become of it. */
  onChange: (value: number) => number;
}) {
  const [entry, setEntry] = useState<{ text: string; before: number; now: number } | null>(null);
  // The same article may have been scanned meanwhile: then there is one more than was typed.
  const isOver = entry !== null && entry.now !== value && entry.text !== '';
  const typed = isOver ? null : entry;
  const text = typed?.text ?? String(value);
  return (
    <input
      aria-label={label}
      inputMode="numeric"
      autoComplete="off"
      className="h-full min-w-8 bg-transparent text-center font-tebal outline-0 focus:underline"
      // As wide as what it shows, since what stands beside it in a narrow cart has no room to give.
      style={{ width: `${text.length + 0.5}ch` }}
      value={text}
      onFocus={(event) => event.currentTarget.select()}
      onChange={({ target }) => {
        const digits = target.value.replaceAll(/\D/g, '').slice(0, 4);
        const before = typed?.now === value ? typed.before : value;
        setEntry({ text: digits, before, now: onChange(Number(digits) || before) });
      }}
      onBlur={() => setEntry(null)}
      // A phone's keyboard goes with it, and shows the bill again.
      enterKeyHint="done"
      onKeyDown={({ key, currentTarget }) => key === 'Enter' && currentTarget.blur()}
    />
  );
}
