import { useEffect, useState } from 'react';
import { isTextEntryElement, isTextEntryFocused } from '@/lib/text-entry';

/** Whether a text field has the focus, and with it the keyboard on the screen. */
export function useKeyboardOpen(watch: boolean): boolean {
  const [open, setOpen] = useState(false);
  useEffect(() => {
    if (!watch) return;
    const onIn = (event: FocusEvent) => {
      if (isTextEntryElement(event.target)) setOpen(true);
    };
    // The focus may only be on its way to the next field.
    const onOut = () => setTimeout(() => setOpen(isTextEntryFocused()));
    document.addEventListener('focusin', onIn);
    document.addEventListener('focusout', onOut);
    // The keyboard itself may have made the window so low that somebody wants to know.
    onOut();
    return () => {
      document.removeEventListener('focusin', onIn);
      document.removeEventListener('focusout', onOut);
      setOpen(false);
    };
  }, [watch]);
  return watch && open;
}
