import { ChevronDown } from 'lucide-react';
import { FIELD_CONTROL, FieldFrame, type FieldProps } from './Field';
import { SearchedSelect } from './SearchedSelect';

/** The longest list that people still look through with the thumb. */
const MOST_TO_LOOK_THROUGH = 60;

export interface SelectOption<Value extends string> {
  value: Value;
  label: string;
}

export interface SelectFieldProps<Value extends string> {
  value: Value;
  onChange: (value: Value) => void;
  options: readonly SelectOption<Value>[];
  disabled?: boolean;
}

/** The device's own list, familiar to the thumb; a longer one is searched. */
export function SelectField<Value extends string>(props: FieldProps & SelectFieldProps<Value>) {
  const arrow = <ChevronDown className="pointer-events-none -ml-7 size-5 shrink-0" aria-hidden />;
  if (props.options.length > MOST_TO_LOOK_THROUGH) return <SearchedSelect {...props} after={arrow} />;
  const { value, onChange, options, disabled, ...field } = props;
  return (
    <FieldFrame {...field} after={arrow}>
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
