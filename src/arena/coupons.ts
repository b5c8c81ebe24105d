import { query, runBatch, type BatchStatement, type Query } from '@/db/database';
import { writeChecked } from '@/db/checked-change';
import { insertRow } from '@/db/statements';
import {
  couponsEarned,
  formatCouponNumber,
  isDrawValidAt,
  type ArenaDraw,
  type ArenaRaffleConfig,
  type SoldLine,
} from '@/lib/arena/raffle';
import { groupBy } from '@/lib/group-by';
import { createSequences } from '@/lib/one-at-a-time';
import { toOwnTime } from '@/lib/server-clock';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { visitorCouponLines } from '@/printing/coupon-lines';
import { printStyledPages } from '@/printing/styled-pages';
import { getDeviceCodeUntukOrder } from '@/services/order/bill/order-number';
import { raiseSequence, readArenaConfig } from './raffle-config';

interface PaidOrder {
  local_order_number: string;
  waktu: string;
}

interface Earned {
  undian: ArenaDraw;
  numbers: string[];
}

const inSequence = createSequences();

/**
 * Gives out the coupons that a sale has earned, and prints them after its receipt. They are stored before anything
 * is waited for: whatever happens to the tablet then, no number is given twice. Never fails.
 */
export async function enqueueArenaCoupons(orderId: string, receipt?: Promise<unknown>): Promise<void> {
  try {
    const issued = await issueArenaCoupons(orderId);
    if (!issued) return;
    await inSequence(['cetak'], async () => {
      await receipt?.catch(() => undefined);
      await printVisitorCoupons(orderId, issued, false);
    });
  } catch (error) {
    console.warn('[kupon]', error);
  }
}

/** The numbers that a sale has earned, none when they can't be read. */
export async function listOrderCoupons(orderId: string): Promise<string[]> {
  const coupons = await readCoupons(query, orderId).catch(() => []);
  return coupons.map(({ nomor }) => nomor);
}

/** Prints a sale's coupons once more, marked as copies. Whether they came out. */
export async function reprintArenaCoupons(orderId: string): Promise<boolean> {
  try {
    const [config, order, coupons] = await Promise.all([
      readArenaConfig(query),
      readPaidOrder(query, orderId),
      readCoupons(query, orderId),
    ]);
    if (!config || !order) return false;
    const byDraw = groupBy(coupons, ({ undian_id }) => undian_id);
    const earned = config.undian.flatMap((undian) => {
      const numbers = byDraw.get(undian.id)?.map(({ nomor }) => nomor);
      return numbers ? [{ undian, numbers }] : [];
    });
    return await printVisitorCoupons(orderId, { config, order, earned }, true);
  } catch {
    return false;
  }
}

interface Issued {
  config: ArenaRaffleConfig;
  order: PaidOrder;
  earned: Earned[];
}

async function issueArenaCoupons(orderId: string): Promise<Issued | null> {
  return writeChecked<Facts | null, Issued | null>(
    (read) => readFacts(read, orderId),
    (facts) => {
      const nothing = { statements: null, result: null };
      if (!facts) return nothing;
      const { config, order, lines, deviceCode, highest } = facts;
      const now = nowIso();
      let sequence = highest;
      const statements: BatchStatement[] = [];
      const earned: Earned[] = [];
      for (const undian of config.undian) {
        const count = isDrawValidAt(undian, order.waktu)
          ? couponsEarned(undian, lines, config.kecuali_menu)
          : 0;
        if (count === 0) continue;
        const numbers: string[] = [];
        for (let left = count; left > 0; left -= 1) {
          sequence += 1;
          const nomor = formatCouponNumber(deviceCode, sequence);
          numbers.push(nomor);
          statements.push(
            insertRow('arena_kupon_lokal', {
              id: newId(),
              undian_id: undian.id,
              nomor,
              urutan: sequence,
              order_id: orderId,
              dibuat_pada: now,
            }),
          );
        }
        statements.push(raiseSequence(undian.id, sequence));
        earned.push({ undian, numbers });
      }
      if (earned.length === 0) return nothing;
      // Another sale may be given its coupons in the same moment.
      const taken = {
        condition: 'EXISTS (SELECT 1 FROM arena_kupon_lokal WHERE order_id = ? OR urutan > ?)',
        values: [orderId, highest],
      };
      return { statements, obstacles: [taken], result: { config, order, earned } };
    },
  );
}

interface Facts {
  config: ArenaRaffleConfig;
  order: PaidOrder;
  lines: SoldLine[];
  deviceCode: string;
  /** Of any draw, here or at the server: a number tells the tablet, not the draw. */
  highest: number;
}

/** None where there is nothing to win, or where the sale has its coupons already. */
async function readFacts(read: Query, orderId: string): Promise<Facts | null> {
  const config = await readArenaConfig(read);
  if (!config?.aktif || config.undian.length === 0) return null;
  const order = await readPaidOrder(read, orderId);
  if (!order || (await readCoupons(read, orderId)).length > 0) return null;
  const lines = await read<SoldLine>(
    `SELECT oi.menu_item_id, menu.category_id, oi.quantity, oi.subtotal
     FROM order_items AS oi LEFT JOIN menu_items AS menu ON menu.id = oi.menu_item_id
     WHERE oi.order_id = ? AND oi.cancelled = 0`,
    [orderId],
  );
  const [stored] = await read<{ highest: number }>(
    `SELECT MAX(COALESCE((SELECT MAX(urutan) FROM arena_kupon_urutan), 0),
       COALESCE((SELECT MAX(urutan) FROM arena_kupon_lokal), 0)) AS highest`,
  );
  const highest = Math.max(stored!.highest, ...config.undian.map(({ urutan_terakhir }) => urutan_terakhir));
  return { config, order, lines, deviceCode: await getDeviceCodeUntukOrder(read), highest };
}

async function readPaidOrder(read: Query, orderId: string): Promise<PaidOrder | undefined> {
  const [order] = await read<PaidOrder>(
    `SELECT local_order_number, COALESCE(updated_at, created_at) AS waktu FROM orders
     WHERE id = ? AND status = 'paid'`,
    [orderId],
  );
  return order;
}

function readCoupons(read: Query, orderId: string): Promise<{ nomor: string; undian_id: string }[]> {
  return read('SELECT nomor, undian_id FROM arena_kupon_lokal WHERE order_id = ? ORDER BY urutan', [orderId]);
}

async function printVisitorCoupons(
  orderId: string,
  { config, order, earned }: Issued,
  ulang: boolean,
): Promise<boolean> {
  if (earned.length === 0) return false;
  const nota_nomor = order.local_order_number;
  const waktu = toOwnTime(order.waktu);
  const coupons = earned.flatMap(({ undian, numbers }) =>
    numbers.map((nomor, index) => {
      const place = { ke: index + 1, dari: numbers.length };
      return { usaha: config.usaha, undian, nomor, ...place, nota_nomor, waktu, ulang };
    }),
  );
  const isPrinted = await printStyledPages((width) =>
    coupons.map((coupon) => visitorCouponLines(coupon, width)),
  );
  if (isPrinted) {
    const values = [orderId];
    await runBatch([
      { statement: 'UPDATE arena_kupon_lokal SET dicetak = dicetak + 1 WHERE order_id = ?', values },
    ]);
  }
  return isPrinted;
}
