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
    // On a phone lying down the keys stand beside the rest, so that all of them are in sight.
    <div
      data-pin
      className="mx-auto flex w-full max-w-90 flex-col gap-4 tegak:max-lebar:pendek:mx-0 tegak:max-lebar:pendek:grid tegak:max-lebar:pendek:w-180 tegak:max-lebar:pendek:max-w-[calc(100vw-32px)] tegak:max-lebar:pendek:grid-cols-2 tegak:max-lebar:pendek:grid-rows-[repeat(5,auto)_1fr] tegak:max-lebar:pendek:gap-x-8 tegak:max-lebar:pendek:self-center"
    >
      <div className="flex items-center justify-center gap-3">
        <Avatar name={name} />
        <p className="min-w-0">
          <span className="block text-label text-tinta-2">{caption}</span>
          <strong className="block truncate text-judul font-tebal">{name}</strong>
        </p>
      </div>
      {note && <p className="text-center text-label text-tinta-2">{note}</p>}
      <div className="tegak:max-lebar:pendek:col-start-2 tegak:max-lebar:pendek:row-span-6 tegak:max-lebar:pendek:row-start-1">
        <PinPad value={pin} onChange={onChange} onSubmit={onSubmit} disabled={busy} error={error} />
      </div>
      {children}
    </div>
  );
}
