import { Plus } from 'lucide-react';
import { useState, type ReactNode } from 'react';
import { Button } from './Button';

/** Adds to the list above it: on every screen the last in its foot, at the right. */
export function AddButton({
  label,
  isQuiet,
  disabled,
  form,
  onClick,
}: {
  label: string;
  /** Where an opened row has the green step. */
  isQuiet?: boolean;
  disabled?: boolean;
  /** What it opens over the list, unless the screen itself does that. */
  form?: (close: () => void) => ReactNode;
  onClick?: () => void;
}) {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <Button
        kind={isQuiet ? 'garis' : 'aksi'}
        className="max-tegak:flex-1 max-tegak:px-3 pendek:min-h-12"
        icon={<Plus className="size-5 shrink-0" aria-hidden />}
        disabled={disabled}
        onClick={form ? () => setOpen(true) : onClick}
      >
        {label}
      </Button>
      {isOpen && form?.(() => setOpen(false))}
    </>
  );
}
