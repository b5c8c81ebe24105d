import { Radio } from '@base-ui/react/radio';
import { RadioGroup } from '@base-ui/react/radio-group';
import type { LucideIcon } from 'lucide-react';

/** Two to four choices as one row of joined buttons. */
export function SegmentedChoice<Id extends string>({
  pilihan,
  nilai,
  onUbah,
  label,
  disabled,
}: {
  pilihan: readonly { id: Id; label: string; Ikon?: LucideIcon }[];
  nilai: Id;
  onUbah: (id: Id) => void;
  label: string;
  disabled?: boolean;
}) {
  return (
    <RadioGroup
      aria-label={label}
      value={nilai}
      disabled={disabled}
      onValueChange={(id) => onUbah(id as Id)}
      className="grid auto-cols-fr grid-flow-col gap-1 rounded-kartu bg-baki p-1 inset-ring inset-ring-garis"
    >
      {pilihan.map(({ id, label: name, Ikon }) => (
        <Radio.Root
          key={id}
          value={id}
          nativeButton
          render={<button type="button" />}
          onClick={() => id === nilai && onUbah(id)}
          className="min-h-12 rounded-tombol px-3 py-1 text-center leading-5 font-tegas data-checked:bg-pilih data-checked:font-tebal data-checked:text-pada-pilih disabled:text-tinta-2"
        >
          {Ikon ? (
            <span className="inline-flex items-center gap-2">
              <Ikon className="size-5 shrink-0 max-tegak:hidden" aria-hidden />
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
