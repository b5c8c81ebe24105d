import { logAction } from '@/db/audit';
import { writeChecked } from '@/db/checked-change';
import { resolveOutletId } from '@/db/current-outlet';
import type { Query } from '@/db/database';
import { insertQuietly, insertRow, marks } from '@/db/statements';
import { nowIso, todayWib } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { assertCanRunProduction } from '@/services/accounts/rights/goods';
import { refreshLowStockAlertCount } from './low-stock';
import { materialCostExpr } from './material-cost';
import { stockMovementStatements } from './stock-movement';
import { isSameUnit, listUnitConversions, toMaterialUnit } from './unit-conversions';

/** A kitchen makes one material out of others: a sauce, a dough, portions. */
export interface ProductionBatchInput {
  outletId: string;
  outputMaterialId: string;
  outputQty: number;
  /** Business day, YYYY-MM-DD. */
  productionDate: string;
  /** In any unit that the material knows. */
  items: readonly { materialId: string; quantity: number; satuan?: string }[];
  notes: string | null;
  userId: string;
}

const INVALID_MATERIAL = 'Data bahan atau harga pokok produksi tidak valid.';

/** Takes the ingredients out of stock and puts in what was made of them, at what they cost. */
export async function createProductionBatch(input: ProductionBatchInput): Promise<string> {
  const { userId, outputQty } = input;
  await assertCanRunProduction(userId);
  const items = judgeInput(input);
  const batch = { ...input, items, outletId: await resolveOutletId(input.outletId) };
  const made = await writeChecked(
    (read) => readMaterials(read, batch),
    (materials) => decide(batch, materials),
  );
  void refreshLowStockAlertCount();
  void logAction({
    category: 'stock',
    action: 'production',
    userId,
    targetId: made.id,
    targetType: 'production',
    detail: { outputQty, totalCost: made.cost, costPerUnit: made.costPerUnit },
  });
  return made.id;
}

/** What can be judged without the database. Returns the lines that name a material. */
function judgeInput({ outputMaterialId, outputQty, productionDate, items }: ProductionBatchInput) {
  if (!outputMaterialId) throw new Error('Bahan hasil produksi wajib dipilih.');
  if (!/^\d{4}-\d{2}-\d{2}$/.test(productionDate)) throw new Error('Tanggal produksi tidak sah.');
  if (productionDate > todayWib()) throw new Error('Tanggal produksi tidak boleh di masa depan.');
  if (!isAmount(outputQty)) throw new Error('Jumlah hasil produksi harus lebih dari nol.');
  const named = items.filter(({ materialId }) => materialId);
  if (!named.every(({ quantity }) => isAmount(quantity))) {
    throw new Error('Kuantitas bahan produksi harus berupa angka lebih dari nol.');
  }
  if (named.length === 0) throw new Error('Minimal satu bahan input harus diisi.');
  return named;
}

async function readMaterials(
  read: Query,
  { outputMaterialId: outputId, items, outletId }: ProductionBatchInput,
) {
  const ids = [outputId, ...items.map(({ materialId }) => materialId)];
  const [materials, conversions] = await Promise.all([
    read<{ id: string; unit: string; cost: number }>(
      `SELECT m.id, m.unit, ${materialCostExpr()} AS cost FROM inventory_materials AS m
       LEFT JOIN outlet_stocks AS os ON os.material_id = m.id AND os.outlet_id = ?
       WHERE m.id IN (${marks(ids)})`,
      [outletId, ...ids],
    ),
    listUnitConversions(read),
  ]);
  return new Map(
    materials.map((material) => [material.id, { ...material, units: conversions.get(material.id) }]),
  );
}

type Materials = Awaited<ReturnType<typeof readMaterials>>;

function decide(input: ProductionBatchInput, materials: Materials) {
  const { outletId, outputMaterialId, outputQty, productionDate, notes, userId } = input;
  const lines = input.items.map((item) => lineOf(item, materials));
  if (lines.some(({ materialId }) => materialId === outputMaterialId)) {
    throw new Error('Bahan hasil tidak boleh sama dengan bahan input.');
  }
  if (!materials.has(outputMaterialId)) throw new Error(INVALID_MATERIAL);
  const cost = lines.reduce((sum, { subtotal }) => sum + subtotal, 0);
  const totalCost = Math.round(cost);
  const costPerUnit = Math.round(cost / outputQty);
  if (!Number.isFinite(totalCost) || !Number.isFinite(costPerUnit)) {
    throw new Error('Perhitungan biaya produksi tidak valid.');
  }

  const id = newId();
  const movement = { outletId, userId, reference: { id, type: 'production' } };
  const statements = [
    insertRow('productions', {
      id,
      outlet_id: outletId,
      output_material_id: outputMaterialId,
      output_qty: outputQty,
      total_cost: totalCost,
      cost_per_unit: costPerUnit,
      production_date: productionDate,
      notes: notes?.trim() || null,
      created_by: userId,
      created_at: nowIso(),
    }),
    ...lines.flatMap(({ materialId, quantity, unitCost, subtotal, typed }) => [
      // The line travels with its batch.
      insertQuietly('production_items', {
        id: newId(),
        production_id: id,
        material_id: materialId,
        quantity,
        unit_cost: unitCost,
        subtotal,
        ...typed,
      }),
      ...stockMovementStatements({
        ...movement,
        materialId,
        type: 'production_out',
        quantity: -quantity,
        notes: `Dipakai produksi ${id}`,
      }),
    ]),
    ...stockMovementStatements({
      ...movement,
      materialId: outputMaterialId,
      type: 'production_in',
      quantity: outputQty,
      notes: `Hasil produksi ${id}`,
    }),
    {
      statement: 'UPDATE outlet_stocks SET cost = ?, is_dirty = 1 WHERE outlet_id = ? AND material_id = ?',
      values: [costPerUnit, outletId, outputMaterialId],
    },
  ];
  return { statements, result: { id, cost, costPerUnit } };
}

function lineOf(
  { materialId, quantity: typed, satuan }: ProductionBatchInput['items'][number],
  materials: Materials,
) {
  const material = materials.get(materialId);
  if (!material) throw new Error('Bahan input tidak ditemukan.');
  const { unit, units, cost } = material;
  const typedUnit = satuan?.trim() ?? '';
  const quantity = toMaterialUnit(typed, typedUnit, unit, units);
  if (!isAmount(quantity)) throw new Error('Takaran bahan input harus lebih dari nol.');
  if (!Number.isFinite(cost) || cost < 0) {
    throw new Error(INVALID_MATERIAL);
  }
  const isOwnUnit = !typedUnit || isSameUnit(typedUnit, unit);
  return {
    materialId,
    quantity,
    unitCost: cost,
    subtotal: cost * quantity,
    typed: isOwnUnit ? {} : { qty_input: typed, satuan_input: typedUnit },
  };
}

function isAmount(value: number): boolean {
  return Number.isFinite(value) && value > 0;
}
