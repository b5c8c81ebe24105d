import { useEffect, useEffectEvent, useRef, type RefObject } from 'react';
import { isTextEntryFocused } from '@/lib/text-entry';

/**
 * Hands over digits and Backspace of a real keyboard, wherever the focus is, unless it is in a field or
 * something covers the returned element.
 */
export function useTypedDigits(onKey: (key: string) => void): RefObject<HTMLDivElement | null> {
  const keys = useRef<HTMLDivElement>(null);
  const take = useEffectEvent((event: KeyboardEvent) => {
    const { key, ctrlKey, altKey, metaKey } = event;
    if (!/^(\d|Backspace)$/.test(key) || ctrlKey || altKey || metaKey || isTextEntryFocused()) return;
    if (keys.current?.closest('[inert], [aria-hidden="true"]')) return;
    event.preventDefault();
    onKey(key);
  });
  useEffect(() => {
    const listen = (event: KeyboardEvent) => take(event);
    // First of all: what lies below may keep or lead keys that aren't for it.
    window.addEventListener('keydown', listen, true);
    return () => window.removeEventListener('keydown', listen, true);
  }, []);
  return keys;
}
