import { messageOf } from '@/lib/message-of';
import type { BillCheckResult, BillNews } from '@/lib/order/server-bill';
import { GaveUpWaiting } from '@/lib/server-wait';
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

/**
 * Before money is taken for a saved bill. A tablet that doesn't hold it can't store its payment, and so takes it over;
 * what another one has changed of it is here before the guest is asked for money.
 */
export async function askBeforePayment(
  orderId: string,
  check: () => Promise<BillCheckResult>,
): Promise<BeforePayment> {
  // The server is asked for dishes only. A note of theirs, or a discount, comes with the news.
  const [result] = await Promise.all([check(), hearNewsFirst()]);
  // Only these tell who has opened it since.
  const refusal = await holdOrder(orderId, 'money').catch(refusalOf);
  return { refusal, result, closed: await closedBillNews(orderId).catch(() => null) };
}

function refusalOf(failure: unknown): string {
  // That ends the payment: another try would wait anew, and store it unseen.
  if (failure instanceof GaveUpWaiting) throw failure;
  return messageOf(failure);
}
