import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { isTypedByHand, onKeysEnd, type KeyBurst } from '@/lib/key-burst';
import { isTextEntryFocused } from '@/lib/text-entry';

/**
 * Hands over digits and Backspace of a real keyboard, wherever the focus is, unless it is in a field or something covers
 * the given element. Those that may yet turn out to be a scanner's wait until that is known, and can be shown meanwhile.
 */
export function useTypedDigits(onKeys: (keys: readonly string[]) => void) {
  const covered = useRef<HTMLDivElement>(null);
  const typed = useRef<string[]>([]);
  const [waiting, setWaiting] = useState<readonly string[]>([]);
  const forget = () => {
    setWaiting([]);
    return typed.current.splice(0);
  };
  const handOver = useEffectEvent(() => {
    const keys = forget();
    if (keys.length > 0) onKeys(keys);
  });
  const take = useEffectEvent((event: KeyboardEvent) => {
    const { key, ctrlKey, altKey, metaKey } = event;
    if (!/^(\d|Backspace)$/.test(key) || ctrlKey || altKey || metaKey || isTextEntryFocused()) return;
    if (covered.current?.closest('[inert], [aria-hidden="true"]')) return;
    event.preventDefault();
    typed.current.push(key);
    if (key === 'Backspace' || isTypedByHand()) handOver();
    else setWaiting([...typed.current]);
  });
  const judge = useEffectEvent(({ isScanned, end }: KeyBurst) => {
    if (isScanned) forget();
    // The key that ended them may be one of them.
    else if (end) setTimeout(() => handOver());
    else handOver();
  });
  useEffect(() => {
    const listen = (event: KeyboardEvent) => take(event);
    const stop = onKeysEnd((burst) => judge(burst));
    // First of all: what lies below may keep or lead keys that aren't for it.
    window.addEventListener('keydown', listen, true);
    return () => {
      stop();
      window.removeEventListener('keydown', listen, true);
    };
  }, []);
  return { covered, waiting };
}
