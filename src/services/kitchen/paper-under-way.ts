import { writeChecked } from '@/db/checked-change';
import { runBatch, type BatchStatement, type Query } from '@/db/database';
import type { KitchenDestination } from '@/lib/printer-roles';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import type { KitchenDiff } from '@/printing/kitchen-ticket';

/** The lines that an order has, and what the destination knows of them: what a division of the bill changes. */
const KNOWN_SQL = `SELECT json_array(
    (SELECT json_group_array(json_array(id, cancelled)) FROM order_items WHERE order_id = ?),
    (SELECT json_group_array(json_array(order_item_id, qty, kiriman)) FROM kot_tercetak
      WHERE order_id = ? AND tujuan = ?))`;

/**
 * Notes what is about to go to a printer, as of this moment. Until `confirmPrinted` the paper may be out or not,
 * also after a restart; the note moves with its lines when the bill is divided or merged meanwhile.
 */
export function noteUnderWay<Plan extends { selisih: KitchenDiff }>(
  orderId: string,
  destination: KitchenDestination,
  readPlan: (read: Query) => Promise<Plan | null>,
): Promise<{ plan: Plan; kiriman: string } | null> {
  const about = [orderId, orderId, destination];
  return writeChecked(
    async (read) => ({
      plan: await readPlan(read),
      known: (await read<{ known: string }>(`SELECT (${KNOWN_SQL}) AS known`, about))[0]!.known,
    }),
    ({ plan, known }) => {
      if (!plan) return { statements: null, result: null };
      const kiriman = newId();
      return {
        obstacles: [{ condition: `(${KNOWN_SQL}) IS NOT ?`, values: [...about, known] }],
        statements: underWayStatements(orderId, destination, plan.selisih, kiriman),
        result: { plan, kiriman },
      };
    },
  );
}

export function confirmPrinted(kiriman: string): Promise<void> {
  return runBatch([
    {
      statement: `UPDATE kot_tercetak SET qty = json_extract(dikirim, '$[#-1][0]'),
        tanda = json_extract(dikirim, '$[#-1][1]'), dikirim = NULL, kiriman = NULL, updated_at = ?
        WHERE kiriman = ?`,
      values: [nowIso(), kiriman],
    },
  ]);
}

function underWayStatements(
  orderId: string,
  destination: KitchenDestination,
  { catat }: KitchenDiff,
  kiriman: string,
): BatchStatement[] {
  const now = nowIso();
  return catat.map(({ order_item_id, nama, qty, tanda }) => ({
    statement: `INSERT INTO kot_tercetak
        (order_item_id, tujuan, order_id, nama, dikirim, kiriman, updated_at)
      VALUES (?, ?, ?, ?, json_array(json_array(?, ?)), ?, ?) ON CONFLICT (order_item_id, tujuan) DO UPDATE SET
        order_id = excluded.order_id, nama = excluded.nama, kiriman = excluded.kiriman,
        dikirim = json_insert(COALESCE(dikirim, '[]'), '$[#]', json_extract(excluded.dikirim, '$[0]')),
        dari_luar = dari_luar AND json_extract(excluded.dikirim, '$[0][0]') <= qty,
        updated_at = excluded.updated_at`,
    values: [order_item_id, destination, orderId, nama, qty, tanda, kiriman, now],
  }));
}
