import { useEffect, useEffectEvent } from 'react';
import { onIncomingChange } from '@/lib/incoming-change';

/** Runs while the screen is shown, whenever something has come from outside. */
export function useOnIncomingChange(callback: () => void): void {
  const latest = useEffectEvent(callback);
  useEffect(() => onIncomingChange(() => latest()), []);
}
