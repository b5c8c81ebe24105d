import { logAction } from '@/db/audit';
import { query, type BatchStatement } from '@/db/database';
import { updateRow } from '@/db/statements';
import type { CartLine } from '@/lib/order/cart-line';
import { subtractQty, toMilli } from '@/lib/money/quantity';
import type { Approval } from '@/lib/people/approval';
import { canCancelOrders } from '@/lib/people/hak-akses';
import type { StaffActor } from '@/lib/people/kebijakan-staf';
import { nowIso } from '@/lib/time';
import { newPortionId } from '@/lib/order/portion-id';
import { asSeen, type SeenBill } from './seen-dishes';
import { ownApproval } from '@/services/accounts/rights/approval';
import { cancellingItemsNeedsPin, type CancellationFacts } from '@/services/accounts/rights/order-approval';
import { PESAN_PERSETUJUAN_TIDAK_SAH, may } from '@/services/accounts/rights/person';
import { PerluPembatalanBarang, type CancelledLine } from '@/services/order/ground/refusals';
import type { DivisibleBill, StoredLine } from '@/services/order/ground/stored-bill';
import {
  ALASAN_HADIAH_BERKURANG,
  ALASAN_HADIAH_DIBATALKAN,
  ALASAN_HADIAH_DITARIK,
  isRestorableGiftLine,
} from '@/services/order/price/withdrawn-gifts';

const RANDOM_UUID_SQL = `lower(hex(randomblob(4)) || '-' || hex(randomblob(2)) || '-4' || substr(hex(randomblob(2)), 2)
  || '-a' || substr(hex(randomblob(2)), 2) || '-' || hex(randomblob(6)))`;

/** Why saved lines are taken off the bill, and who allowed it. */
export interface ItemCancellation {
  alasan: string;
  approvedBy?: Approval | null;
}

export interface LineCancellationPlan {
  /** The bill's lines, and the withdrawn gifts that the cart brings back. */
  tersimpan: StoredLine[];
  dibatalkan: (CancelledLine & { penuh: boolean })[];
  hadiahHilang: { id: string; diproses: boolean }[];
  hadiahBerkurang: { id: string; quantity: number }[];
  hadiahDipulihkan: string[];
}

/** What one save of the cart takes off the bill or gives back to it. */
export function planLineCancellations(
  rows: readonly StoredLine[],
  cart: readonly CartLine[],
  /** Called off by the kitchen: its guest reads why, though it was a gift. */
  refusedLine?: string,
): LineCancellationPlan {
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
    const diproses = row.status !== 'pending';
    const line = inCart.get(id);
    const isGift = row.added_by_promo !== null && id !== refusedLine;
    if (!line && isGift) {
      plan.hadiahHilang.push({ id, diproses });
    } else if (!line) {
      plan.dibatalkan.push({ id, name, quantity: row.quantity, satuan, penuh: true });
    } else if (toMilli(line.quantity) < toMilli(row.quantity)) {
      const quantity = subtractQty(row.quantity, line.quantity);
      if (!isGift) plan.dibatalkan.push({ id, name, quantity, satuan, penuh: false });
      else if (diproses) plan.hadiahBerkurang.push({ id, quantity });
    }
  }
  return plan;
}

/** What the cart takes off the saved bill, for whoever is about to leave it. */
export async function barangTersimpanYangDikurangi(
  orderId: string,
  cart: SeenBill & { items: readonly CartLine[] },
): Promise<CancelledLine[]> {
  const lines = await query<StoredLine>('SELECT * FROM order_items WHERE order_id = ? ORDER BY rowid', [
    orderId,
  ]);
  return planLineCancellations(asSeen({ lines }, cart).lines, cart.items).dibatalkan;
}

/** Before anything is done for the bill: taking saved dishes off it needs a reason. */
export async function assertNothingTakenOff(
  ...[orderId, cart]: Parameters<typeof barangTersimpanYangDikurangi>
): Promise<void> {
  const lines = await barangTersimpanYangDikurangi(orderId, cart);
  if (lines.length > 0) throw new PerluPembatalanBarang(lines);
}

