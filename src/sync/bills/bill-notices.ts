import { familyOf } from '@/lib/derived-id';
import { groupBy } from '@/lib/group-by';
import { formatQty, priceTimesQty, toMilli } from '@/lib/money/quantity';
import { textOf } from '@/lib/parse-object';
import { formatRupiah } from '@/lib/money/money';
import { ONCE_ONLY, type KeptNotice } from '@/services/kitchen/kept-notices';
import type { PulledRow } from '@/sync/ground/statement';
import type { BillsHere } from './bill-change';
import { overpaidNotice } from './overpaid-dishes';
import type { Portion } from './portions';

/** What no rule can settle: somebody has to do something. */
export type BillTrouble =
  | (Portion & {
      kind: 'overpaid' | 'missing' | 'late';
      quantity: number;
      /** What had become of the bill, if nobody has paid it. */
      ending?: string;
      /** Other orders with which the same portions were paid. */
      alsoPaid?: readonly PulledRow[];
    })
  | { kind: 'discount'; order: PulledRow; amount: number; mayBeMeant?: boolean };

const NOTHING_KNOWN = {
  drawers: new Map(),
  byQris: new Set(),
  returned: new Map(),
  discounted: new Map(),
};

/**
 * One for each bill and matter, with who and how much. Money that goes back is told for each dish alone: tablets hear of
 * the dishes in parts, and what one of them tells together another one, or the same, would ask for once more.
 */
export function billNotices(
  troubles: readonly BillTrouble[],
  {
    drawers,
    byQris,
    returned,
    discounted,
  }: Pick<BillsHere, 'drawers' | 'byQris' | 'returned' | 'discounted'> = NOTHING_KNOWN,
): KeptNotice[] {
  const tookQris = (order: PulledRow) =>
    order.payment_method === 'qris' || byQris.has(order.id) || hasQrisPart(order);
  const worthOf = (dish: Portion & { quantity: number }) => paidFor(dish, discounted.get(dish.order.id) ?? 0);
  // Nobody gets money back for a present.
  const told = troubles.filter((one) => one.kind !== 'overpaid' || worthOf(one) > 0);
  return [...groupBy(told, matterOf)].map(([key, [first, ...others]]) => {
    const all = [first!, ...others];
    const { order } = first!;
    const guest = textOf(order.customer_name) || textOf(order.local_order_number);
    if (first!.kind === 'discount') {
      const amount = formatRupiah(first!.amount);
      return {
        orderId: key,
        sale: textOf(order.id),
        judul: 'Diskon belum dihitung',
        pesan: first!.mayBeMeant
          ? `Diskon ${amount} untuk ${guest} tidak ada saat bill-nya dibayar di tablet lain. Tanyakan ke kasirnya dulu. Kalau diskon itu terlewat, kembalikan ${amount} kepada ${guest}.`
          : `Diskon ${amount} untuk ${guest} diberikan saat bill-nya dibayar di tablet lain. Kembalikan ${amount} kepada ${guest}.`,
      };
    }
    // Each tablet finds them in an order of its own, and has to know by the first that it is the same matter.
    const dishes = all
      .flatMap((one) => (one.kind === 'discount' ? [] : one))
      .toSorted((one, other) => (textOf(one.line.id) < textOf(other.line.id) ? -1 : 1));
    const names = dishes
      .map(({ line, quantity }) => `${formatQty(quantity)}× ${textOf(line.name)}`)
      .join(', ');
    const { ending } = first!;
    if (first!.kind === 'late') {
      const wish = ending ? 'Masukkan lagi supaya ikut ditagih.' : 'Buat bill baru supaya ikut ditagih.';
      return {
        orderId: `${key}:${textOf(dishes[0]!.line.id)}`,
        judul: 'Menu belum masuk bill',
        pesan: `${names} untuk ${guest} dipesan saat bill-nya ${ending ?? 'dibayar'} di sini. ${wish}`,
      };
    }
    if (first!.kind === 'missing') {
      const isKnownElsewhere = Boolean(dishes[0]!.line.synced_at);
      return {
        orderId: `terdesak:${key}:${textOf(dishes[0]!.line.id)}`,
        judul: 'Menu belum masuk bill',
        pesan: `${names} untuk ${guest} ditambah di sini saat bill-nya ${ending ?? 'diubah'} di tablet lain. Masukkan lagi supaya ikut ditagih.${isKnownElsewhere ? ` ${ONCE_ONLY}` : ''}`,
      };
    }
    const { line } = dishes[0]!;
    return overpaidNotice(key, {
      family: familyOf(textOf(line.id)),
      orderId: textOf(order.id),
      name: textOf(line.name),
      quantity: dishes.reduce((sum, { quantity }) => sum + toMilli(quantity), 0) / 1000,
      worth: dishes.reduce((sum, dish) => sum + worthOf(dish), 0),
      guest,
      number: textOf(order.local_order_number),
      method: textOf(order.payment_method),
      isByQris: tookQris(order) && dishes.some(({ alsoPaid = [] }) => alsoPaid.some(tookQris)),
      returned: tookQris(order) ? returned.get(order.id) : undefined,
      drawer: drawers.get(order.shift_id) ?? 'kasir',
    });
  });
}

/** The parts of a payment that has just come from the server stand in its own list. */
function hasQrisPart({ pembayaran: parts }: PulledRow): boolean {
  return (typeof parts === 'string' ? parts : JSON.stringify(parts ?? '')).includes('"qris"');
}

function matterOf(trouble: BillTrouble): string {
  const matter = `${trouble.kind}:${textOf(trouble.order.id)}`;
  // A portion may stand in another line for each tablet.
  return trouble.kind === 'overpaid' ? `${matter}:${familyOf(textOf(trouble.line.id))}` : matter;
}

/** Of what the guest paid, the part for these portions: with tax, service and discounts. */
function paidFor({ line, order, quantity }: Portion & { quantity: number }, wholeDiscount: number): number {
  const onDishes = Math.max(0, Number(order.discount_amount ?? 0) - wholeDiscount);
  const goods = Number(order.subtotal ?? 0) - onDishes;
  const own = (Number(line.discount_amount ?? 0) * quantity) / Number(line.quantity);
  const price = priceTimesQty(Number(line.unit_price), quantity) - own;
  return Math.round(goods > 0 ? (Number(order.total) * price) / goods : price);
}
