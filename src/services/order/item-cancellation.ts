import { logAction } from '@/db/audit';
import { query, type BatchStatement } from '@/db/database';
import type { Tables } from '@/db/rows';
import type { CartLine } from '@/lib/order/cart-line';
import { subtractQty, toMilli } from '@/lib/money/quantity';
import type { Approval } from '@/lib/people/approval';
import { canCancelOrders } from '@/lib/people/hak-akses';
import { newId } from '@/lib/uuid';
import { ownApproval } from '@/services/accounts/rights/approval';
import {
  notaWarisan,
  orderOutletId,
  pembatalanBarangPerluPin,
} from '@/services/accounts/rights/order-approval';
import { PESAN_PERSETUJUAN_TIDAK_SAH, canApprove, muatPelakuStaf } from '@/services/accounts/rights/person';
import {
  ALASAN_HADIAH_BERKURANG,
  ALASAN_HADIAH_DIBATALKAN,
  ALASAN_HADIAH_DITARIK,
  isRestorableGiftLine,
} from './withdrawn-gifts';

const RANDOM_UUID_SQL = `lower(hex(randomblob(4)) || '-' || hex(randomblob(2)) || '-4' || substr(hex(randomblob(2)), 2)
  || '-a' || substr(hex(randomblob(2)), 2) || '-' || hex(randomblob(6)))`;

/** Why saved lines are taken off the bill, and who allowed it. */
export interface ItemCancellation {
  alasan: string;
  approvedBy?: Approval | null;
}

export interface CancelledLine {
  id: string;
  name: string;
  quantity: number;
}

/** Saved lines were reduced without a reason; the screen asks for one. */
export class PerluPembatalanBarang extends Error {
  override readonly name = 'PerluPembatalanBarang';

  constructor(readonly barang: readonly CancelledLine[]) {
    super('Barang yang sudah tersimpan di nota hanya bisa dikurangi dengan alasan pembatalan.');
  }
}

export type StoredLine = Tables['order_items'];

export interface LineCancellationPlan {
  /** The bill's lines, and the withdrawn gifts that the cart brings back. */
  tersimpan: StoredLine[];
  dibatalkan: (CancelledLine & { satuan: string | null; penuh: boolean })[];
  hadiahHilang: { id: string; diproses: boolean; dikenalPusat: boolean }[];
  hadiahBerkurang: { id: string; quantity: number }[];
  hadiahDipulihkan: string[];
}

/** What one save of the cart takes off the bill or gives back to it. */
export async function planLineCancellations(
  orderId: string,
  cart: readonly CartLine[],
): Promise<LineCancellationPlan> {
  const rows = await query<StoredLine>('SELECT * FROM order_items WHERE order_id = ? ORDER BY rowid', [
    orderId,
  ]);
  const inCart = new Map(cart.map((line) => [line.line_id, line]));
  const restored = findRestorablePromoGifts(rows, inCart);
  const plan: LineCancellationPlan = {
    tersimpan: [...rows.filter((row) => row.cancelled !== 1), ...restored],
    dibatalkan: [],
    hadiahHilang: [],
    hadiahBerkurang: [],
    hadiahDipulihkan: restored.map(({ id }) => id),
  };
  for (const row of plan.tersimpan) {
    const { id, name, satuan } = row;
    const diproses = (row.status ?? 'pending') !== 'pending';
    const line = inCart.get(id);
    if (!line && row.added_by_promo) {
      plan.hadiahHilang.push({ id, diproses, dikenalPusat: row.synced_at !== null });
    } else if (!line) {
      plan.dibatalkan.push({ id, name, quantity: row.quantity, satuan, penuh: true });
    } else if (toMilli(line.quantity) < toMilli(row.quantity)) {
      const quantity = subtractQty(row.quantity, line.quantity);
      if (!row.added_by_promo) plan.dibatalkan.push({ id, name, quantity, satuan, penuh: false });
      else if (diproses) plan.hadiahBerkurang.push({ id, quantity });
    }
  }
  return plan;
}

/** What the cart takes off the saved bill, for the dialog that asks why. */
export async function barangTersimpanYangDikurangi(
  orderId: string,
  cart: readonly CartLine[],
): Promise<(CancelledLine & { satuan: string | null })[]> {
  const { dibatalkan } = await planLineCancellations(orderId, cart);
  return dibatalkan.map(({ id, name, quantity, satuan }) => ({ id, name, quantity, satuan }));
}

/** The reason under which the lines are cancelled, or a refusal. */
export async function resolveItemCancellation(
  userId: string,
  pembatalan: ItemCancellation | null,
  lines: readonly CancelledLine[],
  outletId: string | null,
): Promise<string> {
  if (!pembatalan) {
    throw new PerluPembatalanBarang(lines.map(({ id, name, quantity }) => ({ id, name, quantity })));
  }
  const alasan = pembatalan.alasan.trim();
  if (alasan.length < 3) throw new Error('Isi alasan pembatalan barang.');
  if (!(await pembatalanBarangPerluPin(userId, outletId))) return alasan;
  if (!pembatalan.approvedBy) throw new Error('Pembatalan barang memerlukan persetujuan manager.');
  if (!(await canApprove(pembatalan.approvedBy, 'can_cancel_order'))) {
    throw new Error(PESAN_PERSETUJUAN_TIDAK_SAH);
  }
  return alasan;
}

export interface CancellationStatements {
  statements: BatchStatement[];
  alasan: string | null;
}

