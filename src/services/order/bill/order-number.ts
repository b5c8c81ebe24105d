import type { Obstacle } from '@/db/checked-change';
import { query, runBatch, type BatchStatement, type Query } from '@/db/database';
import { readSettings } from '@/db/settings';
import { updateRow } from '@/db/statements';
import { formatOrderNumber, KODE_PERANGKAT_TUNGGAL } from '@/lib/order/order-number';
import { wibDateCompact } from '@/lib/time';

export const RECEIPT_CODE_ALPHABET = 'abcdefghijklmnopqrstuvwxyz0123456789';
export const RECEIPT_CODE_PATTERN = /^[a-z0-9]{12}$/;
const RECEIPT_CODE_LENGTH = 12;

/** The next place in this device's day. Gaps stay; cancelled and received orders count too. */
export async function nextDailySequence(
  deviceCode: string,
  time: Date | string,
  read: Query = query,
): Promise<number> {
  const prefix = `${deviceCode}-${wibDateCompact(time)}-`;
  const [row] = await read<{ highest: number | null }>(
    `SELECT MAX(CAST(SUBSTR(local_order_number, ?) AS INTEGER)) AS highest FROM orders
     WHERE local_order_number >= ? AND local_order_number < ?`,
    [prefix.length + 1, prefix, `${prefix}:`],
  );
  return Math.max(0, row?.highest ?? 0) + 1;
}

/** The number of this tablet's next order; a tablet that may not number orders is refused. */
export async function nextOrderNumber(read: Query): Promise<string> {
  const deviceCode = await getDeviceCodeUntukOrder(read);
  const date = new Date();
  return formatOrderNumber({ deviceCode, date, sequence: await nextDailySequence(deviceCode, date, read) });
}

/** Another order of this tablet was stored first. */
export function numberTaken(localOrderNumber: string): Obstacle {
  return {
    condition: 'EXISTS (SELECT 1 FROM orders WHERE local_order_number = ?)',
    values: [localOrderNumber],
  };
}

/** The code in this device's order numbers. A linked tablet that isn't registered may not number orders. */
export async function getDeviceCodeUntukOrder(read: Query = query): Promise<string> {
  const settings = await readSettings(['device_code', 'sync_server_ready', 'device_id'], read);
  if (settings.sync_server_ready === '1' && !settings.device_id) {
    throw new Error(
      'Perangkat ini belum didaftarkan ke server. Buka Pengaturan → Koneksi Sync → Daftarkan Perangkat sebelum menerima transaksi.',
    );
  }
  return settings.device_code || KODE_PERANGKAT_TUNGGAL;
}

/** Numbers an order anew whose number the server found taken. */
export async function nomorUlangNota(orderId: string): Promise<string | null> {
  const [order] = await query<{ created_at: string; number: string }>(
    'SELECT created_at, local_order_number AS number FROM orders WHERE id = ?',
    [orderId],
  );
  if (!order) return null;
  const pieces = order.number.split('-');
  const deviceCode = pieces.length >= 3 ? (pieces[0] ?? KODE_PERANGKAT_TUNGGAL) : KODE_PERANGKAT_TUNGGAL;
  const date = order.created_at;
  const sequence = await nextDailySequence(deviceCode, date);
  const number = formatOrderNumber({ deviceCode, date, sequence });
  await runBatch([updateRow('orders', orderId, { local_order_number: number })]);
  return number;
}

/** The random public address of a receipt. */
export function newReceiptCode(): string {
  let code = '';
  while (code.length < RECEIPT_CODE_LENGTH) {
    for (const byte of crypto.getRandomValues(new Uint8Array(16))) {
      // 252 = 7 × 36: without the bytes above it, every character is equally likely.
      if (byte < 252 && code.length < RECEIPT_CODE_LENGTH) code += RECEIPT_CODE_ALPHABET[byte % 36];
    }
  }
  return code;
}

/** A code once given to a guest must keep working, so only an empty one is filled. */
export function receiptCodeStatement(orderId: string): BatchStatement {
  return {
    statement: "UPDATE orders SET struk_kode = ? WHERE id = ? AND COALESCE(struk_kode, '') = ''",
    values: [newReceiptCode(), orderId],
  };
}

export function digitalReceiptUrl(serverOrigin: string, code: string | null): string | null {
  const origin = serverOrigin.trim().replace(/\/+$/, '');
  return origin && code && RECEIPT_CODE_PATTERN.test(code) ? `${origin}/s/${code}` : null;
}
