import type { SplitLine } from '@/lib/money/bill-split';
import type { OpenBillCard } from '@/lib/order/open-bill';
import { currentUserId } from '@/stores/auth.store';

export interface DishesOfBill {
  orderId: string;
  lines: SplitLine[];
}

/** Some dishes can be taken from one order only, so the bill becomes one, and stays so whatever is chosen. */
export async function chooseFromBill({ orderIds }: OpenBillCard): Promise<DishesOfBill> {
  const [{ satukanTagihan }, { bacaBarisPisah }] = await Promise.all([
    import('@/services/bills/bill-orders'),
    import('@/services/bills/split-lines'),
  ]);
  const orderId = await satukanTagihan(orderIds[0]!, currentUserId());
  return { orderId, lines: await bacaBarisPisah(orderId) };
}
