import { useEffect, useEffectEvent } from 'react';
import { onKeysEnd, type KeyBurst } from '@/lib/key-burst';
import { useAppStore } from '@/stores/app.store';
import { tellMissing } from './missing-articles';

type Reader = (code: string) => void;
const readers: Reader[] = [];
/** What scanners send behind a code, unless they are set to send nothing. */
export const CODE_ENDS = ['Enter', 'Tab'];

/** While the screen is open, every scanned code is for it, wherever the focus is. */
export function useScanner(onCode: Reader): void {
  const take = useEffectEvent(onCode);
  useEffect(() => {
    const reader = (code: string) => take(code);
    readers.push(reader);
    return () => void readers.splice(readers.indexOf(reader), 1);
  }, []);
}

/** Whether the outlet sells by code: `useAppStore(hasCodes)` follows it. */
export function hasCodes({ outlet } = useAppStore.getState()): boolean {
  return outlet?.fitur_barcode === 1;
}

/**
 * A barcode scanner types where the focus is: into an amount, or its Enter presses the button that was touched last.
 * What it has typed into gets its own text back.
 */
export function followScanner(): () => void {
  return onKeysEnd(({ text, isScanned, into, end }) => {
    if (!isScanned || (end ? !CODE_ENDS.includes(end.key) : !hasCodes())) return;
    // Some type by heart what nobody may read.
    if (into?.field.type === 'password') return;
    const reader = readers.at(-1);
    // Elsewhere a code may be just what the field asks for, such as a member's.
    if (!reader && into && !isAmount(into.field)) return;
    end?.preventDefault();
    end?.stopImmediatePropagation();
    if (into) giveBack(into);
    (reader ?? tellUnread)(text);
  });
}

function isAmount(field: HTMLElement): boolean {
  return field.inputMode === 'decimal' || 'rupiah' in field.dataset;
}

function giveBack({ field, text }: NonNullable<KeyBurst['into']>): void {
  // Beside the code's digits, a field for money would refuse the amount as unclear.
  if ('rupiah' in field.dataset) write(field, '');
  write(field, text);
}

function write(field: HTMLElement, text: string): void {
  // React watches the field's own property, and wouldn't notice a change made through it.
  Reflect.set(Object.getPrototypeOf(field) as object, 'value', text, field);
  field.dispatchEvent(new Event('input', { bubbles: true }));
}

function tellUnread(code: string): void {
  if (hasCodes()) tellMissing(code, 'Buka layar kasir, lalu pindai ulang.');
}
