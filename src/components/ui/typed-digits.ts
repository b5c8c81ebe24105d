import { useEffect, useEffectEvent, useRef, type RefObject } from 'react';
import { isTextEntryFocused } from '@/lib/text-entry';

/** A scanner's next key has come by then. */
const PAUSE_MS = 100;

/**
 * Hands over digits and Backspace of a real keyboard, wherever the focus is, unless it is in a field or
 * something covers the returned element. What was typed without a pause comes together.
 */
export function useTypedDigits(onKeys: (keys: readonly string[]) => void): RefObject<HTMLDivElement | null> {
  const keys = useRef<HTMLDivElement>(null);
  const typed = useRef<string[]>([]);
  const pause = useRef<ReturnType<typeof setTimeout>>(undefined);
  const handOver = useEffectEvent(() => onKeys(typed.current.splice(0)));
  const take = useEffectEvent((event: KeyboardEvent) => {
    const { key, ctrlKey, altKey, metaKey } = event;
    if (!/^(\d|Backspace)$/.test(key) || ctrlKey || altKey || metaKey || isTextEntryFocused()) return;
    if (keys.current?.closest('[inert], [aria-hidden="true"]')) return;
    event.preventDefault();
    typed.current.push(key);
    clearTimeout(pause.current);
    pause.current = setTimeout(() => handOver(), PAUSE_MS);
  });
  useEffect(() => {
    const listen = (event: KeyboardEvent) => take(event);
    // First of all: what lies below may keep or lead keys that aren't for it.
    window.addEventListener('keydown', listen, true);
    return () => {
      window.removeEventListener('keydown', listen, true);
      clearTimeout(pause.current);
    };
  }, []);
  return keys;
}
