import { queryOptions } from '@tanstack/react-query';
import { resolveOutletId } from '@/db/current-outlet';
import { query, type SqlValue } from '@/db/database';
import type { Tables } from '@/db/rows';
import { addDaysToDate } from '@/lib/cash/expense-date';
import { wibDayBounds } from '@/lib/time';

export interface StockMutationFilter {
  outletId?: string | null;
  materialId?: string;
  /** Business days, YYYY-MM-DD. */
  from?: string;
  to?: string;
  type?: string;
  limit?: number;
  offset?: number;
}

export type StockMutationRow = Tables['stock_mutations'] & { material_name: string; material_unit: string };

export interface MaterialUsage {
  material_id: string;
  material_name: string;
  unit: string;
  total_out: number;
  total_in: number;
  net_change: number;
}

export const stockMutationsQuery = (filter: StockMutationFilter & { outletId: string }) =>
  queryOptions({
    queryKey: ['mutations', filter],
    queryFn: () => listStockMutations(filter),
    enabled: filter.outletId !== '',
  });

export const materialUsageQuery = (from: string, to: string) =>
  queryOptions({
    queryKey: ['material-usage', from, to],
    queryFn: () => materialUsageReport(from, to),
  });

/** So many are listed unless more are asked for. */
export const MOST_MUTATIONS = 200;

/** An outlet's movements, the newest first. */
export async function listStockMutations({
  limit = MOST_MUTATIONS,
  offset = 0,
  ...filter
}: StockMutationFilter = {}): Promise<StockMutationRow[]> {
  // One material's movements are found by it, all others by their time.
  const outlet = filter.materialId ? 'gerak.outlet_id = ?' : '+gerak.outlet_id = ?';
  const parts: [string, ...SqlValue[]][] = [[outlet, await resolveOutletId(filter.outletId)]];
  if (filter.materialId) parts.push(['gerak.material_id = ?', filter.materialId]);
  if (filter.type) parts.push(['gerak.type = ?', filter.type]);
  if (filter.from) parts.push([SINCE, ...since(filter.from)]);
  if (filter.to) parts.push([UNTIL, ...until(filter.to)]);
  return query(
    `SELECT gerak.*, m.name AS material_name, m.unit AS material_unit FROM stock_mutations AS gerak
     CROSS JOIN inventory_materials AS m ON m.id = gerak.material_id
     WHERE ${parts.map(([part]) => part).join(' AND ')}
     ORDER BY gerak.created_at DESC LIMIT ? OFFSET ?`,
    [...parts.flatMap(([, ...values]) => values), limit, offset],
  );
}

/** What all outlets together took and got of each active material, from one business day to another. */
export function materialUsageReport(from: string, to: string): Promise<MaterialUsage[]> {
  // Summed first: looking up each material's movements for itself takes minutes once there are many.
  return query(
    `SELECT m.id AS material_id, m.name AS material_name, m.unit, COALESCE(gerak.total_out, 0) AS total_out,
       COALESCE(gerak.total_in, 0) AS total_in, COALESCE(gerak.net_change, 0) AS net_change
     FROM inventory_materials AS m LEFT JOIN (
       SELECT material_id, -SUM(MIN(quantity, 0)) AS total_out, SUM(MAX(quantity, 0)) AS total_in,
         SUM(quantity) AS net_change
       FROM stock_mutations AS gerak WHERE ${SINCE} AND ${UNTIL} GROUP BY material_id
     ) AS gerak ON gerak.material_id = m.id
     WHERE m.is_active = 1 ORDER BY total_out DESC, m.name`,
    [...since(from), ...until(to)],
  );
}

/**
 * Times are compared as times: those from the server may be written otherwise. However they are, their dates lie
 * within a day of ours, which is what the index finds.
 */
const SINCE = 'gerak.created_at >= ? AND julianday(gerak.created_at) >= julianday(?)';
const UNTIL = 'gerak.created_at < ? AND julianday(gerak.created_at) < julianday(?)';

function since(day: string): [string, string] {
  return [addDaysToDate(day, -2), wibDayBounds(day)[0]];
}

function until(day: string): [string, string] {
  return [addDaysToDate(day, 2), wibDayBounds(day)[1]];
}
