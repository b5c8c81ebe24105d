import { splitNote } from '@/lib/order/bill-notes';
import { textOf } from '@/lib/parse-object';
import { RENT_ITEM_ID } from '#test/central-server/arena/rent-bills';
import type { Tablet } from '#test/simulation/tablet';
import type { Book } from './book';
import type { Hand } from './hand';

/** What people have been told, and so what may be other than it should be until they have seen to it. */
export interface Told {
  texts: string[];
  /** By dish: portions to be paid back, and those that still have to be entered. */
  overpaid: Map<string, number>;
  missing: Map<string, number>;
  /** What was given off, and not deducted. */
  discounts: number[];
  /** Portions on payments that the server has refused, and those orders. */
  refused: Map<string, number>;
  refusedIds: string[];
  /** What came too late for a payment, and stands on a bill that the server has made. */
  billedAnew: Map<string, number>;
}

const DISHES = / untuk .*$/;

export async function readTold(hands: readonly Hand[], book: Book): Promise<Told> {
  const told: Told = {
    texts: [],
    overpaid: new Map(),
    missing: new Map(),
    discounts: [],
    refused: new Map(),
    refusedIds: [],
    billedAnew: billedAnew(hands[0]!),
  };
  const ofMatter = new Map<string, string[]>();
  for (const { tablet, counter } of hands) {
    for (const { orderId: matter, judul, pesan } of await tablet.app.listKeptNotices()) {
      told.texts.push(`${judul}: ${pesan}`);
      ofMatter.set(matter, [...(ofMatter.get(matter) ?? []), pesan]);
    }
    for (const { id, nomor, alasan } of await tablet.app.listFailedPushOrders(counter.outlet.id)) {
      told.texts.push(`${nomor}: ${alasan}`);
      told.refusedIds.push(id);
      for (const [dish, quantity] of dishesOn(id, tablet)) add(told.refused, dish, quantity);
    }
  }
  for (const texts of ofMatter.values()) {
    // As older versions call it, too.
    const discount = /^(?:Diskon|Potongan) Rp\s([\d.]+)/.exec(texts[0]!);
    if (discount) told.discounts.push(Number(discount[1]!.replaceAll('.', '')));
    const portions = texts[0]!.includes('Kembalikan') ? told.overpaid : told.missing;
    // Two tablets may tell the same matter, and one of them knows more of it.
    const most = new Map<string, number>();
    for (const text of texts) {
      // One dish may stand there twice, where its portions had come in two lines.
      const all = new Map<string, number>();
      for (const [dish, quantity] of dishesIn(text, book)) add(all, dish, quantity);
      for (const [dish, quantity] of all) most.set(dish, Math.max(quantity, most.get(dish) ?? 0));
    }
    for (const [dish, quantity] of most) add(portions, dish, quantity);
  }
  return told;
}

function billedAnew({ business: { sync } }: Hand): Told['billedAnew'] {
  const portions: Told['billedAnew'] = new Map();
  const made = sync.records.rows('orders').filter(({ notes }) => textOf(notes).startsWith(splitNote('')));
  for (const order of made.filter(({ asal_pusat }) => asal_pusat === 1)) {
    for (const { data } of sync.records.under('order_items', order.id)) {
      add(portions, textOf(data.menu_item_id), Number(data.quantity));
    }
  }
  return portions;
}

export function dishesIn(text: string, { dishes }: Book): [string, number][] {
  return text
    .replace(DISHES, '')
    .split(', ')
    .flatMap((one): [string, number][] => {
      const [, quantity, name] = /^([\d.,]+)× (.+)$/.exec(one) ?? [];
      if (!name) return [];
      // Rent is counted in rupiah, and told as one.
      if (name.startsWith('Sewa')) return [[RENT_ITEM_ID, Infinity]];
      const [dish] = [...dishes].find(([, known]) => known.name === name) ?? [];
      return dish ? [[dish, Number(quantity!.replace(',', '.'))]] : [];
    });
}

function dishesOn(orderId: string, { database }: Tablet): [string, number][] {
  const rows = database.selectArrays(
    `SELECT menu_item_id, SUM(CASE menu_item_id WHEN '${RENT_ITEM_ID}' THEN subtotal ELSE quantity END)
     FROM order_items WHERE order_id = ? AND cancelled = 0 GROUP BY 1`,
    [orderId],
  );
  return rows.map(([dish, quantity]) => [textOf(dish), Number(quantity)]);
}

function add(portions: Map<string, number>, dish: string, quantity: number): void {
  portions.set(dish, (portions.get(dish) ?? 0) + quantity);
}
