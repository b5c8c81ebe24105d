import { query, runBatch } from '@/db/background';
import { normaliseArenaConfig, type ArenaRaffleConfig } from '@/lib/arena/raffle';
import { arenaRequest } from '@/services/central/arena-request';
import { saveArenaConfig } from './raffle-config';

const COUPONS_AT_ONCE = 200;

let running: Promise<void> | undefined;

/**
 * Fetches the draws, sends the coupons and prints what the server has for the printer, once for all who ask
 * meanwhile. Never fails.
 */
export function syncArena(): Promise<void> {
  running ??= exchange()
    .catch((error: unknown) => console.warn('[kupon]', error))
    .finally(() => {
      running = undefined;
    });
  return running;
}

async function exchange(): Promise<void> {
  const config = await fetchArenaConfig().catch(() => null);
  await pushArenaCoupons().catch(() => undefined);
  if (!config?.aktif) return;
  const { printRemoteArenaReceipts } = await import('./participant-receipts');
  await printRemoteArenaReceipts();
}

async function fetchArenaConfig(): Promise<ArenaRaffleConfig> {
  const config = normaliseArenaConfig(await arenaRequest('', { read: query, needsData: true }));
  await saveArenaConfig(config, query);
  return config;
}

/**
 * A coupon follows its sale: the server refuses for good what belongs to an order that it doesn't know. A sale that
 * lies in quarantine, since the outlet was emptied, may still go there.
 */
async function pushArenaCoupons(): Promise<void> {
  const kupon = await query(
    `SELECT undian_id, nomor, urutan, order_id FROM arena_kupon_lokal AS kupon
     WHERE status = 'baru'
       AND EXISTS (SELECT 1 FROM orders WHERE id = kupon.order_id AND COALESCE(is_dirty, 0) = 0)
     ORDER BY dibuat_pada, urutan LIMIT ?`,
    [COUPONS_AT_ONCE],
  );
  if (kupon.length === 0) return;
  const verdicts = await arenaRequest<{ nomor: string; status: string; pesan?: string }[]>('/kupon', {
    method: 'POST',
    body: { kupon },
    read: query,
    needsData: true,
  });
  const judged = verdicts.filter(({ status }) => status === 'ok' || status === 'tolak');
  // A sale that has gone meanwhile, since the outlet was emptied, may come back with its coupons.
  await runBatch(
    judged.map(({ nomor, status, pesan }) => ({
      statement: `UPDATE arena_kupon_lokal SET status = ?, pesan = ?
        WHERE nomor = ? AND EXISTS (SELECT 1 FROM orders WHERE id = order_id)`,
      values: status === 'ok' ? ['terkirim', null, nomor] : ['ditolak', pesan ?? '', nomor],
    })),
  );
}
