import { useState } from 'react';
import { readTypedClock, withSigns } from '@/lib/typed-time';
import type { FieldProps } from './Field';
import { TextField } from './TextField';

const NO_TIME = 'Jam ini tidak ada. Contoh: 09.41.';

/** A time of day, always written 09.41: the browser's own field follows the tablet's language. */
export function TimeField({
  value,
  onChange,
  error,
  ...field
}: FieldProps & {
  /** As it is stored, 09:41; empty for none. */
  value: string;
  onChange: (clock: string) => void;
  disabled?: boolean;
}) {
  const [typed, setTyped] = useState<string | null>(null);
  const [isWrong, setWrong] = useState(false);
  const text = typed ?? value.replace(':', '.');
  const clockOf = (entry: string) => (entry.trim() === '' ? '' : readTypedClock(entry));
  const finish = () => {
    if (typed === null) return;
    const clock = clockOf(typed);
    setWrong(clock === null);
    if (clock === null) return;
    setTyped(null);
    if (clock !== value) onChange(clock);
  };
  return (
    <TextField
      {...field}
      inputMode="numeric"
      autoComplete="off"
      placeholder="jam.menit"
      error={isWrong ? NO_TIME : error}
      refused={typed !== null && clockOf(typed) === null ? NO_TIME : null}
      value={text}
      onChange={(next) => {
        const shown = withSigns(next, text, '.');
        setTyped(shown);
        setWrong(false);
        const clock = /\d{2}\D\d{2}/.test(shown) ? readTypedClock(shown) : null;
        if (clock) onChange(clock);
      }}
      onFocus={(event) => event.currentTarget.select()}
      onBlur={finish}
      onKeyDown={(event) => event.key === 'Enter' && finish()}
    />
  );
}
