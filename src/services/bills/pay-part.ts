import type { SplitChoice } from '@/lib/money/bill-split';
import { getOrderOrFail } from '@/services/order/money-rules';
import { pisahNotaTerbuka } from './split-bill';
import { bacaBarisPisah } from './split-lines';

/** Takes a bill apart so that what was ticked is one order to pay now, and the rest waits. */
export async function bayarSebagian(
  orderId: string,
  choices: readonly SplitChoice[],
  userId: string,
): Promise<{ bayarId: string; sisaId: string | null }> {
  const lines = await bacaBarisPisah(orderId);
  const chosen = new Map(choices.filter(({ jumlah }) => jumlah > 0).map(({ id, jumlah }) => [id, jumlah]));
  const left = (id: string, quantity: number) => quantity - (chosen.get(id) ?? 0);
  if (lines.every(({ id, quantity }) => left(id, quantity) <= 0)) return { bayarId: orderId, sisaId: null };
  if (chosen.size === 0) throw new Error('Centang menu yang dibayar sekarang.');

  const rent = lines.filter(({ id, sewa }) => sewa && chosen.has(id));
  if (rent.length === 0) {
    const paid = [...chosen].map(([id, jumlah]) => ({ id, jumlah }));
    const { baruId } = await pisahNotaTerbuka(orderId, paid, userId);
    return { bayarId: baruId, sisaId: orderId };
  }
  if (rent.some(({ id, quantity }) => left(id, quantity) > 0)) {
    throw new Error('Sewa meja dibayar utuh. Centang seluruh baris sewa.');
  }
  // Rent stays in its order, so the others leave it.
  const { local_order_number: number } = await getOrderOrFail(orderId);
  const rest = lines
    .map(({ id, quantity }) => ({ id, jumlah: left(id, quantity) }))
    .filter(({ jumlah }) => jumlah > 0);
  const { baruId } = await pisahNotaTerbuka(orderId, rest, userId, {
    bawaTagihan: true,
    keterangan: `Sisa bill dari nota ${number}, belum dibayar`,
  });
  return { bayarId: orderId, sisaId: baruId };
}
