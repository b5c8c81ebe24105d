import type { ReactNode } from 'react';
import type { FieldProps } from './Field';
import { TextField } from './TextField';

/**
 * A quantity or a percentage, with its unit behind it. It holds the text as typed, since "2," may become "2,5";
 * `parseQuantityText` reads it.
 */
export function NumberField({
  unit,
  whole,
  value,
  onChange,
  ...field
}: FieldProps & {
  value: string;
  onChange: (typed: string) => void;
  unit?: ReactNode;
  /** Nothing behind a comma. */
  whole?: boolean;
  placeholder?: string;
  disabled?: boolean;
  autoFocus?: boolean;
  onBlur?: () => void;
}) {
  return (
    <TextField
      {...field}
      inputMode={whole ? 'numeric' : 'decimal'}
      autoComplete="off"
      after={unit && <span className="shrink-0 text-tinta-2">{unit}</span>}
      value={value}
      onChange={(typed) => onChange(typed.replaceAll(whole ? /\D/g : /[^\d.,]/g, ''))}
    />
  );
}
