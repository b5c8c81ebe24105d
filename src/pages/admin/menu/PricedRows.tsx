/*
 * Provides the row for an existing name with its price, and the form that adds another. Neither
 * knows whether it deals with options or variants: what adding and removing mean comes in through
 * the callbacks. The form holds its own text and clears it in `onDone`, ready for the next entry.
 */
import { Plus } from 'lucide-react';
import { useRef, useState, type ReactNode } from 'react';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import type { FieldProps } from '@/components/ui/Field';
import { IconButton } from '@/components/ui/IconButton';
import { ResultLine } from '@/components/ui/ResultLine';
import { RupiahInput } from '@/components/ui/RupiahInput';
import { TextField } from '@/components/ui/TextField';
import { TrashSign } from '@/components/ui/TrashSign';
import { useSave } from '@/components/use-save';

/** An option or a variant: a name with its price. */
export function PricedRow({
  name,
  price,
  isOff,
  busy,
  action,
  onRemove,
}: {
  name: string;
  price: number;
  /** No longer offered. */
  isOff?: boolean;
  /**
   * Disables only the remove button; `action` has to look after itself.
   */
  busy: boolean;
  action?: ReactNode;
  onRemove: () => void;
}) {
  return (
    <li className="flex min-h-14 items-center gap-2 border-b border-garis">
      <span className={`min-w-0 flex-1 font-tegas wrap-anywhere ${isOff ? 'text-tinta-2 line-through' : ''}`}>
        {name}
      </span>
      <Amount value={price} struck={isOff} />
      {action}
      <IconButton label={`Hapus ${name}`} icon={<TrashSign />} disabled={busy} onClick={onRemove} />
    </li>
  );
}

/** The row that adds the next one; it is ready for another at once. */
export function NewPricedName({
  onAdd,
  ...field
}: Pick<FieldProps, 'label' | 'example'> & {
  placeholder?: string;
  /**
   * Receives the trimmed name and the price as a number. The promise should settle only when the
   * entry is stored, since the form stays busy on it.
   */
  onAdd: (name: string, price: number) => Promise<unknown>;
}) {
  const form = useRef<HTMLFormElement>(null);
  const [name, setName] = useState('');
  const [price, setPrice] = useState('');
  // Only the name is required: an empty price is converted to 0 and sent as that.
  const { save, busy, error } = useSave(() => onAdd(name.trim(), Number(price)), {
    onDone: () => {
      setName('');
      setPrice('');
      // Takes the first input in the form, which is the name because that field stands before the
      // price. Changing their order would move the focus to the price.
      form.current?.querySelector('input')?.focus();
    },
  });
  return (
    <form
      ref={form}
      noValidate
      className="grid grid-cols-[minmax(0,1fr)_144px_auto] items-end gap-2"
      onSubmit={(event) => {
        event.preventDefault();
        // The same condition as on the button, so a submit that doesn't come from a click can't
        // send an empty name either.
        if (name.trim()) save();
      }}
    >
      <TextField {...field} autoComplete="off" value={name} onChange={setName} />
      <RupiahInput label="Harga" value={price} onChange={setPrice} />
      <Button
        size="sedang"
        type="submit"
        aria-label="Tambah"
        disabled={!name.trim() || busy}
        icon={<Plus className="size-5.5" aria-hidden />}
      />
      <div className="col-span-full empty:hidden">
        <ResultLine error={error} />
      </div>
    </form>
  );
}
