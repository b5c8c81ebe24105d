import { logAction } from '@/db/audit';
import { bacaSerentak, query } from '@/db/database';
import { marks } from '@/db/statements';
import { committed } from '@/lib/committed';
import { coversWholeBill, type SplitChoice } from '@/lib/money/bill-split';
import { movedNote } from '@/lib/order/bill-notes';
import type { OpenBillCard } from '@/lib/order/open-bill';
import { mayMergeOrder, notaUntukDisatukan, readUnpaidOrders } from './bill-orders';
import { assertBillsUnpaid, assertDishesUnpaid } from './central-check';
import { mergeOpenOrders } from './merge-orders';
import { tellDivided } from './split-bill';
import { bacaBarisPisah } from './split-lines';
import { holdOrder } from './take-over';

/** A bill that is to join another, or some of its dishes. */
export interface BillMergeChoice {
  kartu: OpenBillCard;
  cara: 'semua' | 'sebagian';
  /** The order that the dishes were chosen from: what remained of the bill's orders. */
  asalId: string | null;
  pilihan: readonly SplitChoice[];
}

/** An order whose dishes went elsewhere. */
export interface MergedOrder {
  id: string;
  local_order_number: string;
  table_id: string | null;
}

const PESAN_TUJUAN_TUTUP = 'Bill tujuan sudah dibayar atau dibatalkan. Muat ulang daftarnya.';
const PESAN_WARISAN = 'Pesanan dari shift sebelumnya tidak bisa digabung. Selesaikan pembayarannya dulu.';

/** The orders that a choice is about, as far as they're still unpaid. */
export async function openOrdersOfChoice({ asalId, kartu }: BillMergeChoice): Promise<string[]> {
  const ids = [...new Set([asalId, ...kartu.orderIds])].filter((id): id is string => Boolean(id));
  const open = new Set((await readOrders(ids)).map(({ id }) => id));
  return ids.filter((id) => open.has(id));
}

/** Merges whole orders into another, which the other orders of its own bill join with them. */
export async function gabungBillSemua(
  targetId: string,
  orderIds: readonly string[],
  userId: string,
  own: readonly string[] = [],
): Promise<MergedOrder[]> {
  await assertMergeTarget(targetId);
  for (const id of own) await holdOrder(id);
  const ids = orderIds.filter((id) => id !== targetId && !own.includes(id));
  const open = (await readOrders(ids)).map(({ id }) => id);
  for (const id of open) await holdOrder(id);
  await assertBillsUnpaid([targetId, ...own, ...open]);
  // Read anew: both may have brought its latest version.
  const found = new Map((await readOrders(ids)).map((order) => [order.id, order]));
  const orders = ids.flatMap((id) => found.get(id) ?? []);
  const refused = orders.find((order) => !mayMergeOrder(order));
  if (refused) {
    throw new Error(
      `Nota ${refused.local_order_number} dari shift sebelumnya, terkunci atau punya DP, jadi tidak bisa digabung. Bayar nota itu sendiri.`,
    );
  }
  if (orders.length === 0) {
    throw new Error('Bill itu sudah dibayar atau sudah digabung. Muat ulang daftarnya.');
  }
  await mergeOpenOrders(targetId, [...own, ...orders.map(({ id }) => id)], { takesTableOf: own });
  if (own.length > 0) committed({ kind: 'merged', orderId: targetId, userId });
  for (const { id } of orders) committed({ kind: 'merged', orderId: id, otherOrderId: targetId, userId });
  const merged = orders.map(({ id, local_order_number, table_id }) => ({ id, local_order_number, table_id }));
  logMerge(targetId, userId, {
    asal: merged.map(({ local_order_number }) => local_order_number).join(', '),
    jumlah_nota: merged.length,
  });
  return merged;
}

