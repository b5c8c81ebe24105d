import type { ReactNode } from 'react';
import { Avatar } from './ui/Avatar';
import { PinPad } from './ui/PinPad';

interface PersonPinProps {
  name: string;
  caption: string;
  note?: string;
  pin: string;
  onChange: (pin: string) => void;
  onSubmit: (pin: string) => void;
  busy: boolean;
  error: string;
  /** What else can be pressed, below the keys. */
  children: ReactNode;
}

/** Whose PIN is asked for, the keys, and what was wrong: in the same places wherever somebody gets in. */
export function PersonPin({
  name,
  caption,
  note,
  pin,
  onChange,
  onSubmit,
  busy,
  error,
  children,
}: PersonPinProps) {
  return (
    <div className="mx-auto flex w-full max-w-90 flex-col gap-4">
      <div className="flex items-center justify-center gap-3">
        <Avatar name={name} />
        <p className="min-w-0">
          <span className="block text-label text-tinta-2">{caption}</span>
          <strong className="block truncate text-judul font-tebal">{name}</strong>
        </p>
      </div>
      {note && <p className="text-center text-label text-tinta-2">{note}</p>}
      <PinPad value={pin} onChange={onChange} onSubmit={onSubmit} disabled={busy} />
      {/* Its place is kept free, so that neither keys nor buttons move away from under the thumb. */}
      <p
        role="alert"
        className="-my-2 flex min-h-10 items-center justify-center text-center text-label font-tegas text-balance text-bahaya lebar:-mx-11"
      >
        {error}
      </p>
      {children}
    </div>
  );
}
