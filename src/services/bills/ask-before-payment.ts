import { getFirst } from '@/db/database';
import { messageOf } from '@/lib/message-of';
import type { BillCheckResult, BillNews } from '@/lib/order/server-bill';
import { hearNewsFirst } from '@/services/central/hear-news';
import { closedBillNews } from './central-check';
import { holdOrder } from './take-over';

export interface BeforePayment {
  /** Why this tablet can't change the bill now. */
  refusal: string | void;
  result: BillCheckResult;
  /** It is closed here as well. */
  closed: BillNews | null;
}

/** What the server was last heard to ask for a bill: some amounts it reckons otherwise, and no sync changes that. */
const heardTotals = new Map<string, number>();

/**
 * Before money is taken for a saved bill. A tablet that doesn't hold it can't store its payment, and so takes it over;
 * what another one has changed of it is here before the guest is asked for money.
 */
export async function askBeforePayment(
  orderId: string,
  check: () => Promise<BillCheckResult>,
): Promise<BeforePayment> {
  const refusal = await holdOrder(orderId).catch(messageOf);
  const result = await check();
  if (result.jenis === 'cocok') await hearOfTotal(orderId, result.isi.total);
  return { refusal, result, closed: await closedBillNews(orderId).catch(() => null) };
}

/** The dishes are the same: somebody has given or taken back a discount, or a delivery fee. */
async function hearOfTotal(orderId: string, total: number): Promise<void> {
  if (heardTotals.get(orderId) === total) return;
  const here = await getFirst<{ total: number; is_dirty: number }>(
    'SELECT total, is_dirty FROM orders WHERE id = ?',
    [orderId],
  );
  if (!here || here.is_dirty === 1 || here.total === total) return;
  heardTotals.set(orderId, total);
  await hearNewsFirst();
}
