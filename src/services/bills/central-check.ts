import { logAction } from '@/db/audit';
import { bacaSerentak, getFirst, query, type Query } from '@/db/database';
import { readSettings } from '@/db/settings';
import { marks } from '@/db/statements';
import type { CartLine } from '@/lib/order/cart-line';
import { UNPAID_STATUSES } from '@/lib/order/order-values';
import {
  compareServerBill,
  parseServerBillCheck,
  STATUS_BILL_FINAL,
  type BillCheckResult,
  type BillCheckSkip,
  type BillNews,
  type KnownLines,
  type ServerBill,
} from '@/lib/order/server-bill';
import { sinkronSegeraDanTunggu } from '@/lib/sync-request';
import { denganBatasWaktu, GalatBatasWaktu } from '@/lib/web/ambil-berbatas';
import { isOnline } from '@/platform/lifecycle';
import { askServer } from '@/services/central/ask-server';
import { getOrderOrFail } from '@/services/order/ground/order-row';

/** A paying guest waits no longer for the server, whatever it does. */
export const BATAS_PERIKSA_BILL_MS = 3000;
const BATAS_TUNGGU_SINKRON_MS = 15_000;

const PESAN_SELESAI = 'Bill ini sudah selesai di pusat. Jangan terima uang lagi.';
/** Servers from before this question. */
const UNKNOWN_QUESTION = [401, 404, 405];

const CALLED_OFF = 'cancelled';
/** Or given back since: no more money is due. */
const isPaid = ({ status }: ServerBill) => STATUS_BILL_FINAL.includes(status) && status !== CALLED_OFF;

type Line = Pick<CartLine, 'line_id' | 'quantity'>;

/** The cart of a saved bill, and what the cashier saw when it was opened. */
export interface CheckedCart {
  items: readonly Line[];
  savedBill: { items: readonly Line[] } | null;
}

/** Whether the bill is still what the cashier sees, as far as the central server says. Never fails. */
export async function checkBillWithServer(
  orderId: string,
  cart: CheckedCart,
  limitMs = BATAS_PERIKSA_BILL_MS,
): Promise<BillCheckResult> {
  try {
    const before = await readStoredBillLines(orderId);
    const bill = await fetchServerBillCheck(orderId, limitMs);
    if (typeof bill === 'string') return { jenis: 'lewati', sebab: bill };
    const now = await readStoredBillLines(orderId);
    // What a push has carried there meanwhile may have come after the answer.
    const takenOff = new Map([...now.takenOff, ...before.takenOff]);
    return compareServerBill(bill, asOpened({ ...now, takenOff }, cart), cart.items);
  } catch {
    return { jenis: 'lewati', sebab: 'galat' };
  }
}

/** The bill as the server has it, or why there is no telling. */
export async function fetchServerBillCheck(
  orderId: string,
  limitMs = BATAS_PERIKSA_BILL_MS,
): Promise<ServerBill | BillCheckSkip> {
  const end = new AbortController();
  try {
    return await denganBatasWaktu(ask(orderId, limitMs, end.signal), limitMs, 'periksa bill', () =>
      end.abort(),
    );
  } catch (error) {
    return error instanceof GalatBatasWaktu ? 'lambat' : 'galat';
  }
}

/**
 * Syncs until the tablet has the bill as the server does, after the cart's own changes were saved. Throws the
 * sentence to show where that doesn't succeed.
 */
export async function recheckBillAfterSync(orderId: string, save?: () => Promise<unknown>): Promise<void> {
  await save?.();
  for (let pass = save ? 3 : 2; pass > 0; pass--) {
    // Whatever it brings, what follows decides.
    await sinkronSegeraDanTunggu(BATAS_TUNGGU_SINKRON_MS);
    const order = await getFirst<{ is_dirty: number; status: string }>(
      'SELECT is_dirty, status FROM orders WHERE id = ?',
      [orderId],
    );
    if (!order) throw new Error('Bill tidak ditemukan di tablet ini.');
    if (STATUS_BILL_FINAL.includes(order.status)) throw new Error(PESAN_SELESAI);
    if (order.is_dirty === 1) continue;
    const bill = await fetchServerBillCheck(orderId);
    if (typeof bill === 'string') {
      throw new Error('Pusat tidak bisa dihubungi. Coba lagi, atau bayar tanpa barang baru.');
    }
    const { jenis } = compareServerBill(bill, await readStoredBillLines(orderId), []);
    if (jenis === 'final') throw new Error(PESAN_SELESAI);
    if (jenis === 'cocok' && !(await serverCancelledStillLive(orderId, bill))) return;
  }
  throw new Error('Bill belum termuat ulang karena sinkron belum selesai. Coba lagi sebentar lagi.');
}

