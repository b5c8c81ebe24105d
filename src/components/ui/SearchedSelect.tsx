import { Check } from 'lucide-react';
import { useRef, useState, type ReactNode } from 'react';
import { useSearch } from '@/components/use-search';
import { BottomSheet } from './BottomSheet';
import { FIELD_CONTROL, FieldFrame, type FieldProps } from './Field';
import { ListRow } from './ListRow';
import { LongList } from './LongList';
import type { SelectFieldProps, SelectOption } from './SelectField';
import { EmptyState } from './StateMessage';
import { SearchField } from './TextField';

/** A choice among so many that people look for it by name. */
export function SearchedSelect<Value extends string>({
  value,
  onChange,
  options,
  disabled,
  after,
  ...field
}: SelectFieldProps<Value> & FieldProps & { after: ReactNode }) {
  const [isOpen, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const chosen = options.find((option) => option.value === value) ?? options[0];
  return (
    <FieldFrame {...field} after={after}>
      {(control) => (
        <>
          <button
            {...control}
            ref={button}
            type="button"
            aria-haspopup="dialog"
            disabled={disabled || Boolean(field.lockedBy)}
            className={`${FIELD_CONTROL} truncate pr-7 text-left`}
            onClick={() => setOpen(true)}
          >
            {chosen?.label}
          </button>
          {isOpen && (
            <Search
              title={field.label}
              value={value}
              options={options}
              onClose={() => setOpen(false)}
              onChoose={(next) => {
                setOpen(false);
                if (next === value) return;
                onChange(next);
                // As the device's own list tells its form.
                button.current?.dispatchEvent(new Event('input', { bubbles: true }));
              }}
            />
          )}
        </>
      )}
    </FieldFrame>
  );
}

function Search<Value extends string>({
  title,
  value,
  options,
  onChoose,
  onClose,
}: {
  title: string;
  value: Value;
  options: readonly SelectOption<Value>[];
  onChoose: (value: Value) => void;
  onClose: () => void;
}) {
  const [typed, setTyped] = useState('');
  const found = useSearch(options, typed, isNamed) ?? [];
  return (
    <BottomSheet title={title} onClose={onClose}>
      {/* Of one height, so that the field stays where it is while the list below gets shorter. */}
      <div className="flex h-[70dvh] flex-col gap-3">
        <div className="sticky top-0 z-10 bg-kertas pb-1">
          <SearchField autoFocus placeholder="Cari" value={typed} onChange={setTyped} />
        </div>
        {found.length === 0 && <EmptyState message="Tidak ada yang cocok." />}
        <div className="-mx-4">
          <LongList
            label={title}
            rows={found}
            rowKey={(option) => option.value}
            row={(option) => (
              <ListRow
                title={option.label}
                selected={option.value === value}
                amount={option.value === value && <Check className="size-5.5 shrink-0" aria-hidden />}
                onClick={() => onChoose(option.value)}
              />
            )}
          />
        </div>
      </div>
    </BottomSheet>
  );
}

function isNamed({ label }: SelectOption<string>, sought: string): boolean {
  return label.toLowerCase().includes(sought.trim().toLowerCase());
}
