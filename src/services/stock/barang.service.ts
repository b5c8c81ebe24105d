import { queryOptions } from '@tanstack/react-query';
import { logAction } from '@/db/audit';
import { resolveOutletId } from '@/db/current-outlet';
import { getFirst, query, type BatchStatement } from '@/db/database';
import { hasChanges, updateRow } from '@/db/statements';
import { parseDecimal } from '@/lib/money/quantity';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { assertCanEditMaterials } from '@/services/accounts/rights/goods';
import { newMaterialStatements, type Material } from './materials';
import { logStockChange } from './stock-log';
import { recipeLineStatement, revokedLineStatement } from './recipes';
import { refreshLowStockAlertCount } from './low-stock';
import { stockMovementStatements } from './stock-movement';

/**
 * Goods are sold as they were bought. Their stock is that of a material of their own, which a recipe of one
 * line ties to the product.
 */

/** The central server knows the movement by this text. */
export const INITIAL_STOCK_NOTE = 'Stok awal';
const INITIAL_STOCK_MAX = 10_000_000;
export const MAX_GOODS_UNIT = 20;
export const DEFAULT_GOODS_UNIT = 'pcs';

export const PESAN_RESEP_BANYAK_BAHAN =
  'Produk ini punya resep berisi beberapa bahan. Kosongkan resepnya dulu bila ingin menjadikannya barang.';

/** Counted when there is exactly one line; the other fields are empty otherwise. */
export interface GoodsStockStatus {
  /** Live lines of the product's recipe. */
  jumlahBahan: number;
  resepId: string | null;
  materialId: string | null;
  satuan: string | null;
  isiPerUnit: number;
  stok: number;
  /** 1 while other dishes are made of the same material: their recipes and its stock are in its unit. */
  dipakaiLain: number;
}

export interface GoodsTrackingInput {
  /** Empty: as it is, or the usual one. */
  satuan: string;
  stokAwal: number;
}

/** What has been checked and will be stored together with the product. */
export interface GoodsTrackingPlan {
  statements: BatchStatement[];
  /** To be told once it is stored. */
  noted: () => void;
}

const UNTRACKED: GoodsStockStatus = {
  jumlahBahan: 0,
  resepId: null,
  materialId: null,
  satuan: null,
  isiPerUnit: 0,
  stok: 0,
  dipakaiLain: 0,
};

export const goodsStockQuery = (itemId: string, outletId: string) =>
  queryOptions({
    queryKey: ['status-barang', itemId, outletId],
    queryFn: () => getGoodsStockStatus(itemId, outletId),
  });

export async function getGoodsStockStatus(
  itemId: string,
  outletId?: string | null,
): Promise<GoodsStockStatus> {
  const outlet = await resolveOutletId(outletId);
  const lines = await query<Omit<GoodsStockStatus, 'jumlahBahan'>>(
    `SELECT resep.id AS resepId, resep.material_id AS materialId, bahan.unit AS satuan,
       resep.quantity AS isiPerUnit, COALESCE(stok.quantity, 0) AS stok,
       EXISTS (SELECT 1 FROM item_recipes AS lain WHERE lain.material_id = bahan.id
         AND lain.item_id <> resep.item_id AND lain.quantity > 0 AND lain.dicabut = 0) AS dipakaiLain
     FROM item_recipes AS resep JOIN inventory_materials AS bahan ON bahan.id = resep.material_id
     LEFT JOIN outlet_stocks AS stok ON stok.material_id = bahan.id AND stok.outlet_id = ?
     WHERE resep.item_id = ? AND resep.quantity > 0 AND resep.dicabut = 0`,
    [outlet, itemId],
  );
  const [only] = lines;
  return { ...(lines.length === 1 ? only! : UNTRACKED), jumlahBahan: lines.length };
}

/** What the two fields hold, or the sentence that says what is wrong with them. */
export function readGoodsTrackingInput(unit: string, stockText: string): GoodsTrackingInput {
  const stokAwal = stockText.trim() ? parseDecimal(stockText) : 0;
  if (stokAwal === null) throw new Error('Stok awal diisi angka saja, misalnya 12 atau 2,5.');
  if (stokAwal > INITIAL_STOCK_MAX) throw new Error('Stok awal paling banyak 10.000.000.');
  assertUnitFits(unit.trim());
  return { satuan: unit.trim(), stokAwal };
}

/**
 * What starts to count the product's stock, or changes its unit. The checks throw; the statements belong into the
 * batch that stores the product, so that there is never half of it.
 */