/** Moves the chosen dishes into another order. */
export async function gabungBillSebagian(
  targetId: string,
  sourceId: string,
  choices: readonly SplitChoice[],
  userId: string,
  own: readonly string[] = [],
): Promise<MergedOrder> {
  await assertMergeTarget(targetId);
  for (const id of [...own, sourceId]) await holdOrder(id);
  const [source] = await readOrders([sourceId]);
  if (source?.isInherited) {
    throw new Error('Pesanan dari shift sebelumnya tidak bisa digabung sebagian. Bayar nota itu sendiri.');
  }
  const moved = choices.filter(({ jumlah }) => jumlah > 0);
  const dishes = moved.map(({ id }) => id);
  await Promise.all([assertBillsUnpaid([targetId, ...own]), assertDishesUnpaid(sourceId, dishes)]);
  const keterangan = movedNote(source?.local_order_number ?? '');
  const part = { orderId: sourceId, choices: moved, userId, options: { keterangan } };
  const divided = (await mergeOpenOrders(targetId, own, { takesTableOf: own, part }))!;
  const { id, local_order_number } = divided.moved.order;
  tellDivided(divided, userId);
  if (own.length > 0) committed({ kind: 'merged', orderId: targetId, userId });
  committed({ kind: 'merged', orderId: id, otherOrderId: targetId, userId, dishesFrom: sourceId });
  logMerge(targetId, userId, { asal: source?.local_order_number, sebagian: true, baris: moved.length });
  return { id, local_order_number, table_id: null };
}

/** The whole bill or the chosen dishes, into another bill whose orders become one for it. */
export async function mergeIntoBill(
  target: Pick<OpenBillCard, 'orderIds'>,
  choice: BillMergeChoice,
  userId: string,
): Promise<MergedOrder[]> {
  const [first, ...own] = await notaUntukDisatukan(target.orderIds[0]!);
  if (!first) throw new Error(PESAN_TUJUAN_TUTUP);
  return mergeIntoOrder(
    first.id,
    choice,
    userId,
    own.map(({ id }) => id),
  );
}

/** The same into one certain order, which is being paid. */
export async function mergeIntoOrder(
  targetId: string,
  choice: BillMergeChoice,
  userId: string,
  own: readonly string[] = [],
): Promise<MergedOrder[]> {
  const part = await partOf(choice);
  if (part) return [await gabungBillSebagian(targetId, part.asalId, part.pilihan, userId, own)];
  return gabungBillSemua(targetId, await openOrdersOfChoice(choice), userId, own);
}

/** Which dishes of which order, where not all of it is meant: a bill can't be divided into all and nothing. */
export async function partOf({
  cara,
  asalId,
  pilihan,
}: BillMergeChoice): Promise<{ asalId: string; pilihan: SplitChoice[] } | null> {
  if (cara === 'semua') return null;
  const chosen = pilihan.filter(({ jumlah }) => jumlah > 0);
  if (!asalId || chosen.length === 0) throw new Error('Pilih menu yang digabung.');
  return coversWholeBill(await bacaBarisPisah(asalId), chosen) ? null : { asalId, pilihan: chosen };
}

export function readOrders(ids: readonly string[]) {
  return bacaSerentak((read) => readUnpaidOrders(read, `o.id IN (${marks(ids)})`, [...ids]));
}

async function assertMergeTarget(orderId: string): Promise<void> {
  await holdOrder(orderId);
  const [target] = await readUnpaidOrders(query, 'o.id = ?', [orderId]);
  if (!target) throw new Error(PESAN_TUJUAN_TUTUP);
  if (target.harga_terkunci === 1) {
    throw new Error(
      'Nota tujuan terkunci karena berasal dari pesanan dengan DP. Isinya tidak bisa ditambah.',
    );
  }
  if (target.isInherited) throw new Error(PESAN_WARISAN);
}

function logMerge(targetId: string, userId: string, detail: Record<string, unknown>): void {
  void logAction({
    category: 'order',
    action: 'order_merge',
    userId,
    targetType: 'order',
    targetId,
    detail,
  });
}
