import { getFirst, query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { groupBy } from '@/lib/group-by';

export type UnitConversion = Pick<Tables['satuan_konversi'], 'id' | 'material_id' | 'nama' | 'faktor'>;

const ACTIVE = 'SELECT id, material_id, nama, faktor FROM satuan_konversi WHERE is_active = 1';

/** The further units of each material. Without them quantities are typed in the material's own. */
export async function listUnitConversions(): Promise<Map<string, UnitConversion[]>> {
  try {
    return groupBy(await query<UnitConversion>(`${ACTIVE} ORDER BY nama`), (unit) => unit.material_id);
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
  if (isSameUnit(material.unit, name)) return quantity;
  const units = await query<UnitConversion>(`${ACTIVE} AND material_id = ?`, [materialId]);
  const unit = units.find(({ nama }) => isSameUnit(nama, name));
  if (!unit) throw new Error(`Satuan "${name}" tidak dikenal untuk bahan ini.`);
  return quantity * unit.faktor;
}

function isSameUnit(one: string, other: string): boolean {
  return one.trim().toLowerCase() === other.toLowerCase();
}
