import type { QueryClient } from '@tanstack/react-query';
import { cachedBuyerLookup, markBuyerReturning } from '@/components/use-buyer-lookup';
import { hpBisaKodePribadi } from '@/lib/people/phone-field';
import type { PelangganPusat } from '@/services/customers/pelanggan-pusat';

/** Who the phone on a bill belongs to, registered now when the number is new. It never fails. */
export async function findBillCustomer(
  cache: QueryClient,
  phone: string,
  name: string,
): Promise<PelangganPusat | null> {
  if (!hpBisaKodePribadi(phone)) return null;
  const { pelangganUntukNota } = await import('@/services/customers/pelanggan.service');
  // A bill at a table may be named "Ratna · Meja 3".
  const customer = await pelangganUntukNota(phone, name.split(' · ')[0]!, cachedBuyerLookup(cache, phone));
  if (customer) markBuyerReturning(cache, customer);
  return customer;
}
