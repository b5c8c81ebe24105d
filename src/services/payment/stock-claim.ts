import { headerKosongKe, sambunganPusat } from '@/services/central/server-connection';
import { ambilBerbatas } from '@/lib/web/ambil-berbatas';
import { headerVersiAplikasi } from '@/lib/web/app-version';
import { parseObject } from '@/lib/parse-object';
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
  try {
    const server = isOnline() ? await sambunganPusat() : null;
    if (!server) return null;
    const items = sold.map(({ menu_item_id, variant_id, quantity }) => ({
      menu_item_id,
      variant_id,
      quantity,
    }));
    const request = {
      method: 'POST',
      headers: {
        'Content-Type': 'application/json',
        Authorization: `Bearer ${server.tokenPerangkat}`,
        ...headerVersiAplikasi(),
        ...(await headerKosongKe()),
      },
      body: JSON.stringify({ order_id: orderId, items }),
      signal: AbortSignal.timeout(BATAS_KLAIM_STOK_MS),
    };
    const url = `${server.base}/api/v1/mobile/sync/stok/klaim`;
    const response = await ambilBerbatas(url, request, BATAS_KLAIM_STOK_MS);
    if (!response.ok && response.status !== REFUSED) return null;
    const answer = parseObject(await response.text().catch(() => ''));
    if (response.ok) {
      const warning = (answer?.data as { peringatan?: unknown } | undefined)?.peringatan;
      return typeof warning === 'string' && warning.trim()
        ? { keputusan: 'peringatan', pesan: warning }
        : { keputusan: 'boleh' };
    }
    const reason = answer?.error;
    return {
      keputusan: 'tolak',
      pesan: typeof reason === 'string' && reason ? reason : 'Stok tidak cukup di server.',
    };
  } catch {
    return null;
  }
}
