import { logAction } from '@/db/audit';
import { writeChecked } from '@/db/checked-change';
import { resolveOutletId } from '@/db/current-outlet';
import type { BatchStatement, Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { updateRow } from '@/db/statements';
import { isSuperior } from '@/lib/people/hak-akses';
import { formatQty } from '@/lib/money/quantity';
import { nowIso } from '@/lib/time';
import { may, readPeople } from '@/services/accounts/rights/person';
import { refreshLowStockAlertCount } from './low-stock';
import { STOCK_DECIMALS, stockRowStatement, UNSEEN_QUANTITY } from './stock-movement';

export interface PurchaseCancelRequest {
  poId: string;
  userId: string;
  alasan: string;
  sinkronBerjalan: boolean;
}

export const PESAN_PEMBELIAN_SUDAH_DIKIRIM =
  'Pembelian ini sudah ikut dikirim ke pusat. Tunggu sync selesai lalu batalkan dari dashboard di menu Pembelian.';

/** A run that begins to collect the purchase between the checks and the change stops the change. */
const PURCHASE_UNSENT_GUARD_SQL = `EXISTS (SELECT 1 FROM purchase_orders WHERE id = ? AND synced_at IS NULL
  AND pernah_dikirim = 0 AND dibatalkan_pada IS NULL)`;
const PAID = 'SELECT 1 FROM supplier_payments WHERE purchase_order_id = ?';

/** Some of it is used up already. The right purchase brings as much again. */
const WAY_ON = 'Catat dulu pembelian yang benar atau sesuaikan stoknya, lalu batalkan yang ini.';

const MIN_REASON = 3;
export const MAX_CANCEL_REASON = 200;

interface BoughtMaterial {
  id: string;
  name: string;
  quantity: number;
  stock: number;
  /** The outlet's own price, and the one that holds everywhere. */
  outletCost: number | null;
  cost: number | null;
}

/**
 * Undoes a purchase that the central server has never seen: the goods leave the stock that they came into, and
 * prices go back to the purchase before. Names the materials that keep their price, having no other purchase.
 */
export async function cancelPurchaseOrder(request: PurchaseCancelRequest): Promise<{ hargaTetap: string[] }> {
  const { poId, userId } = request;
  const alasan = request.alasan.trim();
  if (alasan.length < MIN_REASON) throw new Error('Alasan pembatalan wajib diisi.');
  if (alasan.length > MAX_CANCEL_REASON) throw new Error('Alasan paling panjang 200 huruf.');
  const ownOutletId = await resolveOutletId();
  const result = await writeChecked(
    (read) => readFacts(read, request, ownOutletId),
    (facts) => decide(facts, request),
  );
  void refreshLowStockAlertCount();
  void logAction({
    category: 'stock',
    action: 'purchase_cancel',
    userId,
    targetId: poId,
    detail: { alasan, hargaTetap: result.hargaTetap },
  });
  return result;
}

type Facts = Awaited<ReturnType<typeof readFacts>>;

async function readFacts(read: Query, { poId, userId }: PurchaseCancelRequest, ownOutletId: string) {
  const [person, [purchase], movements, paid, lines] = await Promise.all([
    readPeople(read, [userId]),
    read<Tables['purchase_orders']>('SELECT * FROM purchase_orders WHERE id = ?', [poId]),
    read<Tables['stock_mutations']>('SELECT * FROM stock_mutations WHERE purchase_order_id = ?', [poId]),
    read(`${PAID} LIMIT 1`, [poId]),
    read<{ material_id: string; unit_cost: number }>(
      'SELECT material_id, unit_cost FROM purchase_order_items WHERE purchase_order_id = ?',
      [poId],
    ),
  ]);
  // The tablet may have changed its outlet since.
  const outletId = movements[0]?.outlet_id ?? ownOutletId;
  const [materials, others] = await Promise.all([
    read<BoughtMaterial>(
      `SELECT baris.material_id AS id, COALESCE(m.name, '') AS name, SUM(baris.quantity) AS quantity,
         COALESCE(stok.quantity, 0) AS stock, stok.cost AS outletCost, m.cost
       FROM purchase_order_items AS baris LEFT JOIN inventory_materials AS m ON m.id = baris.material_id
       LEFT JOIN outlet_stocks AS stok ON stok.material_id = baris.material_id AND stok.outlet_id = ?
       WHERE baris.purchase_order_id = ? GROUP BY baris.material_id`,
      [outletId, poId],
    ),
    read<{ material_id: string; unit_cost: number; is_here: number }>(
      `SELECT baris.material_id, baris.unit_cost, COALESCE(po.outlet_id, ?) = ? AS is_here
       FROM purchase_order_items AS baris
       JOIN purchase_orders AS po ON po.id = baris.purchase_order_id
       WHERE po.id <> ? AND po.dibatalkan_pada IS NULL AND baris.unit_cost > 0
         AND baris.material_id IN (SELECT material_id FROM purchase_order_items WHERE purchase_order_id = ?)
       ORDER BY po.purchase_date DESC, julianday(po.created_at) DESC, baris.id DESC`,
      [outletId, outletId, poId, poId],
    ),
  ]);
  const isSent = Boolean(purchase?.synced_at) || movements.some(({ synced_at: sent }) => sent);
  return {
    user: person(userId),
    purchase,
    isSent,
    isPaid: paid.length > 0,
    lines,
    outletId,
    materials,
    others,
  };
}

function decide(facts: Facts, { poId, sinkronBerjalan }: PurchaseCancelRequest) {
  judge(facts, sinkronBerjalan);
  const { outletId, materials } = facts;
  const undone = materials.map((material) => {
    const { id, name, stock, quantity } = material;
    if (stock + UNSEEN_QUANTITY < quantity) {
      throw new Error(
        `Stok ${name} tinggal ${formatQty(stock)}, tidak cukup untuk dibatalkan ${formatQty(quantity)}. ${WAY_ON}`,
      );
    }
    const takenOut = {
      statement: `UPDATE outlet_stocks SET quantity = ROUND(COALESCE(quantity, 0) - ?, ${STOCK_DECIMALS}), updated_at = ?, is_dirty = 1
        WHERE outlet_id = ? AND material_id = ?`,
      values: [quantity, nowIso(), outletId, id],
    };
    const { statements, keepsPrice } = earlierPrices(facts, material);
    return { name, keepsPrice, statements: [stockRowStatement(outletId, id), takenOut, ...statements] };
  });
  return {
    obstacles: [
      { condition: `NOT ${PURCHASE_UNSENT_GUARD_SQL}`, values: [poId] },
      { condition: `EXISTS (${PAID})`, values: [poId] },
    ],
    statements: [
      ...undone.flatMap(({ statements }) => statements),
      {
        statement: 'DELETE FROM stock_mutations WHERE purchase_order_id = ? AND synced_at IS NULL',
        values: [poId],
      },
      { statement: 'DELETE FROM purchase_order_items WHERE purchase_order_id = ?', values: [poId] },
      { statement: 'DELETE FROM purchase_orders WHERE id = ?', values: [poId] },
    ],
    result: { hargaTetap: undone.filter(({ keepsPrice }) => keepsPrice).map(({ name }) => name) },
  };
}

function judge({ user, purchase, isSent, isPaid }: Facts, isSyncing: boolean): void {
  if (!may(user, isSuperior)) throw new Error('Pembatalan pembelian hanya untuk owner atau manajer.');
  if (user?.role === 'manager' && user.permissions?.can_input_purchase === 0) {
    throw new Error('Anda tidak berwenang mencatat pembelian.');
  }
  if (!purchase) throw new Error('Pembelian tidak ditemukan.');
  if (purchase.dibatalkan_pada) throw new Error('Pembelian ini sudah dibatalkan.');
  if (purchase.pernah_dikirim || isSent) throw new Error(PESAN_PEMBELIAN_SUDAH_DIKIRIM);
  if (isSyncing) throw new Error('Sinkron sedang berjalan. Tunggu sebentar lalu coba lagi.');
  if (isPaid) throw new Error('Pembelian ini sudah ada pembayarannya. Pembatalan tidak bisa dilakukan.');
}

/** Only a price that this purchase has set goes back. */
function earlierPrices(
  { lines, others, outletId }: Facts,
  { id, outletCost, cost }: BoughtMaterial,
): { statements: BatchStatement[]; keepsPrice: boolean } {
  const isFromHere = (price: number | null) =>
    lines.some((line) => line.material_id === id && line.unit_cost === price);
  const earlier = others.filter((line) => line.material_id === id);
  const [latest] = earlier;
  const statements: BatchStatement[] = [];
  if (isFromHere(outletCost)) {
    const before = earlier.find((line) => line.is_here);
    statements.push({
      statement: 'UPDATE outlet_stocks SET cost = ?, is_dirty = 1 WHERE outlet_id = ? AND material_id = ?',
      values: [before?.unit_cost ?? null, outletId, id],
    });
  }
  if (latest && isFromHere(cost)) {
    statements.push(updateRow('inventory_materials', id, { cost: latest.unit_cost }));
  }
  return { statements, keepsPrice: !latest && isFromHere(cost) };
}
