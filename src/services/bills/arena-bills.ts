import { logAction } from '@/db/audit';
import { bacaSerentak, query, type Query } from '@/db/database';
import { DISPATCHED_SQL, IS_RENT_LINE_SQL, MADE_PORTIONS_SQL, UNPAID_STATUS_SQL } from '@/db/order-status';
import { marks, updateRow } from '@/db/statements';
import { committed } from '@/lib/committed';
import { groupBy } from '@/lib/group-by';
import { roundRupiah } from '@/lib/money/order-totals';
import { movedToGameNote } from '@/lib/order/bill-notes';
import { adoptOrderForKitchen } from '@/services/kitchen/adoption';
import { changeOrder } from '@/services/order/bill/change-order';
import { billsMadeItemsOnly } from '@/services/order/bill/amounts-due';
import { readUnpaidOrders, type BillOrder } from './bill-orders';
import { assertBillsUnpaid } from './central-check';
import {
  mergeIntoBill,
  openOrdersOfChoice,
  partOf,
  readOrders,
  type BillMergeChoice,
  type MergedOrder,
} from './merge-bills';
import { pisahNotaTerbuka } from './split-bill';
import { holdOrder } from './take-over';

/** What players eat and drink, on the bill of their game. */

const PESAN_BILL_TUTUP = 'Bill kafe itu sudah dibayar atau ditutup.';
const PESAN_CENTANG = 'Centang menu yang digabung ke bill Arena.';

/** Before a game is started for a bill: refuses one that couldn't join it. */
export async function periksaGabungKeArena(choice: BillMergeChoice): Promise<void> {
  const ids = await openOrdersOfChoice(choice);
  if (ids.length === 0) throw new Error(`${PESAN_BILL_TUTUP} Pilih bill lain.`);
  assertSomethingChosen(choice);
  for (const id of ids) await holdOrder(id);
  await assertBillsUnpaid(ids);
  for (const order of await readOrders(ids)) assertMayJoin(order, null);
}

/** The food's bill, whole or some dishes of it, joins the game's. Gives the orders that belong to it now. */
export async function gabungKeBillArena(
  sessionId: string,
  choice: BillMergeChoice,
  userId: string,
  unitName?: string,
): Promise<string[]> {
  assertSomethingChosen(choice);
  if (choice.asalId) await holdOrder(choice.asalId);
  const part = await partOf(choice);
  if (!part) return jadikanBillArena(sessionId, await openOrdersOfChoice(choice), userId, unitName);
  const [source] = await readOrders([part.asalId]);
  const { baruId } = await pisahNotaTerbuka(part.asalId, part.pilihan, userId, {
    bawaTagihan: true,
    arenaSesiId: sessionId,
    arenaMeja: unitName,
    keterangan: movedToGameNote(source?.local_order_number ?? ''),
  });
  logJoined(userId, baruId, {
    asal: source?.local_order_number,
    meja: unitName ?? '',
    sebagian: true,
    baris: part.pilihan.length,
  });
  return [baruId];
}

/** Whole orders become part of a game's bill, and stay orders of their own until that is paid. */
export async function jadikanBillArena(
  sessionId: string,
  orderIds: readonly string[],
  userId: string,
  unitName?: string,
): Promise<string[]> {
  if (orderIds.length === 0) throw new Error(PESAN_BILL_TUTUP);
  for (const id of orderIds) {
    await holdOrder(id);
    // The kitchen is to hear where they go from the table that it knows.
    await adoptOrderForKitchen(id).catch(() => undefined);
  }
  const numbers = await changeOrder(
    orderIds,
    (read) => readUnpaidOrders(read, `o.id IN (${marks(orderIds)})`, [...orderIds]),
    (orders) => {
      if (orders.length < orderIds.length) throw new Error(PESAN_BILL_TUTUP);
      for (const order of orders) assertMayJoin(order, sessionId);
      return {
        statements: orders
          .filter((order) => !order.arena_sesi_id)
          .map(({ id }) => updateRow('orders', id, { arena_sesi_id: sessionId, arena_meja: unitName })),
        result: orders.map(({ local_order_number }) => local_order_number),
      };
    },
  );
  for (const orderId of orderIds) committed({ kind: 'saved', orderId, userId });
  logJoined(userId, orderIds[0]!, { nota: numbers.join(', '), meja: unitName ?? '' });
  return [...orderIds];
}

