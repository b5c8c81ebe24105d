import { queryOptions } from '@tanstack/react-query';
import { query } from '@/db/database';
import type { Tables } from '@/db/rows';

export const priceLevelsQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['price-levels', outletId],
    queryFn: () => listPriceLevels(outletId),
    enabled: outletId !== '',
  });

/** The outlet's own levels and those that all outlets share. */
export function listPriceLevels(outletId: string): Promise<Tables['price_levels'][]> {
  return query(
    `SELECT * FROM price_levels WHERE (outlet_id = ? OR outlet_id IS NULL) AND COALESCE(is_active, 1) = 1
     ORDER BY sort_order, name`,
    [outletId],
  );
}
