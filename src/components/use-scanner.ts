import { useEffect, useEffectEvent } from 'react';
import { isTextEntryElement } from '@/lib/text-entry';

/** No hand types that fast, key after key. */
const NEXT_KEY_MS = 50;
const SHORTEST_CODE = 3;

/**
 * Hands over what a barcode scanner types, wherever the focus is. Its speed and the Enter at the end tell it
 * from a hand. The field that it has typed into gets its own text back, and no button is pressed.
 */
export function useScanner(onCode: (code: string) => void): void {
  const take = useEffectEvent(onCode);
  useEffect(() => {
    let code = '';
    let lastAt = 0;
    let giveBack = () => {};
    const onKey = (event: KeyboardEvent) => {
      const { key, timeStamp: at } = event;
      // Capital letters come with a key of their own.
      if (key === 'Shift') return;
      const isNext = at - lastAt <= NEXT_KEY_MS && !event.repeat;
      lastAt = at;
      if (key.length === 1 && !event.ctrlKey && !event.altKey && !event.metaKey) {
        if (!isNext || !code) giveBack = rememberField();
        code = isNext ? code + key : key;
        return;
      }
      const scanned = code;
      code = '';
      if (key !== 'Enter' || !isNext || scanned.length < SHORTEST_CODE) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      giveBack();
      take(scanned);
    };
    window.addEventListener('keydown', onKey, true);
    return () => window.removeEventListener('keydown', onKey, true);
  }, []);
}

/** Gives the way back to what the focused field holds now. */
function rememberField(): () => void {
  const field = document.activeElement;
  if (
    !isTextEntryElement(field) ||
    !(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)
  )
    return () => {};
  const { value } = field;
  return () => {
    // React keeps an eye on the field's own property and wouldn't notice a change made through it.
    Reflect.set(Object.getPrototypeOf(field) as object, 'value', value, field);
    field.dispatchEvent(new Event('input', { bubbles: true }));
  };
}
