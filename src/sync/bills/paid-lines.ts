import { query, runBatch } from '@/db/background';
import { isUnheardPayment } from '@/db/refused-rows';
import { deleteSettingStatement, readSetting, settingUpsertStatement } from '@/db/settings';
import { derivedId } from '@/lib/derived-id';
import { groupBy } from '@/lib/group-by';
import { textOf } from '@/lib/parse-object';
import { nowIso } from '@/lib/time';
import {
  copyLine,
  insertLineStatements,
  moveKitchenMarksStatement,
  type WholeLine,
} from '@/services/bills/copy-lines';
import { readStoredBill } from '@/services/order/ground/stored-bill';
import type { PulledTables } from '@/sync/ground/statement';
import { isSettled } from './bill-copy';
import { readToldBills } from './told-bills';

const KEY = 'baris_terbayar';

/** A line that is about to leave a payment, and what stands there in its place. */
interface PaidLine {
  line: string;
  copy: WholeLine;
}

/**
 * Two tablets have taken money for a bill, and the server has moved what its own payment didn't have to a bill of its
 * own. The payment here was for these dishes all the same: whoever gives it back or lets it count has to see them. To be
 * noted before the answer is written.
 */
export async function noteMovedPaidLines({ orders = [], order_items = [] }: PulledTables): Promise<void> {
  if (order_items.length === 0) return;
  const moved = await query<{ id: string; order_id: string }>(
    `SELECT baris.id, baris.order_id FROM json_each(?) AS tarikan
     CROSS JOIN order_items AS baris ON baris.id = tarikan.value ->> 0 AND baris.order_id <> tarikan.value ->> 1
     CROSS JOIN orders AS nota ON nota.id = baris.order_id WHERE baris.cancelled = 0 AND ${isUnheardPayment('nota')}`,
    [JSON.stringify(order_items.map(({ id, order_id }) => [textOf(id), textOf(order_id)]))],
  );
  if (moved.length === 0) return;
  const ofPayment = groupBy(moved, ({ order_id }) => order_id);
  const told = await readToldBills([...ofPayment.keys()], query);
  const paidThere = new Set(orders.filter(isSettled).map(({ id }) => id));
  const payments = [...ofPayment].filter(
    ([id]) => paidThere.has(id) || isSettled({ status: told.get(id)?.isi.status }),
  );
  const now = nowIso();
  const kept = await Promise.all(
    payments.map(async ([orderId, lines]) => {
      const ids = new Set(lines.map(({ id }) => id));
      const bill = await readStoredBill(query, orderId);
      return bill.lines
        .filter(({ id }) => ids.has(id))
        .map((line) => {
          const { quantity, subtotal } = line;
          // The kitchen makes it for the other bill.
          const made = { dibuat: quantity, diantar: quantity };
          // Of a family of its own: where the dish is still to be paid, this money doesn't count.
          const place = { id: derivedId(line.id, orderId), orderId, quantity, subtotal, made };
          const copy = copyLine(line, bill, place, now);
          return { line: line.id, copy: { ...copy, line: { ...copy.line, synced_at: now } } };
        });
    }),
  );
  if (kept.flat().length === 0) return;
  const lines = new Map([...(await readNoted()), ...kept.flat()].map((one) => [one.line, one]));
  await runBatch([settingUpsertStatement(KEY, JSON.stringify([...lines.values()]))]);
}

const readNoted = async () => JSON.parse((await readSetting(KEY, query)) ?? '[]') as PaidLine[];

/** Once the answer is written. */
export async function keepPaidLines(): Promise<void> {
  const lines = await readNoted();
  if (lines.length === 0) return;
  const stayed = await query<{ id: string }>(
    `SELECT baris.id FROM json_each(?) AS dicari
     CROSS JOIN order_items AS baris ON baris.id = dicari.value ->> 0 AND baris.order_id = dicari.value ->> 1`,
    [JSON.stringify(lines.map(({ line, copy }) => [line, copy.line.order_id]))],
  );
  const ids = new Set(stayed.map(({ id }) => id));
  await runBatch([
    deleteSettingStatement(KEY),
    ...lines
      .filter(({ line }) => !ids.has(line))
      .flatMap(({ line, copy }) => [
        ...insertLineStatements(copy),
        moveKitchenMarksStatement(line, copy.line),
        {
          statement: `UPDATE refund_items SET order_item_id = ? WHERE order_item_id = ?
            AND refund_id IN (SELECT id FROM refunds WHERE order_id = ?)`,
          values: [copy.line.id, line, copy.line.order_id],
        },
      ]),
  ]);
}
