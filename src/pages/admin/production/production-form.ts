import { parseDecimal, readAmount } from '@/lib/money/quantity';
import type { Material } from '@/services/stock/materials';
import type { ProductionBatchInput } from '@/services/stock/production.service';
import { unitFactor, type UnitConversion } from '@/services/stock/unit-conversions';
import {
  newMaterialLine,
  readMaterialLines,
  type MaterialLine,
} from '@/pages/admin/inventory/material-lines';

export interface ProductionLine extends MaterialLine {
  unit: string;
}

export interface ProductionForm {
  productionDate: string;
  lines: ProductionLine[];
  outputMaterialId: string;
  /** As typed. */
  outputQty: string;
  notes: string;
}

/** What the form knows of the materials, to reckon with. */
export interface MaterialFacts {
  materials: readonly Material[];
  units: ReadonlyMap<string, UnitConversion[]>;
  costs: ReadonlyMap<string, number>;
}

export function newProductionLine(): ProductionLine {
  return { ...newMaterialLine(), unit: '' };
}

/** The units that a quantity of the material can be typed in, its own first. */
export function unitNamesOf(materialId: string, { materials, units }: MaterialFacts): string[] {
  const own = materials.find(({ id }) => id === materialId)?.unit;
  if (own === undefined) return [];
  return [...new Set([own, ...(units.get(materialId) ?? []).map(({ nama }) => nama)])];
}

/** What the ingredients typed so far cost, in all and for each unit that is made. */
export function previewCost(
  { lines, outputQty }: ProductionForm,
  { materials, units, costs }: MaterialFacts,
): { total: number; perUnit: number | null } {
  const total = lines.reduce((sum, { materialId, qty, unit }) => {
    const material = materials.find(({ id }) => id === materialId);
    const factor = material ? (unitFactor(unit, material.unit, units.get(materialId)) ?? 1) : 0;
    return sum + (parseDecimal(qty) ?? 0) * factor * (costs.get(materialId) ?? 0);
  }, 0);
  const made = parseDecimal(outputQty);
  return { total, perUnit: made ? total / made : null };
}

export function isProductionComplete({ lines, outputMaterialId, outputQty }: ProductionForm): boolean {
  return (
    outputMaterialId !== '' &&
    outputQty.trim() !== '' &&
    lines.some(({ materialId, qty }) => materialId && qty.trim())
  );
}

/** What will be stored, or the sentence that says what is missing. */
export function productionInputOf(
  form: ProductionForm,
  outletId: string,
  userId: string,
): ProductionBatchInput {
  return {
    outletId,
    userId,
    outputMaterialId: form.outputMaterialId,
    outputQty: readAmount(form.outputQty),
    productionDate: form.productionDate,
    items: readMaterialLines(form.lines).map(({ materialId, quantity, unit }) => ({
      materialId,
      quantity,
      satuan: unit,
    })),
    notes: form.notes.trim() || null,
  };
}
