import { queryOptions } from '@tanstack/react-query';
import { query } from '@/db/database';
import type { Tables } from '@/db/rows';

/** Those whom a cashier can choose now. */
export const activePartnersQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['delivery-partners-active', outletId],
    queryFn: () => listDeliveryPartners(outletId),
    enabled: outletId !== '',
  });

export function listDeliveryPartners(
  outletId: string,
  withInactive = false,
): Promise<Tables['delivery_partners'][]> {
  return query(
    `SELECT * FROM delivery_partners WHERE outlet_id = ?${withInactive ? '' : ' AND is_active = 1'} ORDER BY name`,
    [outletId],
  );
}
