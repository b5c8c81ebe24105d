import { query } from '@/db/database';
import { readSettings } from '@/db/settings';
import { whilePeopleWait, type WaitPurpose } from '@/lib/server-wait';
import { sinkronSegeraDanTunggu } from '@/lib/sync-request';
import { askServer } from '@/services/central/ask-server';
import { alamatServerSah } from '@/services/central/server-address';
import { isHeldElsewhere } from '@/services/order/ground/order-holder';

export const PESAN_AMBIL_ALIH_PERLU_ONLINE =
  'Nyalakan mode online dan sinkron dulu untuk mengambil alih nota dari perangkat lain.';

const ANSWER_MS = 30_000;
const TAKE_OVER_WAIT_MS = 15_000;

/** Since the start of the app. */
const takenOver = new Set<string>();

/** Another tablet had the bill: it may have taken money that nobody here can know of yet. */
export const wasTakenOver = (orderId: string): boolean => takenOver.has(orderId);

/** Whether this tablet may change the order now, and if not, why. */
export type OwnershipCheck = { ok: true } | Refusal;

interface Refusal {
  ok: false;
  alasan: string;
  perluSinkron: boolean;
  isOffline?: boolean;
}

/** Before an order is changed: this tablet takes it over where another one holds it, or the refusal is thrown. */
export async function holdOrder(orderId: string, purpose?: WaitPurpose): Promise<void> {
  const check = await ensureOrderOwnership(orderId, purpose);
  if (check.ok) return;
  const hints = [
    check.perluSinkron && 'Coba sinkronkan dulu.',
    // Guests who leave before the line is back can pay there.
    check.isOffline && 'Sambil menunggu, buka dan bayar nota ini di perangkat yang terakhir mengubahnya.',
  ];
  throw new Error([check.alasan, ...hints].filter(Boolean).join(' '));
}

export async function ensureOrderOwnership(orderId: string, purpose?: WaitPurpose): Promise<OwnershipCheck> {
  if (!(await isHeldElsewhere(query, orderId))) return { ok: true };
  if (!(await alamatServerSah())) {
    return refused('Alamat server belum diatur, nota tidak bisa diambil alih.');
  }
  return whilePeopleWait((givenUp) => takeOverBill(orderId, givenUp), purpose);
}

/** The server names the new holder, and only its news, brought by a sync, makes the change safe. */
async function takeOverBill(orderId: string, signal: AbortSignal): Promise<OwnershipCheck> {
  takenOver.add(orderId);
  const stored = await readSettings(['device_token', 'mode', 'sync_server_ready']);
  if (!stored.device_token) return refused('Perangkat ini belum terdaftar di server.');
  if (stored.mode !== 'online' || stored.sync_server_ready !== '1') {
    return refused(PESAN_AMBIL_ALIH_PERLU_ONLINE);
  }
  const answer = await askServer({
    path: `/api/v1/mobile/sync/orders/${encodeURIComponent(orderId)}/ambil-alih`,
    method: 'POST',
    withEmptiedCount: true,
    limitMs: ANSWER_MS,
    signal,
  });
  if (answer.kind === 'unreachable') {
    const refusal = refused('Tidak ada koneksi ke server. Nota hanya bisa diambil alih saat daring.');
    return { ...refusal, isOffline: true };
  }
  if (answer.kind === 'refused') {
    if (answer.status === 404) return refused('Nota tidak ditemukan di outlet ini.', true);
    return refused(answer.message || 'Nota tidak bisa diambil alih.', answer.status === 400);
  }
  // What this tablet can't send meanwhile is no part of the bill.
  if (!(await sinkronSegeraDanTunggu(TAKE_OVER_WAIT_MS, 'fetched'))) {
    return refused(
      'Nota sudah diambil alih tetapi versi terbarunya belum tertarik. Coba lagi sebentar lagi.',
      true,
    );
  }
  if (!(await isHeldElsewhere(query, orderId))) return { ok: true };
  return refused('Nota belum berpindah ke perangkat ini. Coba lagi sebentar lagi.', true);
}

function refused(alasan: string, perluSinkron = false): Refusal {
  return { ok: false, alasan, perluSinkron };
}
