import { currentUserId } from '@/stores/auth.store';

/** Makes one order of the bill, held by this tablet, and tells which. */
export async function holdWholeBill(orderId: string): Promise<string> {
  const [{ satukanTagihan }, { holdOrder }] = await Promise.all([
    import('@/services/bills/bill-orders'),
    import('@/services/bills/take-over'),
  ]);
  const whole = await satukanTagihan(orderId, currentUserId());
  await holdOrder(whole);
  return whole;
}