/**
 * Before guests pay some dishes of a bill: whether another tablet has taken the money for them, or moved them. Where
 * the server can't be asked, they pay all the same.
 */
export async function assertDishesUnpaid(orderId: string, lineIds: readonly string[]): Promise<void> {
  const bill = await fetchServerBillCheck(orderId);
  if (typeof bill === 'string') return;
  if (isPaid(bill)) throw new Error(`Sudah dibayar. ${PESAN_SELESAI}`);
  await assertNotCalledOff([bill]);
  const gone = bill.barang.filter(({ id, batal }) => batal && lineIds.includes(id));
  if (gone.length === 0) return;
  await sinkronSegeraDanTunggu(BATAS_TUNGGU_SINKRON_MS);
  const names = gone.map(({ nama }) => nama).join(', ');
  throw new Error(`${names} sudah dibayar atau dipindah di tablet lain. Pilih lagi menunya.`);
}

/**
 * Before whole bills become one: the same for all of them at once. What was only called off elsewhere is called off
 * here first.
 */
export async function assertBillsUnpaid(orderIds: readonly string[]): Promise<void> {
  const answers = await Promise.all(orderIds.map((id) => fetchServerBillCheck(id)));
  const bills = answers.filter((bill) => typeof bill !== 'string');
  const closed = bills.find(isPaid);
  if (closed) {
    const { local_order_number: number } = await getOrderOrFail(closed.id);
    throw new Error(`Nota ${number} sudah dibayar atau ditutup di tablet lain. Jangan terima uang lagi.`);
  }
  await assertNotCalledOff(bills);
  for (const bill of bills) {
    if (await serverCancelledStillLive(bill.id, bill)) await recheckBillAfterSync(bill.id);
  }
}

/** Guests still owe a bill that another tablet has joined to a third one. With the news, that stands on the lists here, too. */
async function assertNotCalledOff(bills: readonly ServerBill[]): Promise<void> {
  const closed = bills.find(({ status }) => status === CALLED_OFF);
  if (!closed) return;
  const isHeard = await sinkronSegeraDanTunggu(BATAS_TUNGGU_SINKRON_MS);
  const { local_order_number: number, status, void_reason: reason } = await getOrderOrFail(closed.id);
  if (status === CALLED_OFF) {
    throw new Error(`Nota ${number} ditutup di tablet lain: ${reason ?? 'dibatalkan'}. Pilih lagi bill-nya.`);
  }
  if (!isHeard) throw new Error(`Nota ${number} baru berubah di tablet lain. Coba lagi sebentar lagi.`);
}

const ACKNOWLEDGED = {
  final: 'bayar_walau_selesai_di_pusat',
  menunggu_hp: 'bayar_walau_tamu_bayar_hp',
  berubah: 'bayar_tanpa_barang_pusat',
} as const satisfies Record<BillNews['jenis'], string>;

/** The cashier takes the money all the same; the owner can read why. */
export function logBillPaidRegardless(news: BillNews, userId: string, reason: string | null): void {
  const { id, status, total } = news.isi;
  void logAction({
    category: 'order',
    action: ACKNOWLEDGED[news.jenis],
    userId,
    targetType: 'order',
    targetId: id,
    detail: {
      alasan: reason,
      status_pusat: status,
      total_pusat: total,
      ...(news.jenis === 'berubah' && {
        barang_baru: news.baru.map(({ id, nama, jumlah }) => ({ id, nama, jumlah })),
        barang_batal: news.batal.map(({ id }) => id),
      }),
    },
  });
}

