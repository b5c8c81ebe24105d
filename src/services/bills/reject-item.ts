import { queryOptions } from '@tanstack/react-query';
import { readOutlet } from '@/db/current-outlet';
import { getFirst } from '@/db/database';
import { madePortionsByLine } from '@/db/order-status';
import { subtractQty } from '@/lib/money/quantity';
import { isSavedLine, type CartLine } from '@/lib/order/cart-line';
import type { Approval } from '@/lib/people/approval';
import { cancelOrder } from '@/services/order/undo/cancel-void';
import { cartTotals } from '@/services/order/bill/cart-content';
import { readOffers } from '@/services/order/price/offers';
import { resumeOrderToCart, type ResumedOrder } from '@/services/order/bill/resume-order';
import { priceBill, type PricedBill } from '@/services/order/price/price-bill';
import { updateOpenOrder } from '@/services/order/bill/update-bill';
import { holdOrder } from './take-over';

export const ALASAN_TOLAK = ['Menu habis', 'Pesanan tidak jelas'] as const;
/** The buyer reads the rest on the phone. */
export const AWALAN_TOLAK = 'Ditolak: ';

/** Whether the bill stays as it was ordered with a deposit: what can't be made of it is paid and then returned. */
export const lockedBillQuery = (orderId: string) =>
  queryOptions({
    queryKey: ['nota-terkunci', orderId],
    queryFn: async () =>
      (await getFirst('SELECT 1 FROM orders WHERE id = ? AND harga_terkunci = 1', [orderId])) !== null,
  });

/** The kitchen can't make this dish, or so many of it: it leaves the bill, and the buyer is told why. */
export async function tolakBarang(
  lineId: string,
  reason: string,
  { userId, approvedBy = null }: { userId: string; approvedBy?: Approval | null },
  quantity?: number,
): Promise<void> {
  const place = await getFirst<{ order_id: string; outlet_id: string | null }>(
    'SELECT order_id, outlet_id FROM order_items JOIN orders ON orders.id = order_id WHERE order_items.id = ?',
    [lineId],
  );
  if (!place) throw new Error('Menu tidak ditemukan.');
  const alasan = reason.trim();
  if (alasan.length < 3) throw new Error('Pilih atau isi alasan.');
  const outlet = await readOutlet(place.outlet_id);
  if (!outlet) throw new Error('Pengaturan outlet belum tersedia.');

  const orderId = place.order_id;
  // The kitchen has a tablet of its own, and the till holds the bill.
  await holdOrder(orderId);
  const [bill, made] = await Promise.all([resumeOrderToCart(orderId), madePortionsByLine([orderId])]);
  const rejected = bill.items.find((line) => line.line_id === lineId);
  if (!rejected) throw new Error('Menu ini sudah dibatalkan.');
  const left = remainingPart(rejected, made.get(lineId) ?? 0, quantity);
  const items = bill.items.flatMap((line) => (line === rejected ? (left ?? []) : line));
  const rest = await withoutUnearned(bill, items, rejected);

  const told = `${AWALAN_TOLAK}${alasan}`;
  if (rest.items.length === 0) {
    const isCancelled = await cancelOrder({ orderId, userId, reason: told, approvedBy }).then(
      () => true,
      () => false,
    );
    // Who may not call off orders may still reject a dish: the bill stays open without any.
    if (isCancelled) return;
  }
  await updateOpenOrder(orderId, rest.items, cartTotals({ ...bill, ...rest }, outlet), rest.orderDiscount, {
    userId,
    pembatalan: { alasan: told, approvedBy },
    refusedLine: lineId,
    potonganDimuat: bill.potonganDimuat,
  });
}

/** Without what earned them, gifts go too. A refusal never brings a dish: neither this one again nor another. */
async function withoutUnearned(
  bill: ResumedOrder,
  items: readonly CartLine[],
  rejected: CartLine,
): Promise<PricedBill> {
  const saved = { ...bill, items: rejected.added_by_promo ? items : bill.items, hadiahDitarik: [] };
  const rest = priceBill({ ...bill, items, saved }, await readOffers(), new Date());
  return { ...rest, items: rest.items.filter(isSavedLine) };
}

/** What stays of the line; nothing where it goes as a whole. What is made already stays with its guest. */
function remainingPart(line: CartLine, made: number, quantity?: number): CartLine | null {
  const isPartlyMade = made > 0 && made < line.quantity;
  const rejectable = isPartlyMade ? subtractQty(line.quantity, made) : line.quantity;
  const taken = quantity ?? rejectable;
  if (!(taken > 0 && taken <= rejectable)) {
    throw new Error(`Jumlah yang ditolak harus antara 1 dan ${rejectable}.`);
  }
  const left = subtractQty(line.quantity, taken);
  if (left <= 0) return null;
  const { discount } = line;
  if (discount?.value_type !== 'nominal') return { ...line, quantity: left };
  // Each portion takes its own part of the rupiah along.
  const value = Math.floor((discount.amount * left) / line.quantity);
  return { ...line, quantity: left, discount: { ...discount, value, amount: value } };
}
