import type { FieldProps } from './ui/Field';
import { SecretField } from './ui/TextField';

/** A PIN typed into a form: digits only, never shown. */
export function PinField({
  value,
  onChange,
  maxLength = 6,
  ...field
}: FieldProps & { value: string; onChange: (pin: string) => void; maxLength?: number; disabled?: boolean }) {
  return (
    <SecretField
      {...field}
      inputMode="numeric"
      value={value}
      onChange={(typed) => onChange(typed.replace(/\D/g, '').slice(0, maxLength))}
    />
  );
}