/** A sync may have brought what another tablet did: the bill is closed here, too, and takes no more money. */
export async function closedBillNews(orderId: string): Promise<BillNews | null> {
  const order = await getFirst<{ status: string; total: number }>(
    'SELECT status, total FROM orders WHERE id = ?',
    [orderId],
  );
  if (!order || !STATUS_BILL_FINAL.includes(order.status)) return null;
  return { jenis: 'final', isi: { id: orderId, ...order, bayarHpSampai: null, pembayar: null, barang: [] } };
}

async function ask(
  orderId: string,
  limitMs: number,
  signal: AbortSignal,
): Promise<ServerBill | BillCheckSkip> {
  const reason = await bacaSerentak((read) => reasonNotToAsk(read, orderId));
  if (reason) return reason;
  const answer = await askServer({
    path: `/api/v1/mobile/sync/orders/${encodeURIComponent(orderId)}/periksa`,
    withEmptiedCount: true,
    limitMs,
    signal,
  });
  if (answer.kind === 'done') return parseServerBillCheck(answer.reply, orderId) ?? 'tak_terbaca';
  if (answer.kind === 'refused') return UNKNOWN_QUESTION.includes(answer.status) ? 'pusat_lama' : 'galat';
  return answer.error instanceof GalatBatasWaktu ? 'lambat' : 'galat';
}

async function reasonNotToAsk(read: Query, orderId: string): Promise<BillCheckSkip | null> {
  const [order] = await read<{ status: string; synced_at: string | null; asal_pusat: number | null }>(
    'SELECT status, synced_at, asal_pusat FROM orders WHERE id = ?',
    [orderId],
  );
  const isKnownThere = order && (order.synced_at || order.asal_pusat === 1);
  if (!isKnownThere || !UNPAID_STATUSES.includes(order.status)) return 'tidak_berlaku';
  const stored = await readSettings(['mode', 'sync_server_ready', 'server_url', 'device_token'], read);
  const isLinked = stored.sync_server_ready === '1' && stored.server_url && stored.device_token;
  return isLinked && stored.mode === 'online' && isOnline() ? null : 'offline';
}

async function readStoredBillLines(orderId: string): Promise<KnownLines> {
  const rows = await query<{
    id: string;
    quantity: number;
    cancelled: number;
    takenOff: number | null;
  }>(
    `SELECT id, quantity, cancelled,
       (SELECT SUM(batal.quantity) FROM order_items AS batal
        WHERE batal.order_id = oi.order_id AND batal.cancelled = 1 AND batal.synced_at IS NULL
          AND batal.menu_item_id IS oi.menu_item_id AND batal.variant_id IS oi.variant_id
          AND batal.notes IS oi.notes AND batal.created_at IS oi.created_at) AS takenOff
     FROM order_items AS oi WHERE order_id = ?`,
    [orderId],
  );
  const live = rows.filter(({ cancelled }) => cancelled !== 1);
  return {
    ids: new Set(rows.map(({ id }) => id)),
    quantities: new Map(live.map(({ id, quantity }) => [id, quantity])),
    takenOff: new Map(live.flatMap(({ id, takenOff }) => (takenOff ? [[id, takenOff]] : []))),
  };
}

/** What a sync has added to the bill since the cart took it is news to the cashier too. */
function asOpened(known: KnownLines, { savedBill }: CheckedCart): KnownLines {
  if (!savedBill) return known;
  const { ids, quantities } = known;
  const seen = new Map(savedBill.items.map(({ line_id, quantity }) => [line_id, quantity]));
  return {
    ...known,
    ids: new Set([...ids].filter((id) => seen.has(id) || !quantities.has(id))),
    quantities: seen,
  };
}

async function serverCancelledStillLive(orderId: string, { barang }: ServerBill): Promise<boolean> {
  const ids = barang.filter(({ batal }) => batal).map(({ id }) => id);
  const live = await query(
    `SELECT 1 FROM order_items WHERE order_id = ? AND id IN (${marks(ids)}) AND cancelled = 0 LIMIT 1`,
    [orderId, ...ids],
  );
  return live.length > 0;
}
