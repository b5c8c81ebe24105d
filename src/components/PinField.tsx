import type { FieldProps } from './ui/Field';
import { TextField } from './ui/TextField';

/** A PIN typed into a form: digits only, never shown, never offered to the browser's password store. */
export function PinField({
  value,
  onChange,
  maxLength = 6,
  ...field
}: FieldProps & { value: string; onChange: (pin: string) => void; maxLength?: number; disabled?: boolean }) {
  return (
    <TextField
      {...field}
      type="password"
      inputMode="numeric"
      autoComplete="off"
      value={value}
      onChange={(typed) => onChange(typed.replace(/\D/g, '').slice(0, maxLength))}
    />
  );
}
