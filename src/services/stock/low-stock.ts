import { queryOptions } from '@tanstack/react-query';
import { getFirst, query, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { resolveOutletId } from '@/db/current-outlet';
import { settingUpsertStatement } from '@/db/settings';

const LEVELS_SQL = `SELECT bahan.*, COALESCE(stok.quantity, 0) AS quantity FROM inventory_materials AS bahan
  LEFT JOIN outlet_stocks AS stok ON stok.material_id = bahan.id AND stok.outlet_id = ?
  WHERE bahan.is_active = 1 AND bahan.min_stock > 0`;

export type LowStockMaterial = Tables['inventory_materials'] & { quantity: number };

export const lowStockQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['low-stock-count', outletId],
    queryFn: () => countLowStock(outletId),
    enabled: outletId !== '',
  });

/** Active materials at or below their minimum. */
export async function countLowStock(outletId?: string | null): Promise<{ low: number; empty: number }> {
  const row = await getFirst<{ low: number; empty: number }>(
    `SELECT COUNT(*) AS low, COALESCE(SUM(quantity <= 0), 0) AS empty FROM (${LEVELS_SQL})
     WHERE quantity <= min_stock`,
    [await resolveOutletId(outletId)],
  );
  return row ?? { low: 0, empty: 0 };
}

/** Active materials below their minimum; one that has just reached it is not among them. */
export async function listLowStockMaterials(outletId?: string | null): Promise<LowStockMaterial[]> {
  return query(`SELECT * FROM (${LEVELS_SQL}) WHERE quantity < min_stock ORDER BY name`, [
    await resolveOutletId(outletId),
  ]);
}

/** A sign for others; what caused it never fails for it. */
export async function refreshLowStockAlertCount(): Promise<void> {
  try {
    const low = await listLowStockMaterials();
    await runBatch([settingUpsertStatement('low_stock_alert_count', String(low.length))]);
  } catch (error) {
    console.warn('[stok] jumlah stok menipis belum diperbarui:', error);
  }
}
