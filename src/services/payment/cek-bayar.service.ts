import { bacaSerentak, type Query } from '@/db/database';
import { readOutlet } from '@/db/current-outlet';
import { readSettings } from '@/db/settings';
import { marks } from '@/db/statements';
import { periksaKeuanganNota, type PayableSale } from '@/services/order/pay/payment-check';
import { computeRecipeNeeds, sumNeeds, type StockNeed } from '@/services/stock/recipes';
import { claimStockOnServer, type SoldItem, type StockDecision } from './stock-claim';

const LETAK_ATURAN_STOK = 'dasbor web, menu Inventori, tab Stok Outlet';
const TOLERANCE = 1e-9;

/** All that could refuse the sale, before any money is taken; the stock comes last. */
export async function preparePayment(sale: PayableSale): Promise<StockDecision> {
  const outletId = await periksaKeuanganNota(sale);
  return checkStockBeforeSale(sale.orderId, outletId, sale.items);
}

/** The server decides; without it, what this tablet knows of the stock. */
async function checkStockBeforeSale(
  orderId: string,
  outletId: string,
  items: readonly SoldItem[],
): Promise<StockDecision> {
  const sold = items.filter(({ quantity }) => quantity > 0);
  if (sold.length === 0) return { keputusan: 'boleh' };
  return (await claimStockOnServer(orderId, sold)) ?? checkStockLocally(outletId, sold);
}

async function checkStockLocally(outletId: string, sold: readonly SoldItem[]): Promise<StockDecision> {
  const { settings, short, outlet } = await bacaSerentak(async (read) => {
    const settings = await readSettings(['feature_recipe_enabled', 'sync_server_ready'], read);
    if (settings.feature_recipe_enabled === '0') return { settings, short: [], outlet: null };
    const items = sold.map(({ menu_item_id, quantity }) => ({
      item_id: menu_item_id,
      quantity,
      variant_id: null,
    }));
    const needs = sumNeeds(await computeRecipeNeeds(items, read));
    return {
      settings,
      short: await shortages(read, outletId, needs),
      outlet: await readOutlet(outletId, read),
    };
  });
  if (short.length === 0) return { keputusan: 'boleh' };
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

async function shortages(read: Query, outletId: string, needs: readonly StockNeed[]): Promise<string[]> {
  if (needs.length === 0) return [];
  const rows = await read<{ id: string; name: string; unit: string; quantity: number }>(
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