export async function prepareGoodsTracking(
  product: { id: string; name: string; hpp: number; isBundle: boolean },
  { satuan, stokAwal }: GoodsTrackingInput,
  userId: string,
  outletId?: string | null,
): Promise<GoodsTrackingPlan> {
  await assertCanEditMaterials(userId);
  const outlet = await resolveOutletId(outletId);
  if (product.isBundle) {
    throw new Error('Stok produk paket mengikuti isi paketnya dan tidak bisa dihitung sendiri.');
  }
  if (!(stokAwal >= 0 && stokAwal <= INITIAL_STOCK_MAX)) throw new Error('Stok awal tidak sah.');
  const typed = satuan.trim();
  assertUnitFits(typed);
  const status = await getGoodsStockStatus(product.id, outlet);
  if (status.jumlahBahan > 1) throw new Error(PESAN_RESEP_BANYAK_BAHAN);
  const known = await findGoodsMaterial(product.name, status.materialId);
  if (stokAwal > 0 && known && (await hasStockHistory(known.id, outlet))) {
    throw new Error(
      'Barang ini sudah punya riwayat stok. Kosongkan isian stok awal lalu ubah stoknya lewat halaman Inventori.',
    );
  }

  const materialId = known?.id ?? newId();
  // A material that was there before keeps its unit; only one that is the product's alone takes another.
  const isOwn = status.resepId !== null && status.dipakaiLain === 0;
  const isTyped = typed !== '' && (!known || isOwn);
  const unit = (isTyped ? typed : known?.unit) || DEFAULT_GOODS_UNIT;
  const changes = {
    ...(isTyped && known && known.unit !== typed ? { unit } : {}),
    ...(known && known.is_active !== 1 ? { is_active: 1 } : {}),
  };
  return {
    statements: [
      ...(known
        ? []
        : newMaterialStatements(materialId, { name: product.name, unit, cost: product.hpp }, outlet)),
      ...(hasChanges(changes) ? [updateRow('inventory_materials', materialId, changes)] : []),
      ...(status.resepId === null || unit !== status.satuan
        ? [
            recipeLineStatement({
              id: newId(),
              item_id: product.id,
              material_id: materialId,
              quantity: status.isiPerUnit || 1,
              unit,
              outlet_id: outlet,
            }),
          ]
        : []),
      ...(stokAwal > 0
        ? stockMovementStatements({
            outletId: outlet,
            materialId,
            type: 'adjustment',
            quantity: stokAwal,
            notes: INITIAL_STOCK_NOTE,
            userId,
          })
        : []),
    ],
    noted() {
      if (!known) logStockChange('material_create', userId, materialId, { name: product.name });
      const detail = { material_id: materialId, satuan: unit, stok_awal: stokAwal };
      void logAction({ category: 'stock', action: 'barang_dilacak', userId, targetId: product.id, detail });
      void refreshLowStockAlertCount();
    },
  };
}

/** What ends the counting; the material, its stock and its history stay. Nothing where nothing is counted. */
export async function prepareEndOfTracking(
  itemId: string,
  userId: string,
  outletId?: string | null,
): Promise<GoodsTrackingPlan | null> {
  await assertCanEditMaterials(userId);
  const { resepId, materialId } = await getGoodsStockStatus(itemId, outletId);
  if (resepId === null) return null;
  return {
    statements: [revokedLineStatement(resepId)],
    noted() {
      const detail = { material_id: materialId, waktu: nowIso() };
      void logAction({
        category: 'stock',
        action: 'barang_berhenti_dilacak',
        userId,
        targetId: itemId,
        detail,
      });
    },
  };
}

function assertUnitFits(unit: string): void {
  if (unit.length > MAX_GOODS_UNIT) throw new Error(`Satuan paling panjang ${MAX_GOODS_UNIT} huruf.`);
}

type GoodsMaterial = Pick<Material, 'id' | 'name' | 'unit' | 'is_active'>;

/** The product's material, else one of the same name: rather an active one, and one that is spelled the same. */
async function findGoodsMaterial(name: string, materialId: string | null): Promise<GoodsMaterial | null> {
  const materials = await query<GoodsMaterial>('SELECT id, name, unit, is_active FROM inventory_materials');
  if (materialId) return materials.find(({ id }) => id === materialId) ?? null;
  // Compared here, since the database lowers the letters of English only.
  const key = nameKey(name);
  const rank = (one: GoodsMaterial) => (one.is_active === 1 ? 2 : 0) + (one.name === name ? 1 : 0);
  const named = materials.filter((one) => nameKey(one.name) === key).sort((a, b) => rank(b) - rank(a));
  return named[0] ?? null;
}

async function hasStockHistory(materialId: string, outletId: string): Promise<boolean> {
  const found = await getFirst(
    `SELECT 1 FROM stock_mutations WHERE material_id = ? AND outlet_id = ?
     UNION ALL SELECT 1 FROM outlet_stocks WHERE material_id = ? AND outlet_id = ? AND quantity <> 0 LIMIT 1`,
    [materialId, outletId, materialId, outletId],
  );
  return found !== null;
}

function nameKey(name: string): string {
  return name.trim().toLowerCase();
}
