import { getFirst, query } from '@/db/database';
import { readSettings } from '@/db/settings';
import { marks } from '@/db/statements';
import type { Approval } from '@/lib/people/approval';
import { periksaKeuanganNota, type BillMoneyRequest } from '@/services/order/checkout-checks';
import { assertDeviceTakesPayments } from '@/services/order/order-statements';
import { periksaLevelHargaNota, type PriceMember } from '@/services/order/sale-rules';
import { computeRecipeNeeds, sumNeeds } from '@/services/stock/recipes';
import { claimStockOnServer, type StockDecision } from './stock-claim';

const LETAK_ATURAN_STOK = 'dasbor web, menu Inventori, tab Stok Outlet';
const TOLERANCE = 1e-9;

export interface PaymentCheckRequest extends BillMoneyRequest {
  /** A new sale is stored under this id afterwards, since the server keeps the stock for it. */
  orderId: string;
  priceLevelApprovedBy: Approval | null;
  memberHarga: PriceMember | null;
}

/** All that could refuse the sale, before any money is taken; the stock comes last. */
export async function preparePayment(request: PaymentCheckRequest): Promise<StockDecision> {
  await assertDeviceTakesPayments();
  if (!request.notaLanjutanId) {
    await periksaLevelHargaNota({
      ...request,
      approvedBy: request.priceLevelApprovedBy,
      member: request.memberHarga,
      partnerId: request.mitraId,
    });
  }
  // The checks write tax flags and approvers onto the lines they are given.
  await periksaKeuanganNota({ ...request, items: request.items.map((line) => ({ ...line })) });
  return checkStockBeforeSale(request);
}

/** The server decides; without it, what this tablet knows of the stock. */
async function checkStockBeforeSale({
  orderId,
  outletId,
  items,
}: PaymentCheckRequest): Promise<StockDecision> {
  const sold = items.filter(({ quantity }) => quantity > 0);
  if (sold.length === 0) return { keputusan: 'boleh' };
  return (await claimStockOnServer(orderId, sold)) ?? checkStockLocally(outletId, sold);
}

async function checkStockLocally(
  outletId: string,
  items: readonly { menu_item_id: string; quantity: number }[],
): Promise<StockDecision> {
  const settings = await readSettings(['feature_recipe_enabled', 'sync_server_ready']);
  if (settings.feature_recipe_enabled === '0') return { keputusan: 'boleh' };
  const needs = sumNeeds(
    await computeRecipeNeeds(
      items.map((item) => ({ item_id: item.menu_item_id, quantity: item.quantity, variant_id: null })),
    ),
  );
  const short = await shortages(outletId, needs);
  if (short.length === 0) return { keputusan: 'boleh' };
  const outlet = await getFirst<{ tolak_stok_kurang: number; stok_offline_ketat: number }>(
    'SELECT tolak_stok_kurang, stok_offline_ketat FROM outlets WHERE id = ?',
    [outletId],
  );
  const isLinked = settings.sync_server_ready === '1';
  const opening = `Stok di perangkat ini tidak cukup${isLinked ? ' dan pusat tidak terjangkau' : ''}: ${short.join('; ')}`;
  if (outlet?.tolak_stok_kurang === 1 && outlet.stok_offline_ketat === 1) {
    return {
      keputusan: 'tolak',
      pesan: `${opening}. Outlet ini menolak penjualan bila stok bahan kurang, jadi tunggu sampai online. Owner bisa mengubah aturannya di ${LETAK_ATURAN_STOK}.`,
    };
  }
  const advice = isLinked
    ? ` Bila penjualan seperti ini ingin ditolak, owner bisa menyalakannya di ${LETAK_ATURAN_STOK}.`
    : '';
  return { keputusan: 'peringatan', pesan: `${opening}. Penjualan tetap disimpan.${advice}` };
}

async function shortages(
  outletId: string,
  needs: readonly { material_id: string; needed: number }[],
): Promise<string[]> {
  if (needs.length === 0) return [];
  const rows = await query<{ id: string; name: string; unit: string; quantity: number }>(
    `SELECT bahan.id, bahan.name, bahan.unit, COALESCE(stok.quantity, 0) AS quantity
     FROM inventory_materials AS bahan
     LEFT JOIN outlet_stocks AS stok ON stok.material_id = bahan.id AND stok.outlet_id = ?
     WHERE bahan.id IN (${marks(needs)})`,
    [outletId, ...needs.map(({ material_id }) => material_id)],
  );
  const byId = new Map(rows.map((row) => [row.id, row]));
  const shown = (quantity: number) => String(Math.round(quantity * 1000) / 1000);
  return needs.flatMap(({ material_id, needed }) => {
    const stock = byId.get(material_id);
    if (!stock || needed <= stock.quantity + TOLERANCE) return [];
    const { name, unit, quantity } = stock;
    return [`${name} perlu ${shown(needed)} ${unit}, tersisa ${shown(quantity)} ${unit}`];
  });
}
