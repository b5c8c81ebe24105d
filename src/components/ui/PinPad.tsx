import { Delete } from 'lucide-react';
import { useTypedDigits } from './typed-digits';

const KEYS = ['1', '2', '3', '4', '5', '6', '7', '8', '9', '', '0', '⌫'];

/**
 * The caller holds the value. A full value is submitted by the key that filled it. What was wrong with it takes the
 * place of the dots, where everybody looks.
 */
export function PinPad({
  value,
  onChange,
  onSubmit,
  maxLength = 6,
  disabled = false,
  error,
}: {
  value: string;
  onChange: (value: string) => void;
  onSubmit?: (value: string) => void;
  maxLength?: number;
  disabled?: boolean;
  /** Until the next key is pressed. */
  error?: string;
}) {
  const withKeys = (pressed: readonly string[]) =>
    pressed.reduce((pin, key) => withKey(pin, key, maxLength), value);
  const press = (...pressed: readonly string[]) => {
    if (disabled) return;
    const next = withKeys(pressed);
    // A full one takes no more.
    if (next === value && next.length === maxLength) return;
    onChange(next);
    if (next.length === maxLength) onSubmit?.(next);
  };
  const { covered, waiting } = useTypedDigits((typed) => press(...typed));
  const shown = disabled ? value : withKeys(waiting);
  return (
    <div className="flex flex-col items-center gap-2.5 pendek:gap-1">
      {error ? (
        <p
          role="alert"
          className="flex min-h-10 max-w-90 items-center text-center text-label font-tegas text-balance text-bahaya"
        >
          {error}
        </p>
      ) : (
        <div
          className="flex h-10 items-center gap-4"
          role="status"
          aria-label={`${shown.length} dari ${maxLength} angka`}
        >
          {Array.from({ length: maxLength }, (_, place) => (
            <i
              key={place}
              className={`size-5 rounded-bulat ${place < shown.length ? 'bg-pilih' : 'inset-ring-2 inset-ring-garis-kuat'}`}
            />
          ))}
        </div>
      )}
      <div ref={covered} className="grid w-full max-w-90 grid-cols-3 gap-3 pendek:gap-2">
        {KEYS.map((key) =>
          key === '' ? (
            <span key="kosong" />
          ) : (
            <button
              key={key}
              type="button"
              disabled={disabled}
              aria-label={key === '⌫' ? 'Hapus satu angka' : key}
              // The key answers the finger that touches it, not the one that leaves.
              onPointerDown={(event) => {
                if (event.button === 0) press(key);
              }}
              // Keyboards and screen readers press without a pointer.
              onClick={(event) => {
                if (event.detail === 0) press(key);
              }}
              className={`grid min-h-18 place-items-center pendek:min-h-[clamp(48px,14dvh,56px)] ceper:max-tegak:min-h-12! rounded-kartu text-layar font-tegas select-none ${key === '⌫' ? 'active:bg-baki' : 'bg-kertas inset-ring inset-ring-garis inset-shadow-tuts active:bg-baki active:inset-shadow-none'} disabled:text-tinta-2`}
            >
              {key === '⌫' ? <Delete className="size-7" aria-hidden /> : key}
            </button>
          ),
        )}
      </div>
    </div>
  );
}

function withKey(pin: string, key: string, maxLength: number): string {
  if (key === '⌫' || key === 'Backspace') return pin.slice(0, -1);
  return pin.length < maxLength ? pin + key : pin;
}
