import { restNote } from '@/lib/order/bill-notes';
import type { CartContent } from '@/services/order/bill/cart-content';
import { seenDishes } from '@/services/order/bill/seen-dishes';
import { pisahNotaTerbuka } from './split-bill';
import { bacaBarisPisah } from './split-lines';

/**
 * What others have ordered for the bill since the guest was asked for money stays due, on a bill of its own. Gives what
 * people are told of it.
 */
export async function leaveLaterDishes(
  { currentOrderId: billId, ...cart }: CartContent,
  userId: string,
): Promise<string | null> {
  if (!billId || !cart.savedBill) return null;
  const isSeen = seenDishes(cart);
  const later = (await bacaBarisPisah(billId)).filter(({ id }) => !isSeen(id));
  if (later.length === 0) return null;
  const choices = later.map(({ id, quantity }) => ({ id, jumlah: quantity }));
  const options = { bawaTagihan: true, keterangan: restNote(cart.savedBill.number), areLater: true };
  const { nomor } = await pisahNotaTerbuka(billId, choices, userId, options);
  return `${later.map(({ name }) => name).join(', ')} baru dipesan dan belum dibayar: nota ${nomor}.`;
}
