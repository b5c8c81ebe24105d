import { Radio } from '@base-ui/react/radio';
import { RadioGroup } from '@base-ui/react/radio-group';
import type { ReactNode } from 'react';

/** Two to four choices as one row of joined buttons. */
export function SegmentedChoice<Id extends string>({
  options,
  value,
  onChange,
  label,
  disabled,
}: {
  options: readonly { id: Id; label: string; icon?: ReactNode }[];
  value: Id;
  onChange: (id: Id) => void;
  label: string;
  disabled?: boolean;
}) {
  return (
    <RadioGroup
      aria-label={label}
      value={value}
      disabled={disabled}
      onValueChange={(id) => onChange(id as Id)}
      className="grid auto-cols-fr grid-flow-col gap-1 rounded-kartu bg-baki p-1 inset-ring inset-ring-garis"
    >
      {options.map(({ id, label: name, icon }) => (
        <Radio.Root
          key={id}
          value={id}
          nativeButton
          render={<button type="button" />}
          onClick={() => id === value && onChange(id)}
          className="min-h-12 rounded-tombol px-3 py-1 text-center leading-5 font-tegas data-checked:bg-pilih data-checked:font-tebal data-checked:text-pada-pilih disabled:text-tinta-2"
        >
          {icon ? (
            <span className="inline-flex items-center gap-2 [&_svg]:size-5 [&_svg]:shrink-0 max-tegak:[&_svg]:hidden">
              {icon}
              {name}
            </span>
          ) : (
            name
          )}
        </Radio.Root>
      ))}
    </RadioGroup>
  );
}