/** Another bill, as a rule that of another game, joins this game's. */
export async function gabungArenaKeArena(
  sessionId: string,
  choice: BillMergeChoice,
  userId: string,
): Promise<MergedOrder[]> {
  const own = await readUnpaidOrders(query, 'o.arena_sesi_id = ?', [sessionId]);
  if (own.length === 0) {
    throw new Error(
      'Meja ini belum punya bill untuk menampung. Tambah pesanan meja ini dulu, atau gabungkan saat membayar lewat Gabung di layar bayar.',
    );
  }
  return mergeIntoBill({ orderIds: own.map(({ id }) => id) }, choice, userId);
}

export interface CafeSessionLine {
  id: string;
  order_id: string;
  name: string;
  variant_name: string | null;
  jumlah: number;
  nilai: number;
}

/** What a game's players have ordered, without what the table costs. */
export async function menuKafeSesi(sessionId: string, madeOnly: boolean): Promise<CafeSessionLine[]> {
  return (await readSessionLines(query, [sessionId], madeOnly)).get(sessionId) ?? [];
}

/** The same in numbers, for every game of the outlet that has any. */
export function ringkasKafePerSesi(outletId: string): Promise<Map<string, { menu: number; nilai: number }>> {
  return bacaSerentak(async (read) => {
    const sessions = await read<{ id: string }>(
      `SELECT DISTINCT arena_sesi_id AS id FROM orders
       WHERE outlet_id = ? AND arena_sesi_id <> '' AND ${UNPAID_STATUS_SQL}`,
      [outletId],
    );
    const madeOnly = await billsMadeItemsOnly(outletId, read);
    const ids = sessions.map(({ id }) => id);
    const lines = await readSessionLines(read, ids, madeOnly);
    return new Map(
      [...lines].map(([id, own]) => [
        id,
        { menu: own.length, nilai: own.reduce((sum, { nilai }) => sum + nilai, 0) },
      ]),
    );
  });
}

async function readSessionLines(
  read: Query,
  sessionIds: readonly string[],
  madeOnly: boolean,
): Promise<Map<string, CafeSessionLine[]>> {
  type Row = Omit<CafeSessionLine, 'jumlah' | 'nilai'> & Record<'quantity' | 'porsi' | 'neto', number>;
  const rows = await read<Row & { sesi: string }>(
    `SELECT oi.id, oi.order_id, oi.name, oi.variant_name, oi.quantity, ${MADE_PORTIONS_SQL} AS porsi,
       oi.subtotal - oi.discount_amount AS neto, o.arena_sesi_id AS sesi
     FROM orders AS o JOIN order_items AS oi ON oi.order_id = o.id
     WHERE o.arena_sesi_id IN (${marks(sessionIds)}) AND o.${UNPAID_STATUS_SQL} AND oi.cancelled = 0
       AND NOT ${IS_RENT_LINE_SQL}
     ORDER BY datetime(${DISPATCHED_SQL}), oi.rowid`,
    sessionIds,
  );
  const charged = rows.flatMap(({ quantity, porsi, neto, ...line }) => {
    const jumlah = madeOnly ? porsi : quantity;
    if (jumlah <= 0) return [];
    return [{ ...line, jumlah, nilai: jumlah >= quantity ? neto : roundRupiah((neto * jumlah) / quantity) }];
  });
  return groupBy(charged, ({ sesi }) => sesi);
}

function assertSomethingChosen({ cara, asalId, pilihan }: BillMergeChoice): void {
  const isChosen = asalId && pilihan.some(({ jumlah }) => jumlah > 0);
  if (cara === 'sebagian' && !isChosen) throw new Error(PESAN_CENTANG);
}

function assertMayJoin(order: BillOrder, sessionId: string | null): void {
  if (order.arena_sesi_id && order.arena_sesi_id !== sessionId) {
    throw new Error('Bill itu sudah menjadi bill Arena meja lain.');
  }
  if (order.hasDeposit) {
    throw new Error('Bill dengan DP atau reservasi tidak bisa digabung ke bill Arena.');
  }
}

function logJoined(userId: string, orderId: string, detail: Record<string, unknown>): void {
  void logAction({
    category: 'order',
    action: 'bill_ke_arena',
    userId,
    targetType: 'order',
    targetId: orderId,
    detail,
  });
}
