import { useId, useState, type ReactNode } from 'react';
import { formatPlate, normalisePlate } from '@/lib/arena/car-wash';

/** The plate itself is the field. */
export function PlateField({
  value,
  onChange,
  onLeave,
  hint,
  warning,
}: {
  value: string;
  onChange: (plate: string) => void;
  onLeave: () => void;
  hint: ReactNode;
  warning: ReactNode;
}) {
  const id = useId();
  // What is being typed stays as it is: a keyboard that still composes it would begin anew, and the caret would jump.
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <div data-field className="flex flex-col gap-1">
      <label htmlFor={id} className="text-label text-tinta-2">
        Plat nomor
      </label>
      <input
        id={id}
        autoFocus
        type="text"
        autoCapitalize="characters"
        autoComplete="off"
        autoCorrect="off"
        spellCheck={false}
        enterKeyHint="next"
        maxLength={16}
        placeholder="mis. B1234KJT"
        aria-describedby={`${id}-ket`}
        className="h-21 w-full min-w-0 rounded-tombol border-4 border-plat bg-plat px-3 text-center font-plat text-uang-besar font-tebal tracking-wide text-pada-plat uppercase caret-pada-plat inset-ring-3 inset-ring-pada-plat outline-0 placeholder:text-layar placeholder:font-tegas placeholder:text-pada-plat/70 placeholder:normal-case focus:outline-3 focus:outline-offset-2 focus:outline-fokus pendek:h-16"
        value={typed ?? formatPlate(value)}
        onChange={({ target }) => {
          setTyped(target.value);
          onChange(normalisePlate(target.value));
        }}
        onBlur={() => {
          setTyped(null);
          onLeave();
        }}
      />
      <p id={`${id}-ket`} aria-live="polite" className="text-label font-tegas text-baik">
        {warning && <span className="block text-awas">{warning}</span>}
        {hint}
      </p>
    </div>
  );
}
