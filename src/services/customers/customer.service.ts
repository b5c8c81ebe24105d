import { getFirst } from '@/db/database';

export interface ActiveCustomer {
  id: string;
  name: string;
  phone: string | null;
}

/** The customer, or null for one who is gone or belongs elsewhere. */
export async function findActiveCustomer(
  customerId: string | null | undefined,
  outletId: string,
): Promise<ActiveCustomer | null> {
  if (!customerId) return null;
  return getFirst<ActiveCustomer>(
    'SELECT id, name, phone FROM customers WHERE id = ? AND outlet_id = ? AND is_active = 1',
    [customerId, outletId],
  );
}

/** As above, for a customer who was chosen and must be there. */
export async function getActiveCustomer(
  customerId: string | null | undefined,
  outletId: string,
): Promise<ActiveCustomer | null> {
  if (!customerId) return null;
  const customer = await findActiveCustomer(customerId, outletId);
  if (customer) return customer;
  throw new Error('Pelanggan itu tidak ada atau sudah nonaktif di outlet ini. Pilih ulang pelanggannya.');
}
