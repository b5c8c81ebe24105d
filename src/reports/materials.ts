/*
 * Values the stock movements of a period at each material's present cost, once for what sales took
 * and once for what was spoiled. Both reports settle the outlet first, then read movements and
 * costs side by side and join them in memory by material id. A movement whose material isn't found
 * drops out of rows and totals alike. As the cost is today's, a new price also changes the reports
 * of past days.
 */
import { query } from '@/db/background';
import { resolveOutletId } from '@/db/current-outlet';
import { materialCostExpr } from '@/services/stock/material-cost';
import { readByTime } from './counted-sales';
import { addUp, readInPieces, sumOf } from './read-in-pieces';

/** A material at what it costs today. */
interface ValuedMaterial {
  material_id: string;
  material_name: string;
  unit: string;
  cost_per_unit: number;
}

export interface MaterialUsageRow extends ValuedMaterial {
  /** By sales, less what came back. */
  qty_used: number;
  total_cost: number;
  qty_wasted: number;
  waste_cost: number;
}

/** What sales have used up and what was thrown away. */
export async function materialConsumptionReport(
  from: string,
  to: string,
  outletId?: string | null,
): Promise<MaterialUsageRow[]> {
  const outlet = await resolveOutletId(outletId, query);
  // The type alone decides which sum a movement goes into; ABS makes the sign it was stored with
  // irrelevant.
  const [pieces, materials] = await Promise.all([
    readInPieces<{ id: string; used: number; returned: number; wasted: number }>(
      { from, to },
      (read, start, before) =>
        read(
          `SELECT material_id AS id, SUM(CASE type WHEN 'order_deduct' THEN ABS(quantity) ELSE 0 END) AS used,
             SUM(CASE type WHEN 'order_reversal' THEN ABS(quantity) ELSE 0 END) AS returned,
             SUM(CASE type WHEN 'spoilage' THEN ABS(quantity) ELSE 0 END) AS wasted
           FROM stock_mutations WHERE +outlet_id = ? AND created_at >= ? AND created_at < ? GROUP BY 1`,
          [outlet, start, before],
        ),
    ),
    valuedMaterials(outlet),
  ]);
  // Returns are set off only after the pieces are added up, as a return may fall into a later
  // piece than its sale. With 10 used in one and 4 returned in the next, 6 are left; a floor of 0
  // within each piece would have made it 10.
  return addUp(pieces, 'id')
    .flatMap(({ id, used, returned, wasted }) => {
      const material = materials.get(id);
      // A material used and returned in full keeps its row, with 0 used; one that only came back
      // gets none.
      if (!material || (used <= 0 && wasted <= 0)) return [];
      return [{ material, used, wasted, left: Math.max(0, used - returned) }];
    })
    .toSorted((a, b) => b.used * b.material.cost_per_unit - a.used * a.material.cost_per_unit)
    .map(({ material, wasted, left }) => ({
      ...material,
      qty_used: left,
      total_cost: left * material.cost_per_unit,
      qty_wasted: wasted,
      waste_cost: wasted * material.cost_per_unit,
    }));
}

export interface WasteReport {
  byMaterial: {
    material_id: string;
    material_name: string;
    unit: string;
    qty_wasted: number;
    cost_wasted: number;
    event_count: number;
  }[];
  /** The newest. */
  entries: {
    id: string;
    created_at: string;
    notes: string | null;
    material_name: string;
    unit: string;
    quantity: number;
    cost: number;
    user_name: string | null;
  }[];
  total_cost: number;
  total_events: number;
}

/**
 * Shortens the list alone: the sums by material and the totals are made before the cut.
 */
const LISTED_ENTRIES = 200;

export async function localWasteReport(
  from: string,
  to: string,
  outletId?: string | null,
): Promise<WasteReport> {
  const outlet = await resolveOutletId(outletId, query);
  // The left join keeps an entry without a known user, whose name is then null. `waktu` is the
  // time as a number, there for sorting only and dropped at the end.
  const [thrown, materials] = await Promise.all([
    readByTime<{
      id: string;
      created_at: string;
      notes: string | null;
      material_id: string;
      quantity: number;
      user_name: string | null;
      waktu: number;
    }>(
      { outletId: outlet, from, to },
      (inPeriod) =>
        `SELECT gerak.id, gerak.created_at, gerak.notes, gerak.material_id, ABS(gerak.quantity) AS quantity,
           u.name AS user_name, julianday(gerak.created_at) AS waktu
         FROM stock_mutations AS gerak LEFT JOIN users AS u ON u.id = gerak.created_by
         WHERE +gerak.outlet_id = ?1 AND ${inPeriod('gerak.created_at')} AND gerak.type = 'spoilage'`,
    ),
    valuedMaterials(outlet),
  ]);
  const entries = thrown
    .flatMap(({ material_id: id, ...entry }) => {
      const material = materials.get(id);
      return material ? [{ ...entry, material, cost: entry.quantity * material.cost_per_unit }] : [];
    })
    .toSorted((a, b) => b.waktu - a.waktu);
  // Each entry brings a 1, so that adding up also counts. The unit cost is taken out first, since
  // a sum of unit costs would mean nothing: 0,5 and 1,5 liter at 18.000 become 2 liter, 36.000 and
  // 2 events.
  const byMaterial = addUp(
    entries.map(({ material: { cost_per_unit: _cost, ...material }, quantity, cost }) => ({
      ...material,
      qty_wasted: quantity,
      cost_wasted: cost,
      event_count: 1,
    })),
    'material_id',
  ).toSorted((a, b) => b.cost_wasted - a.cost_wasted);
  return {
    byMaterial,
    entries: entries.slice(0, LISTED_ENTRIES).map(({ material, waktu: _time, ...entry }) => ({
      ...entry,
      material_name: material.material_name,
      unit: material.unit,
    })),
    total_cost: sumOf(byMaterial, (row) => row.cost_wasted),
    total_events: sumOf(byMaterial, (row) => row.event_count),
  };
}

/**
 * Reads every material, also those without stock at the outlet: the outlet stands in the join's
 * condition, while in a WHERE it would drop them.
 */
async function valuedMaterials(outletId: string): Promise<Map<string, ValuedMaterial>> {
  const materials = await query<ValuedMaterial>(
    `SELECT m.id AS material_id, m.name AS material_name, m.unit, ${materialCostExpr()} AS cost_per_unit
     FROM inventory_materials AS m LEFT JOIN outlet_stocks AS os ON os.material_id = m.id AND os.outlet_id = ?`,
    [outletId],
  );
  return new Map(materials.map((material) => [material.material_id, material]));
}
