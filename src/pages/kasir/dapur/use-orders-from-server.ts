import { useEffect } from 'react';
import { segarkanDariPusat } from '@/lib/sync-request';

const EVERY_MS = 15_000;

/** Fetches other tablets' orders while the kitchen looks at the screen without touching it. */
export function useOrdersFromServer(): void {
  useEffect(() => {
    segarkanDariPusat();
    const timer = setInterval(segarkanDariPusat, EVERY_MS);
    return () => clearInterval(timer);
  }, []);
}