/** Who takes something off, and who may have allowed it. */
export interface ItemCancellationRights extends CancellationFacts {
  approver: StaffActor | null;
}

/** The reason under which the lines are cancelled, or a refusal. */
export function resolveItemCancellation(
  rights: ItemCancellationRights,
  pembatalan: ItemCancellation | null,
  lines: readonly CancelledLine[],
): string {
  if (!pembatalan) {
    throw new PerluPembatalanBarang(
      lines.map(({ id, name, quantity, satuan }) => ({ id, name, quantity, satuan })),
    );
  }
  const alasan = pembatalan.alasan.trim();
  if (alasan.length < 3) throw new Error('Isi alasan pembatalan barang.');
  // What an earlier shift left has a refusal of its own.
  if (!cancellingItemsNeedsPin({ ...rights, isInherited: false })) return alasan;
  if (!pembatalan.approvedBy) throw new Error('Pembatalan barang memerlukan persetujuan manager.');
  if (!may(rights.approver, canCancelOrders)) throw new Error(PESAN_PERSETUJUAN_TIDAK_SAH);
  return alasan;
}

export interface CancellationStatements {
  statements: BatchStatement[];
  alasan: string | null;
}

/** A cancelled quantity always stands in a row of its own, with its reason and the kitchen's progress. */
export function cancellationStatements(
  { order: { id: orderId }, lines, portions }: Pick<DivisibleBill, 'order' | 'lines' | 'portions'>,
  plan: LineCancellationPlan,
  rights: ItemCancellationRights,
  pembatalan: ItemCancellation | null,
): CancellationStatements {
  const { dibatalkan } = plan;
  const copyId = (id: string) =>
    newPortionId(
      lines.find((line) => line.id === id)!,
      portions,
    );
  const alasan = dibatalkan.length > 0 ? resolveItemCancellation(rights, pembatalan, dibatalkan) : null;
  return {
    alasan,
    statements: [
      ...(dibatalkan.length > 0 ? inheritedApprovalStamp(orderId, rights, pembatalan) : []),
      ...plan.hadiahDipulihkan.map((id) => ({
        statement:
          'UPDATE order_items SET cancelled = 0, cancel_reason = NULL, is_dirty = 1 WHERE id = ? AND cancelled = 1',
        values: [id],
      })),
      // None just vanishes: the server may be receiving it at this moment, and would bring it back.
      ...plan.hadiahHilang.map(({ id, diproses }) =>
        cancelLineStatement(id, diproses ? ALASAN_HADIAH_DIBATALKAN : ALASAN_HADIAH_DITARIK),
      ),
      ...plan.hadiahBerkurang.map(({ id, quantity }) =>
        cancelledCopyStatement(id, copyId(id), quantity, ALASAN_HADIAH_BERKURANG, true),
      ),
      ...dibatalkan.flatMap(({ id, quantity, penuh }) =>
        penuh
          ? [cancelLineStatement(id, alasan ?? '')]
          : cancelledPartStatements(id, copyId(id), quantity, alasan ?? ''),
      ),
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
function inheritedApprovalStamp(
  orderId: string,
  { person, approver, isInherited }: ItemCancellationRights,
  pembatalan: ItemCancellation | null,
): BatchStatement[] {
  if (!isInherited) return [];
  const own = ownApproval(person, canCancelOrders);
  if (!own && !may(approver, canCancelOrders)) {
    throw new Error(
      'Barang pada pesanan dari shift sebelumnya hanya bisa dibatalkan dengan persetujuan owner atau manajer.',
    );
  }
  return [
    updateRow('orders', orderId, {
      batal_disetujui_oleh: pembatalan?.approvedBy ?? own,
      batal_disetujui_pada: nowIso(),
    }),
  ];
}

function cancelledPartStatements(
  id: string,
  copyId: string,
  quantity: number,
  alasan: string,
): BatchStatement[] {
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
