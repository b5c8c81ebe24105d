import { queryOptions } from '@tanstack/react-query';
import { query } from '@/db/database';
import type { Tables } from '@/db/rows';

/** The named methods that a cashier can choose now. */
export const activePaymentMethodsQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['payment-methods-active', outletId],
    queryFn: () => listPaymentMethods(false, outletId),
    enabled: outletId !== '',
  });

/** The outlet's own methods and those that all outlets share. */
export function listPaymentMethods(
  withInactive: boolean,
  outletId: string,
): Promise<Tables['payment_methods'][]> {
  return query(
    `SELECT * FROM payment_methods WHERE (outlet_id = ? OR outlet_id IS NULL)${withInactive ? '' : ' AND is_active = 1'}
     ORDER BY sort_order, name`,
    [outletId],
  );
}
