import { getFirst, query, runBatch, type BatchStatement, type Query } from '@/db/database';
import { readOrderNumber } from '@/db/order-number';
import { GAME_TABLE_SQL, SERVED_AT_SQL, UNDONE_STATUS_SQL, UNPAID_STATUS_SQL } from '@/db/order-status';
import { familySql, inFamilySql } from '@/db/families';
import type { Tables } from '@/db/rows';
import { formatQtyTimes } from '@/lib/money/quantity';
import { movedNote, TO_GAME } from '@/lib/order/bill-notes';
import { dishName } from '@/lib/order/dish-name';
import type { KitchenDestination } from '@/lib/printer-roles';
import { nowIso } from '@/lib/time';
import { renderKitchenInfoTicket } from '@/printing/kitchen-ticket';
import { couponPageToEscPos } from '@/printing/styled-line';
import { cutsPaper, paperWidth } from '@/printing/printer-configs';
import { printDocuments } from '@/printing/transport';
import { guestsAtSql, namesOrderSql, TAKEN_SQL } from './guests-place';
import { listKitchenPrinters } from './kitchen-plan';
import { afterPrintsOf, printEach, type KitchenPrintResult } from './kitchen-print.service';

/**
 * Whether the kitchen believes the guests of the order `o` elsewhere. Who took their money at their old table hadn't heard
 * that they were led to another one.
 */
export const HAS_MOVED_SQL = `(kot_nota.meja <> ${SERVED_AT_SQL}
  AND NOT o.${UNDONE_STATUS_SQL}
  AND (o.${UNPAID_STATUS_SQL} OR kot_nota.meja_sebelum IS NOT ${SERVED_AT_SQL}))`;

/** Dishes go to another bill by an order of their own, which a game's keeps. This finds the one that they were on. */
const OLD_BILL_SQL = `orders AS semula ON semula.outlet_id IS asal.outlet_id
  AND ${namesOrderSql(`REPLACE(asal.notes, '${TO_GAME}', '')`, movedNote(''), 'semula')}`;
const OLD_PLACE_SQL = `(SELECT ${SERVED_AT_SQL} FROM orders AS o WHERE o.id = semula.id)`;

/** Whether dishes have gone elsewhere by the order `o`, to another bill or a game's. */
export const IS_PASSAGE_SQL = `(o.notes LIKE '${movedNote('%')}'
  AND (o.status = 'cancelled' OR o.notes LIKE '%${TO_GAME}'))`;

/** Those of which the kitchen hasn't heard. Where dishes have gone it hears once, whatever their guests do then. */
const JOINED_SQL = `SELECT asal.id, o.id AS taker, semula.id AS dishesFrom
  FROM json_each(?1) AS dicari CROSS JOIN ${TAKEN_SQL} AND asal.id = dicari.value
    JOIN kot_nota ON kot_nota.order_id = asal.id LEFT JOIN ${OLD_BILL_SQL}
  WHERE kot_nota.meja <> ${SERVED_AT_SQL} AND (semula.id IS NULL OR meja_sebelum IS NULL)
  UNION ALL
  SELECT asal.id, o.id, semula.id
  FROM json_each(?1) AS dicari CROSS JOIN orders AS asal ON asal.id = dicari.value
    JOIN orders AS o ON o.id = asal.id JOIN kot_nota ON kot_nota.order_id = o.id JOIN ${OLD_BILL_SQL}
  WHERE NOT o.${UNDONE_STATUS_SQL} AND meja_sebelum IS NULL
    AND kot_nota.meja = ${OLD_PLACE_SQL} AND kot_nota.meja <> ${SERVED_AT_SQL}`;

/** From now on the kitchen counts as knowing where the guests of the order sit. */
export function placeToldStatement(orderId: string): BatchStatement {
  return {
    statement: `UPDATE kot_nota SET meja_sebelum = meja, meja = ${guestsAtSql('order_id')} WHERE order_id = ?`,
    values: [orderId],
  };
}

export const countAsTold = (orderId: string) => runBatch([placeToldStatement(orderId)]);

/**
 * Others have moved dishes to another bill by this order. The kitchen believes them where they were, unless their paper
 * has yet to come out.
 */
export function dishesMovedStatement(orderId: string): BatchStatement {
  return {
    statement: `INSERT OR IGNORE INTO kot_nota (order_id, dibuat, meja)
      SELECT asal.id, ?, ${OLD_PLACE_SQL}
      FROM orders AS asal JOIN ${OLD_BILL_SQL} WHERE asal.id = ? AND EXISTS (
        SELECT 1 FROM order_items AS baris JOIN order_items AS kini ON ${inFamilySql('kini.id', familySql('baris.id'))}
          AND kini.order_id <> semula.id AND (kini.order_id <> asal.id OR asal.status <> 'cancelled')
          JOIN kot_tercetak ON order_item_id = kini.id
        WHERE baris.order_id = asal.id AND (qty >= kini.quantity OR dikirim IS NOT NULL))`,
    values: [nowIso(), orderId],
  };
}

export async function findJoinedTables(orderIds: readonly string[], read: Query): Promise<string[]> {
  const rows = await read<{ id: string }>(JOINED_SQL, [JSON.stringify(orderIds)]);
  return rows.map(({ id }) => id);
}

/** Tells the kitchen where the guests of an order are now, if it still believes them elsewhere. */
export async function printWhereGuestsSit(orderId: string): Promise<KitchenPrintResult> {
  const joined = await getFirst<{ taker: string; dishesFrom: string | null }>(JOINED_SQL, [
    JSON.stringify([orderId]),
  ]);
  if (!joined) return printTableMove(orderId);
  const { taker, dishesFrom } = joined;
  return dishesFrom
    ? printMovedDishesNotice(orderId, dishesFrom, taker)
    : printMergedOrderNotice(orderId, taker);
}

