import { ChevronDown } from 'lucide-react';
import { FIELD_CONTROL, FieldFrame, type FieldProps } from './Field';

export interface SelectOption<Value extends string> {
  value: Value;
  label: string;
}

/** The device's own list: familiar to the thumb, and quick with any number of options. */
export function SelectField<Value extends string>({
  value,
  onChange,
  options,
  disabled,
  ...field
}: FieldProps & {
  value: Value;
  onChange: (value: Value) => void;
  options: readonly SelectOption<Value>[];
  disabled?: boolean;
}) {
  return (
    <FieldFrame
      {...field}
      after={<ChevronDown className="pointer-events-none -ml-7 size-5 shrink-0" aria-hidden />}
    >
      {(control) => (
        <select
          {...control}
          disabled={disabled || Boolean(field.lockedBy)}
          className={`${FIELD_CONTROL} appearance-none pr-7`}
          value={value}
          onChange={(event) => onChange(event.target.value as Value)}
        >
          {options.map((option) => (
            <option key={option.value} value={option.value}>
              {option.label}
            </option>
          ))}
        </select>
      )}
    </FieldFrame>
  );
}
