import { askServer } from '@/services/central/ask-server';
import { isServerSilent, noteSilence } from '@/services/central/hear-news';
import { GalatBatasWaktu } from '@/lib/web/ambil-berbatas';
import { recordOf } from '@/lib/parse-object';
import { isOnline } from '@/platform/lifecycle';

export type StockDecision =
  | { keputusan: 'boleh' }
  | { keputusan: 'peringatan'; pesan: string }
  | { keputusan: 'tolak'; pesan: string };

export interface SoldItem {
  menu_item_id: string;
  variant_id: string | null;
  quantity: number;
}

/** A cashier doesn't wait longer for the server. */
const BATAS_KLAIM_STOK_MS = 4000;
const REFUSED = 409;

/** Asks the server to keep the stock for this order; null when it can't be asked. */
export async function claimStockOnServer(
  orderId: string,
  sold: readonly SoldItem[],
): Promise<StockDecision | null> {
  if (!isOnline() || isServerSilent()) return null;
  const items = sold.map(({ menu_item_id, variant_id, quantity }) => ({
    menu_item_id,
    variant_id,
    quantity,
  }));
  const signal = AbortSignal.timeout(BATAS_KLAIM_STOK_MS);
  const answer = await askServer({
    path: '/api/v1/mobile/sync/stok/klaim',
    method: 'POST',
    body: { order_id: orderId, items },
    withEmptiedCount: true,
    limitMs: BATAS_KLAIM_STOK_MS,
    signal,
  }).catch(() => null);
  const isLate = answer?.kind === 'unreachable' && answer.error instanceof GalatBatasWaktu;
  if (isLate || signal.aborted) noteSilence();
  if (answer?.kind === 'refused' && answer.status === REFUSED) {
    return { keputusan: 'tolak', pesan: answer.message || 'Stok tidak cukup di server.' };
  }
  if (answer?.kind !== 'done') return null;
  const warning = recordOf(answer.data).peringatan;
  return typeof warning === 'string' && warning.trim()
    ? { keputusan: 'peringatan', pesan: warning }
    : { keputusan: 'boleh' };
}
