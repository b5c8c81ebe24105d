import { queryOptions } from '@tanstack/react-query';
import { rapikanHP } from '@/lib/people/phone-field';
import { listCustomers } from './customer.service';
import { cekPelangganHP } from './pelanggan.service';

export const customersQuery = (outletId: string, nonaktif = false) =>
  queryOptions({
    queryKey: ['pelanggan', outletId, nonaktif],
    queryFn: () => listCustomers(outletId, { nonaktif }),
  });

/** Who a phone number belongs to; however it is typed, one number has one answer. */
export const buyerLookupQuery = (typed: string) =>
  queryOptions({
    queryKey: ['pelanggan-hp', rapikanHP(typed).hp],
    queryFn: () => cekPelangganHP(typed),
    meta: { outside: true },
    staleTime: 5 * 60_000,
    retry: false,
  });
