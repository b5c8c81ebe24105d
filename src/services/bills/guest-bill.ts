import { queryOptions } from '@tanstack/react-query';
import { getFirst, run, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { readSetting } from '@/db/settings';
import type { OpenBillCard } from '@/lib/order/open-bill';
import { namaPembeli } from '@/lib/people/buyer-name';
import { recordOf, textOf } from '@/lib/parse-object';
import { picuSinkronSegera, sinkronSegeraDanTunggu } from '@/lib/sync-request';
import { isOnline } from '@/platform/lifecycle';
import { askServer } from '@/services/central/ask-server';
import { alamatServerSah } from '@/services/central/server-address';
import { getTokenPerangkat } from '@/services/central/server-connection';
import { belumLunas } from '@/services/order/ground/order-row';

/** A bill that guests may add to from their own phones. */
export interface GuestBillInfo {
  tagihanId: string;
  /** "T-182" */
  kode: string;
  nama: string | null;
  rahasia: string | null;
  /** Where a phone joins the bill; null until the server has given everything that belongs to it. */
  tautanGabung: string | null;
}

const PESAN_QR_TANPA_INTERNET = 'Sambungkan internet sebentar untuk membuat QR.';
const LIMIT_MS = 20_000;

/** The players of a game order by the QR of their table. */
export const bisaQrTambahPesanan = (card: Pick<OpenBillCard, 'arenaSesiId'>) => !card.arenaSesiId;

export async function infoTagihanNota(orderId: string): Promise<GuestBillInfo | null> {
  const [order, server] = await Promise.all([readOrder(orderId), alamatServerSah()]);
  if (!order?.tagihan_tamu_id || !order.tagihan_kode) return null;
  const { tagihan_kode: code, tagihan_rahasia: secret, tagihan_jalur: path } = order;
  return {
    tagihanId: order.tagihan_tamu_id,
    kode: `T-${code}`,
    nama: namaPembeli(order.customer_name),
    rahasia: secret,
    tautanGabung: server && path && secret ? `${server}${path}#gabung=${code}-${secret}` : null,
  };
}

/** Under which guests know the bill, where it is open to them. */
export const guestCodeQuery = (orderId: string) =>
  queryOptions({
    queryKey: ['kode-tagihan', orderId],
    queryFn: async () => (await infoTagihanNota(orderId))?.kode ?? null,
  });

export const billNameQuery = (orderId: string) =>
  queryOptions({
    queryKey: ['nama-tagihan', orderId],
    queryFn: async () => namaPembeli((await readOrder(orderId))?.customer_name ?? null),
  });

/** The bill that guests share with this order. */
export async function readGuestBillId(orderId: string): Promise<string | null> {
  return (await readOrder(orderId))?.tagihan_tamu_id || null;
}

/** Whether the guests of a bill that was just kept are shown its QR. A tablet that works alone has none. */
export async function guestQrAfterSave(): Promise<'tampil' | 'tanpa-internet' | 'tidak'> {
  if (!(await isRegistered()) || (await readSetting('mode')) !== 'online') return 'tidak';
  return isOnline() ? 'tampil' : 'tanpa-internet';
}

/** Has the server open the bill to guests, unless it is. Tells what takes so long. */
export async function siapkanTagihanQr(orderId: string, tell?: (progress: string) => void): Promise<void> {
  const order = await readOrder(orderId);
  if (!order) throw new Error('Bill tidak ditemukan. Muat ulang Open Bill lalu coba lagi.');
  if (isOpenToGuests(order)) return;
  if (order.arena_sesi_id) throw new Error('Bill Arena memakai QR meja Arena, bukan QR ini.');
  if (!belumLunas(order.status)) throw new Error('Bill ini sudah dibayar atau dibatalkan.');
  if (!isOnline()) throw new Error(PESAN_QR_TANPA_INTERNET);
  if (!(await isRegistered())) {
    throw new Error('Tablet belum tersambung ke pusat. Sambungkan dulu di Koneksi Sync.');
  }
  if (order.is_dirty === 1) {
    tell?.('Mengirim bill ke pusat…');
    // Whether the server has the bill shows at the request.
    await sinkronSegeraDanTunggu(LIMIT_MS);
    if (isOpenToGuests(await readOrder(orderId))) return;
  }
  tell?.('Membuat QR…');
  await storeGuestBill(orderId, await openGuestBill(orderId));
}

/** Links that were passed on admit nobody new; phones that have joined stay. */
export async function gantiRahasiaTagihan(billId: string): Promise<string> {
  if (!(await isRegistered())) throw new Error('Tablet belum tersambung ke pusat.');
  const answer = await askServer({
    path: `/api/v1/mobile/sync/tagihan-tamu/${encodeURIComponent(billId)}/rahasia`,
    method: 'POST',
    as: 'registered',
    limitMs: LIMIT_MS,
  });
  if (answer.kind === 'unreachable') {
    throw new Error('Tidak ada koneksi ke pusat. Kode rahasia hanya bisa diganti saat online.');
  }
  const { rahasia } = recordOf(answer.reply);
  if (answer.kind === 'refused' || typeof rahasia !== 'string' || !rahasia) {
    throw new Error((answer.kind === 'refused' && answer.message) || 'Kode rahasia belum bisa diganti.');
  }
  await run('UPDATE orders SET tagihan_rahasia = ? WHERE tagihan_tamu_id = ?', [rahasia, billId]);
  return rahasia;
}

async function openGuestBill(orderId: string): Promise<Record<string, unknown>> {
  const answer = await askServer({
    path: `/api/v1/mobile/sync/orders/${encodeURIComponent(orderId)}/tagihan-tamu`,
    method: 'POST',
    body: {},
    as: 'registered',
    limitMs: LIMIT_MS,
  });
  if (answer.kind === 'unreachable') throw new Error(PESAN_QR_TANPA_INTERNET);
  if (answer.kind === 'done') return recordOf(answer.reply);
  const said = answer.message || textOf(answer.reply.pesan);
  if (answer.status !== 404) throw new Error(said || 'QR belum bisa dibuat. Coba lagi sebentar lagi.');
  picuSinkronSegera();
  throw new Error(said || 'Bill ini belum tersimpan di pusat. Sambungkan internet lalu coba lagi.');
}

/** The server knows it all, so nothing of it is sent back. What a sync has brought meanwhile stays. */
async function storeGuestBill(orderId: string, reply: Record<string, unknown>): Promise<void> {
  const id = textOf(reply.tagihan_tamu_id);
  const code = (textOf(reply.tagihan_kode_angka) || textOf(reply.tagihan_kode)).replace(/^T-/i, '');
  const secret = textOf(reply.tagihan_rahasia);
  const path = textOf(reply.tagihan_jalur);
  if (!id || !code || !secret || !path) {
    throw new Error('Jawaban pusat tidak lengkap. Coba lagi sebentar lagi.');
  }
  await runBatch([
    {
      statement: `UPDATE orders SET tagihan_tamu_id = ?, tagihan_kode = ?, tagihan_rahasia = ?, tagihan_jalur = ?
        WHERE id = ? AND COALESCE(tagihan_tamu_id, '') IN ('', ?)`,
      values: [id, code, secret, path, orderId, id],
    },
  ]);
}

const isOpenToGuests = (order: Tables['orders'] | null) =>
  Boolean(order?.tagihan_tamu_id && order.tagihan_kode);

const isRegistered = async () => Boolean((await alamatServerSah()) && (await getTokenPerangkat()));

const readOrder = (orderId: string) =>
  getFirst<Tables['orders']>('SELECT * FROM orders WHERE id = ?', [orderId]);
