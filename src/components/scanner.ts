import { useEffect, useEffectEvent } from 'react';
import { isTextEntryElement } from '@/lib/text-entry';
import { useAppStore } from '@/stores/app.store';
import { tellMissing } from './missing-articles';

/** No hand types a whole code that fast. */
const MEAN_KEY_MS = 50;
/** A wireless scanner sends some keys late. */
const NEXT_KEY_MS = 200;
const SHORTEST_CODE = 3;

type Reader = (code: string) => void;
const readers: Reader[] = [];

/** While the screen is open, every scanned code is for it, wherever the focus is. */
export function useScanner(onCode: Reader): void {
  const take = useEffectEvent(onCode);
  useEffect(() => {
    const reader = (code: string) => take(code);
    readers.push(reader);
    return () => void readers.splice(readers.indexOf(reader), 1);
  }, []);
}

/**
 * A barcode scanner types where the focus is: into an amount, or its Enter presses the button that was touched
 * last. Its speed and that Enter tell it from a hand. What it has typed into gets its own text back.
 */
export function followScanner(): void {
  let code = '';
  let begunAt = 0;
  let lastAt = 0;
  let typedInto: TypedInto | null = null;
  const onKey = (event: KeyboardEvent) => {
    const { key, timeStamp: at } = event;
    // Capital letters come with a key of their own.
    if (key === 'Shift') return;
    const isNext = at - lastAt <= NEXT_KEY_MS && !event.repeat;
    lastAt = at;
    if (key.length === 1 && !event.ctrlKey && !event.altKey && !event.metaKey) {
      if (!isNext || !code) {
        typedInto = focusedField();
        begunAt = at;
        code = '';
      }
      code += key;
      return;
    }
    const scanned = code;
    code = '';
    const isByHand = !isNext || at - begunAt > scanned.length * MEAN_KEY_MS;
    if (key !== 'Enter' || isByHand || scanned.length < SHORTEST_CODE) return;
    const reader = readers.at(-1);
    // Elsewhere a code may be just what the field asks for, such as a member's.
    if (!reader && typedInto && !isAmount(typedInto.field)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (typedInto) giveBack(typedInto);
    (reader ?? tellUnread)(scanned);
  };
  window.addEventListener('keydown', onKey, true);
}

interface TypedInto {
  field: HTMLInputElement | HTMLTextAreaElement;
  text: string;
}

function focusedField(): TypedInto | null {
  const field = document.activeElement;
  const isField = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement;
  return isField && isTextEntryElement(field) ? { field, text: field.value } : null;
}

function isAmount(field: HTMLElement): boolean {
  return field.inputMode === 'decimal' || 'rupiah' in field.dataset;
}

function giveBack({ field, text }: TypedInto): void {
  // Beside the code's digits, a field for money would refuse the amount as unclear.
  if ('rupiah' in field.dataset) write(field, '');
  write(field, text);
}

function write(field: TypedInto['field'], text: string): void {
  // React watches the field's own property, and wouldn't notice a change made through it.
  Reflect.set(Object.getPrototypeOf(field) as object, 'value', text, field);
  field.dispatchEvent(new Event('input', { bubbles: true }));
}

function tellUnread(code: string): void {
  if (useAppStore.getState().outlet?.fitur_barcode !== 1) return;
  tellMissing(code, 'Buka layar kasir, lalu pindai ulang.');
}
