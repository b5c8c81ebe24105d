import { useEffect, useState } from 'react';
import { isTextEntryElement, isTextEntryFocused } from '@/lib/text-entry';

/** Whether a text field has the focus, and with it the keyboard on the screen. */
export function useKeyboardOpen(watch: boolean): boolean {
  const [open, setOpen] = useState(false);
  useEffect(() => {
    if (!watch) return;
    // What the bar moves when it comes back must not slip away from under the mouse that is pressed on it.
    let isPressed = false;
    const look = () => isPressed || setOpen(isTextEntryFocused());
    const onIn = (event: FocusEvent) => {
      if (isTextEntryElement(event.target)) setOpen(true);
    };
    // The focus may only be on its way to the next field.
    const onOut = () => setTimeout(look);
    const onDown = () => {
      isPressed = true;
    };
    const onUp = () => {
      isPressed = false;
      onOut();
    };
    const listeners = new AbortController();
    const { signal } = listeners;
    document.addEventListener('focusin', onIn, { signal });
    document.addEventListener('focusout', onOut, { signal });
    window.addEventListener('pointerdown', onDown, { signal, capture: true });
    window.addEventListener('pointerup', onUp, { signal, capture: true });
    window.addEventListener('pointercancel', onUp, { signal, capture: true });
    // The keyboard itself may have made the window so low that somebody wants to know.
    onOut();
    return () => {
      listeners.abort();
      setOpen(false);
    };
  }, [watch]);
  return watch && open;
}
