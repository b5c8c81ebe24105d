import { coversWholeBill, type SplitChoice, type SplitLine } from '@/lib/money/bill-split';
import { restNote } from '@/lib/order/bill-notes';
import type { AppliedDiscount } from '@/lib/order/cart-line';
import { getOrderOrFail } from '@/services/order/ground/order-row';
import { assertDishesUnpaid } from './central-check';
import { pisahNotaTerbuka, pratinjauPisahNota } from './split-bill';
import { bacaBarisPisah } from './split-lines';
import { holdOrder } from './take-over';

/** Takes a bill apart so that what was ticked is one order to pay now, and the rest waits. */
export async function bayarSebagian(
  orderId: string,
  choices: readonly SplitChoice[],
  userId: string,
): Promise<{ bayarId: string; sisaId: string | null }> {
  const part = partToPay(await bacaBarisPisah(orderId), choices);
  if (!part) return { bayarId: orderId, sisaId: null };
  await holdOrder(orderId);
  await assertDishesUnpaid(
    orderId,
    choices.map(({ id }) => id),
  );
  if (!part.isRest) {
    const { baruId } = await pisahNotaTerbuka(orderId, part.moved, userId);
    return { bayarId: baruId, sisaId: orderId };
  }
  const { local_order_number: number } = await getOrderOrFail(orderId);
  const { baruId } = await pisahNotaTerbuka(orderId, part.moved, userId, {
    bawaTagihan: true,
    keterangan: restNote(number),
  });
  return { bayarId: orderId, sisaId: baruId };
}

export interface PartPreview {
  now: number;
  later: number;
  /** The discount of the whole bill goes with one of them. */
  discount: AppliedDiscount | null;
  isDiscountedNow: boolean;
  /** What both cost more than the bill as a whole. */
  dearer: number;
}

/** What would be paid now and later; null when that is the whole bill. */
export async function pratinjauBayarSebagian(
  orderId: string,
  choices: readonly SplitChoice[],
): Promise<PartPreview | null> {
  const part = partToPay(await bacaBarisPisah(orderId), choices);
  if (!part) return null;
  const { whole, moved, left, discount } = await pratinjauPisahNota(orderId, part.moved);
  const [now, later] = part.isRest ? [left, moved] : [moved, left];
  return { now, later, discount, isDiscountedNow: part.isRest, dearer: now + later - whole };
}

/** What leaves the bill: the ticked dishes, or the others; nothing where everything is ticked. */
function partToPay(
  lines: readonly SplitLine[],
  choices: readonly SplitChoice[],
): { moved: SplitChoice[]; isRest: boolean } | null {
  const chosen = new Map(choices.filter(({ jumlah }) => jumlah > 0).map(({ id, jumlah }) => [id, jumlah]));
  const left = (id: string, quantity: number) => quantity - (chosen.get(id) ?? 0);
  if (coversWholeBill(lines, choices)) return null;
  if (chosen.size === 0) throw new Error('Centang menu yang dibayar sekarang.');

  const rent = lines.filter(({ id, sewa }) => sewa && chosen.has(id));
  if (rent.length === 0) return { moved: [...chosen].map(([id, jumlah]) => ({ id, jumlah })), isRest: false };
  if (rent.some(({ id, quantity }) => left(id, quantity) > 0)) {
    throw new Error('Sewa meja dibayar utuh. Centang seluruh baris sewa.');
  }
  // Rent stays in its order, so the others leave it.
  const rest = lines.map(({ id, quantity }) => ({ id, jumlah: left(id, quantity) }));
  return { moved: rest.filter(({ jumlah }) => jumlah > 0), isRest: true };
}
