import { queryOptions } from '@tanstack/react-query';
import { getFirst, query, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { groupBy } from '@/lib/group-by';

export type UnitConversion = Pick<Tables['satuan_konversi'], 'id' | 'material_id' | 'nama' | 'faktor'>;

const ACTIVE = 'SELECT id, material_id, nama, faktor FROM satuan_konversi WHERE is_active = 1';

export const unitConversionsQuery = queryOptions({
  queryKey: ['satuan-pakai-semua'],
  queryFn: () => listUnitConversions(),
});

/** The further units of each material. Without them quantities are typed in the material's own. */
export async function listUnitConversions(read: Query = query): Promise<Map<string, UnitConversion[]>> {
  try {
    return groupBy(await read<UnitConversion>(`${ACTIVE} ORDER BY nama`), (unit) => unit.material_id);
  } catch (error) {
    console.warn('[stok] satuan tambahan tidak terbaca:', error);
    return new Map();
  }
}

/** A quantity in the unit that the material's stock is kept in. */
export async function convertToMaterialUnit(
  materialId: string,
  quantity: number,
  unitName: string,
): Promise<number> {
  const name = unitName.trim();
  if (!name) return quantity;
  const material = await getFirst<{ unit: string }>('SELECT unit FROM inventory_materials WHERE id = ?', [
    materialId,
  ]);
  if (!material) throw new Error('Bahan tidak ditemukan.');
  const units = await query<UnitConversion>(`${ACTIVE} AND material_id = ?`, [materialId]);
  return toMaterialUnit(quantity, name, material.unit, units);
}

/** The same for who knows the material's units already. */
export function toMaterialUnit(
  quantity: number,
  unitName: string,
  ownUnit: string,
  others: readonly UnitConversion[] = [],
): number {
  const factor = unitFactor(unitName, ownUnit, others);
  if (factor === null) throw new Error(`Satuan "${unitName.trim()}" tidak dikenal untuk bahan ini.`);
  return quantity * factor;
}

/** How much of the material's own unit the named one is; null when the material doesn't know it. */
export function unitFactor(
  unitName: string,
  ownUnit: string,
  others: readonly UnitConversion[] = [],
): number | null {
  if (!unitName.trim() || isSameUnit(ownUnit, unitName)) return 1;
  return others.find(({ nama }) => isSameUnit(nama, unitName))?.faktor ?? null;
}

/** Only written otherwise, as "Kg" and "kg". */
export function isSameUnit(one: string, other: string): boolean {
  return one.trim().toLowerCase() === other.trim().toLowerCase();
}
