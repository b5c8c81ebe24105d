import { Radio } from '@base-ui/react/radio';
import { RadioGroup } from '@base-ui/react/radio-group';
import type { ReactNode } from 'react';

/**
 * What a list is narrowed by, or one of a few answers, as a row of joined buttons. A compact one takes the width of
 * its words, and scrolls where that is too much.
 */
export function SegmentedChoice<Id extends string>({
  options,
  value,
  onChange,
  label,
  disabled,
  compact,
}: {
  options: readonly { id: Id; label: ReactNode; icon?: ReactNode }[];
  value: Id;
  onChange: (id: Id) => void;
  label: string;
  disabled?: boolean;
  compact?: boolean;
}) {
  return (
    <RadioGroup
      aria-label={label}
      value={value}
      disabled={disabled}
      onValueChange={(id) => onChange(id as Id)}
      className={`gap-1 rounded-kartu bg-baki p-1 inset-ring inset-ring-garis ${compact ? 'tanpa-gulir flex w-fit max-w-full overflow-x-auto' : 'grid auto-cols-[minmax(min-content,1fr)] grid-flow-col'}`}
    >
      {options.map(({ id, label: name, icon }) => (
        <Radio.Root
          key={id}
          value={id}
          nativeButton
          render={<button type="button" />}
          onClick={() => id === value && onChange(id)}
          className={`rounded-tombol py-1 text-center leading-[1.18] font-tegas ${compact ? 'px-3 relative min-h-10 shrink-0 whitespace-nowrap after:absolute after:inset-x-0 after:-inset-y-1' : 'min-h-12 px-1 tegak:px-3'} data-checked:bg-pilih data-checked:font-tebal data-checked:text-pada-pilih disabled:text-tinta-2`}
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
