import { useEffect } from 'react';
import { segarkanDariPusat } from '@/lib/sync-request';

const EVERY_MS = 15_000;

/** Fetches what guests and other tablets have ordered while somebody looks at the screen without touching it. */
export function useOrdersFromServer(): void {
  useEffect(() => {
    segarkanDariPusat();
    const timer = setInterval(segarkanDariPusat, EVERY_MS);
    return () => clearInterval(timer);
  }, []);
}
