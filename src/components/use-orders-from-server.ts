import { useEffect } from 'react';
import { segarkanDariPusat } from '@/lib/sync-request';
import { useOnIncomingChange } from './use-on-incoming-change';

const EVERY_MS = 15_000;

/** Fetches what guests and other tablets have ordered while somebody looks at the screen without touching it. */
export function useOrdersFromServer(): void {
  // Who pays or books from the phone has often ordered, too.
  useOnIncomingChange(segarkanDariPusat);
  useEffect(() => {
    segarkanDariPusat();
    const timer = setInterval(segarkanDariPusat, EVERY_MS);
    return () => clearInterval(timer);
  }, []);
}
