import { createContext, useContext, useState } from 'react';
import { formatDay } from '@/lib/time';
import { readTypedDay, withSigns } from '@/lib/typed-time';
import { CalendarButton } from './CalendarButton';
import { FIELD_CONTROL, FieldFrame, type FieldProps } from './Field';

/** What an empty date field says: today's date would look like a filter that is set, or a day that is agreed. */
export const EmptyDay = createContext('tgl/bln/tahun');

/** A day, typed or chosen, always written 23/12/2026: the browser's own field follows the tablet's language. */
export function DateField({
  value,
  onChange,
  min,
  max,
  required,
  disabled,
  error,
  ...field
}: FieldProps & {
  /** As it is stored, 2026-12-23; empty for none. */
  value: string;
  onChange: (day: string) => void;
  /** The first and the last day that may be chosen. */
  min?: string;
  max?: string;
  /** The field can't be emptied. */
  required?: boolean;
  disabled?: boolean;
}) {
  const [typed, setTyped] = useState<string | null>(null);
  const [problem, setProblem] = useState<string | null>(null);
  const emptyText = useContext(EmptyDay);
  const isLocked = disabled || Boolean(field.lockedBy);
  const text = typed ?? (value && formatDay(value));

  const problemOf = (day: string | null) => {
    if (!day) return 'Tanggal ini tidak ada. Contoh: 23/12/2026.';
    if (min && day < min) return `Paling awal ${formatDay(min)}.`;
    return max && day > max ? `Paling akhir ${formatDay(max)}.` : null;
  };
  const refusalOf = (entry: string) => (entry.trim() === '' ? null : problemOf(readTypedDay(entry)));
  const type = (next: string) => {
    const shown = withSigns(next, text, '/');
    setTyped(shown);
    setProblem(null);
    // A year of two digits may still become one of four.
    const day = /\d{4}/.test(shown) ? readTypedDay(shown) : null;
    if (day && !problemOf(day)) onChange(day);
  };
  const finish = () => {
    if (typed === null) return;
    const refusal = refusalOf(typed);
    setProblem(refusal);
    if (refusal) return;
    setTyped(null);
    const next = readTypedDay(typed) ?? (required ? value : '');
    if (next !== value) onChange(next);
  };

  return (
    <FieldFrame
      {...field}
      error={problem ?? error}
      refused={typed === null ? null : refusalOf(typed)}
      after={
        <CalendarButton
          className="-mr-3 text-tinta-2"
          disabled={isLocked}
          value={value}
          min={min}
          max={max}
          onChange={(day) => {
            setTyped(null);
            setProblem(null);
            onChange(day);
          }}
        />
      }
    >
      {(control) => (
        <input
          {...control}
          type="text"
          inputMode="numeric"
          autoComplete="off"
          placeholder={emptyText}
          disabled={isLocked}
          className={`${FIELD_CONTROL} w-0 min-w-[10ch]`}
          value={text}
          onFocus={(event) => event.currentTarget.select()}
          onChange={(event) => type(event.target.value)}
          onBlur={finish}
          onKeyDown={(event) => event.key === 'Enter' && finish()}
        />
      )}
    </FieldFrame>
  );
}
