import { readAmount } from '@/lib/money/quantity';
import { newId } from '@/lib/uuid';
import type { SelectOption } from '@/components/ui/SelectField';
import type { Material } from '@/services/stock/materials';

/** So much of a material, as it stands in a form. */
export interface MaterialLine {
  id: string;
  materialId: string;
  /** As typed. */
  qty: string;
}

export type OfferedMaterial = Pick<Material, 'id' | 'name' | 'unit'> & {
  /** What to know before choosing it. */
  note?: string;
};

export function materialOptions(
  materials: readonly OfferedMaterial[],
  none = '-- Pilih Bahan Baku --',
): SelectOption<string>[] {
  return [
    { value: '', label: none },
    ...materials.map(({ id, name, unit, note }) => ({
      value: id,
      label: `${name} (${unit})${note ? ` · ${note}` : ''}`,
    })),
  ];
}

export function newMaterialLine(): MaterialLine {
  return { id: newId(), materialId: '', qty: '' };
}

/**
 * What was typed, each with its quantity as a number. Only wholly empty lines are left out: half a line that is
 * dropped in silence is goods that nobody misses until they count. `hasMore` looks at a line's further fields.
 */
export function readMaterialLines<Line extends MaterialLine>(
  lines: readonly Line[],
  hasMore: (line: Line) => boolean = () => false,
): (Line & { quantity: number })[] {
  return lines
    .filter((line) => line.materialId || line.qty.trim() || hasMore(line))
    .map((line) => {
      if (!line.materialId) throw new Error('Pilih bahan baku.');
      return { ...line, quantity: line.qty.trim() ? readAmount(line.qty) : 0 };
    });
}
