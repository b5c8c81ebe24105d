import { queryOptions } from '@tanstack/react-query';
import { resolveOutletId } from '@/db/current-outlet';
import { query, type SqlValue } from '@/db/database';
import type { Tables } from '@/db/rows';
import { addDaysToDate } from '@/lib/cash/expense-date';
import type { StockMovementType } from '@/lib/stock/movement-type';
import { todayWib, wibDayBounds } from '@/lib/time';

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

const SOLD: StockMovementType = 'order_deduct';
/** Of a material that is sold each day, they hold as many as are listed. */
const LAST_DAYS = 30;

/** An outlet's movements, the newest first. */
export async function listStockMutations({
  limit = MOST_MUTATIONS,
  offset = 0,
  ...filter
}: StockMutationFilter = {}): Promise<StockMutationRow[]> {
  const asked = { ...filter, outletId: await resolveOutletId(filter.outletId), limit, offset };
  const isRare = filter.type && filter.type !== SOLD;
  if (!filter.materialId || isRare) return readMutations(asked, 'time');
  const lately = addDaysToDate(filter.to || todayWib(), -LAST_DAYS);
  const isLate = Boolean(filter.from && filter.from >= lately);
  const last = await readMutations({ ...asked, from: isLate ? filter.from : lately }, 'time');
  return isLate || last.length === limit ? last : readMutations(asked, 'material');
}

type MutationsAsked = StockMutationFilter & { outletId: string; limit: number; offset: number };

/** The plus keeps SQLite from the index that isn't meant. */
function readMutations(
  { limit, offset, ...filter }: MutationsAsked,
  by: 'time' | 'material',
): Promise<StockMutationRow[]> {
  const sign = by === 'time' ? '+' : '';
  const parts: [string, ...SqlValue[]][] = [[`${sign}gerak.outlet_id = ?`, filter.outletId]];
  if (filter.materialId) parts.push([`${sign}gerak.material_id = ?`, filter.materialId]);
  if (filter.type) parts.push(['gerak.type = ?', filter.type]);
  // Said once more for the index, which leaves out the many that were sold.
  if (filter.type && filter.type !== SOLD) parts.push([`gerak.type <> '${SOLD}'`]);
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