/** Tells the kitchen where the guests sit now, if it still believes them elsewhere. */
export async function printTableMove(orderId: string): Promise<KitchenPrintResult> {
  const place = await getFirst<{ told: string | null; now: string }>(
    `SELECT kot_nota.meja AS told, ${SERVED_AT_SQL} AS now FROM kot_nota
     JOIN orders AS o ON o.id = kot_nota.order_id WHERE order_id = ? AND NOT o.${UNDONE_STATUS_SQL}
       AND (kot_nota.meja IS NULL OR ${HAS_MOVED_SQL})`,
    [orderId],
  );
  if (!place) return { status: 'tidak-ada' };
  // Told once: when it doesn't print, people are asked to say it.
  await countAsTold(orderId);
  if (place.told === null) return { status: 'tidak-ada' };
  return printTableMoveNotice(orderId, place.told || null, place.now || null);
}

export async function printTableMoveNotice(
  orderId: string,
  oldTableId: string | null,
  newTableId: string | null,
): Promise<KitchenPrintResult> {
  const [from, to] = await Promise.all([oldTableId, newTableId].map(placeName));
  return printTableNotice(orderId, 'PINDAH MEJA', [`${from} -> ${to}`]);
}

/** Dishes that left their bill for a game's are brought to its players. Those paid apart stay at their table. */
export async function printDividedNotice(sourceId: string, newId: string): Promise<KitchenPrintResult> {
  const isForGame = await getFirst(
    `SELECT 1 FROM orders AS o WHERE id = ? AND ${GAME_TABLE_SQL} IS NOT NULL`,
    [newId],
  );
  return isForGame ? printMovedDishesNotice(newId, sourceId, newId) : { status: 'tidak-ada' };
}

/** Tells the kitchen which dishes of one order go to another now. They went there by an order of their own. */
export async function printMovedDishesNotice(
  partId: string,
  sourceId: string,
  targetId: string,
): Promise<KitchenPrintResult> {
  await countAsTold(partId);
  const [source, target, dishes] = await Promise.all([
    readPlace(sourceId),
    readPlace(targetId),
    query<Pick<Tables['order_items'], 'name' | 'variant_name' | 'quantity' | 'satuan'>>(
      'SELECT name, variant_name, quantity, satuan FROM order_items WHERE order_id = ? ORDER BY rowid',
      [partId],
    ),
  ]);
  return printTableNotice(targetId, 'PINDAH PESANAN', [
    ...dishes.map((dish) => `${formatQtyTimes(dish.quantity, dish.satuan)} ${dishName(dish)}`),
    `dari #${source?.nomor ?? ''} (${await placeName(source?.tempat)})`,
    `ke ${await placeName(target?.tempat)}`,
  ]);
}

/** Tells the kitchen whose dishes go to another table's order now. */
export async function printMergedOrderNotice(
  mergedOrderId: string,
  targetOrderId: string,
): Promise<KitchenPrintResult> {
  const merged = await readPlace(mergedOrderId);
  // Told once, like a move.
  await countAsTold(mergedOrderId);
  return printTableMergeNotice(targetOrderId, merged?.nomor ?? '', merged?.meja ?? null);
}

export async function printTableMergeNotice(
  targetOrderId: string,
  mergedNumber: string,
  mergedTable: string | null,
): Promise<KitchenPrintResult> {
  const target = await readPlace(targetOrderId);
  return printTableNotice(targetOrderId, 'GABUNG MEJA', [
    `#${mergedNumber} (Meja ${mergedTable || '-'})`,
    `digabung ke ${await placeName(target?.tempat)}`,
  ]);
}

/** Goes to the stations that know the order, after whatever they are still being told of it. */
export function printTableNotice(
  orderId: string,
  title: string,
  infoLines: readonly string[],
): Promise<KitchenPrintResult> {
  return afterPrintsOf(orderId, async () => {
    const [printers, number, told] = await Promise.all([
      listKitchenPrinters(),
      readOrderNumber(orderId),
      query<{ tujuan: KitchenDestination }>(
        'SELECT DISTINCT tujuan FROM kot_tercetak WHERE order_id = ? AND (qty > 0 OR dikirim IS NOT NULL)',
        [orderId],
      ),
    ]);
    if (printers.length === 0) return { status: 'tanpa-printer' };
    const informed = printers.filter((printer) => told.some(({ tujuan }) => tujuan === printer.tujuan));
    return printEach(
      informed.map(({ tujuan, cfg }) => ({
        tujuan,
        print: () => {
          const about = [title, number, infoLines, new Date(), paperWidth(cfg)] as const;
          const lines = renderKitchenInfoTicket(tujuan, ...about);
          return printDocuments(cfg, [couponPageToEscPos(lines, cutsPaper(cfg))]);
        },
      })),
    );
  });
}

function readPlace(orderId: string): Promise<{ nomor: string; meja: string | null; tempat: string } | null> {
  return getFirst(
    `SELECT local_order_number AS nomor, table_number AS meja, ${SERVED_AT_SQL} AS tempat FROM orders AS o
     LEFT JOIN dining_tables ON dining_tables.id = o.table_id WHERE o.id = ?`,
    [orderId],
  );
}

async function placeName(place: string | null = null): Promise<string> {
  const [, gameTable] = place?.split('arena:') ?? [];
  if (gameTable) return gameTable;
  const table = await getFirst<{ table_number: string }>(
    'SELECT table_number FROM dining_tables WHERE id = ?',
    [place],
  );
  return `Meja ${table?.table_number || '-'}`;
}