/** A cancelled quantity always stands in a row of its own, with its reason and the kitchen's progress. */
export async function cancellationStatements(
  orderId: string,
  userId: string,
  plan: LineCancellationPlan,
  pembatalan: ItemCancellation | null,
  now: string,
): Promise<CancellationStatements> {
  const { dibatalkan } = plan;
  const alasan =
    dibatalkan.length > 0
      ? await resolveItemCancellation(userId, pembatalan, dibatalkan, await orderOutletId(orderId))
      : null;
  const stamp = dibatalkan.length > 0 ? await inheritedApprovalStamp(orderId, userId, pembatalan, now) : [];
  return {
    alasan,
    statements: [
      ...stamp,
      ...plan.hadiahDipulihkan.map((id) => ({
        statement:
          'UPDATE order_items SET cancelled = 0, cancel_reason = NULL, is_dirty = 1 WHERE id = ? AND cancelled = 1',
        values: [id],
      })),
      ...plan.hadiahHilang.flatMap(lostGiftStatements),
      ...plan.hadiahBerkurang.map(({ id, quantity }) =>
        cancelledCopyStatement(id, newId(), quantity, ALASAN_HADIAH_BERKURANG, true),
      ),
      ...dibatalkan.flatMap((line) => cancelledLineStatements(line, alasan ?? '')),
    ],
  };
}

export function logItemCancellation(
  orderId: string,
  userId: string,
  cancelled: { dibatalkan: readonly CancelledLine[]; alasan: string | null },
  pembatalan: ItemCancellation | null,
): void {
  if (cancelled.dibatalkan.length === 0) return;
  const approvedBy = pembatalan?.approvedBy ?? null;
  void logAction({
    category: 'order',
    action: 'item_cancel',
    userId,
    targetType: 'order',
    targetId: orderId,
    approvedBy,
    detail: {
      barang: cancelled.dibatalkan.map(({ id, name, quantity }) => ({ id, name, quantity })),
      alasan: cancelled.alasan,
      approvedBy,
    },
  });
}

function findRestorablePromoGifts(
  rows: readonly StoredLine[],
  inCart: ReadonlyMap<string, CartLine>,
): StoredLine[] {
  return rows.filter((row) => {
    const line = inCart.get(row.id);
    return line !== undefined && isRestorableGiftLine(row, line);
  });
}

/** What an earlier shift left is taken off only by a superior, whose name goes with the bill. */
async function inheritedApprovalStamp(
  orderId: string,
  userId: string,
  pembatalan: ItemCancellation | null,
  now: string,
): Promise<BatchStatement[]> {
  if (!(await notaWarisan(orderId))) return [];
  const approvedBy = pembatalan?.approvedBy ?? null;
  const own = ownApproval(await muatPelakuStaf(userId), canCancelOrders);
  if (!own && !(await canApprove(approvedBy, 'can_cancel_order'))) {
    throw new Error(
      'Barang pada pesanan dari shift sebelumnya hanya bisa dibatalkan dengan persetujuan owner atau manajer.',
    );
  }
  return [
    {
      statement:
        'UPDATE orders SET batal_disetujui_oleh = ?, batal_disetujui_pada = ?, is_dirty = 1 WHERE id = ?',
      values: [approvedBy ?? own, now, orderId],
    },
  ];
}

/** Only a gift that neither the kitchen nor the server has seen may vanish. */
function lostGiftStatements(gift: LineCancellationPlan['hadiahHilang'][number]): BatchStatement[] {
  if (gift.diproses || gift.dikenalPusat) {
    const alasan = gift.diproses ? ALASAN_HADIAH_DIBATALKAN : ALASAN_HADIAH_DITARIK;
    return [cancelLineStatement(gift.id, alasan)];
  }
  return [
    { statement: 'DELETE FROM order_item_modifiers WHERE order_item_id = ?', values: [gift.id] },
    { statement: 'DELETE FROM order_items WHERE id = ?', values: [gift.id] },
  ];
}

function cancelledLineStatements(
  { id, quantity, penuh }: LineCancellationPlan['dibatalkan'][number],
  alasan: string,
): BatchStatement[] {
  if (penuh) return [cancelLineStatement(id, alasan)];
  const copyId = newId();
  return [
    cancelledCopyStatement(id, copyId, quantity, alasan, false),
    {
      statement: `INSERT INTO order_item_modifiers (id, order_item_id, modifier_id, option_id, option_name, price)
        SELECT ${RANDOM_UUID_SQL}, ?, modifier_id, option_id, option_name, price
        FROM order_item_modifiers WHERE order_item_id = ? ORDER BY rowid`,
      values: [copyId, id],
    },
  ];
}

function cancelLineStatement(id: string, alasan: string): BatchStatement {
  return {
    statement: 'UPDATE order_items SET cancelled = 1, cancel_reason = ?, is_dirty = 1 WHERE id = ?',
    values: [alasan, id],
  };
}

function cancelledCopyStatement(
  id: string,
  copyId: string,
  quantity: number,
  alasan: string,
  keepsPromotion: boolean,
): BatchStatement {
  return {
    statement: `INSERT INTO order_items (id, order_id, menu_item_id, variant_id, name, variant_name, unit_price,
        quantity, subtotal, discount_amount, notes, status, cancelled, cancel_reason, hpp_snapshot, is_taxable,
        is_service_charged, ready_at, added_by_promo, teknisi_id, satuan, created_at, is_dirty)
      SELECT ?, order_id, menu_item_id, variant_id, name, variant_name, unit_price,
        ?, (CAST(unit_price AS INTEGER) * CAST(? AS INTEGER) + 500) / 1000, 0, notes, status, 1, ?, hpp_snapshot, is_taxable,
        is_service_charged, ready_at, ${keepsPromotion ? 'added_by_promo' : 'NULL'}, teknisi_id, satuan, created_at, 1
      FROM order_items WHERE id = ?`,
    values: [copyId, quantity, toMilli(quantity), alasan, id],
  };
}
