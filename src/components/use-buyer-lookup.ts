import { useQuery, type QueryClient } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { rapikanHP } from '@/lib/people/phone-field';
import { buyerLookupQuery } from '@/services/customers/customer.queries';
import type { PelangganPusat } from '@/services/customers/pelanggan-pusat';
import type { CustomerLookup } from '@/services/customers/pelanggan.service';

export type BuyerLookup = CustomerLookup | { st: 'mencari' };

const PAUSE_MS = 400;

/** Who the typed number belongs to. The server is asked once the typing has paused. */
export function useBuyerLookup(typed: string): BuyerLookup {
  const { hp, sah } = rapikanHP(typed);
  const isSettled = useSettled(hp) === hp;
  const { data } = useQuery({ ...buyerLookupQuery(hp), enabled: sah && isSettled });
  if (!sah) return { st: 'kosong' };
  return data ?? { st: 'mencari' };
}

/** What is known already, without asking. */
export function cachedBuyerLookup(cache: QueryClient, typed: string): CustomerLookup | undefined {
  return cache.getQueryData(buyerLookupQuery(typed).queryKey);
}

/** After a registration the number is that of a returning buyer. */
export function markBuyerReturning(cache: QueryClient, p: PelangganPusat): void {
  cache.setQueryData(buyerLookupQuery(p.hp).queryKey, (known): CustomerLookup => {
    const member = known && (known.st === 'lama' || known.st === 'baru') ? known.member : undefined;
    return { st: 'lama', p, ...(member ? { member } : {}) };
  });
}

/** The value, once it has stood still for a moment. */
function useSettled(value: string): string {
  const [settled, setSettled] = useState(value);
  useEffect(() => {
    const timer = setTimeout(() => setSettled(value), PAUSE_MS);
    return () => clearTimeout(timer);
  }, [value]);
  return settled;
}
