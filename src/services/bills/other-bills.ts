/*
 * Finds, starting from one order, the other unpaid bills that its buyer may want to settle as
 * well. The outlet's unpaid orders are read once and split by bill key: those of the same bill
 * become cards of their own and come first. Bills with another key come as the grouped cards of
 * Open Bill and are kept only where something ties them to the buyer, which `cocok` then names.
 */
import { bacaSerentak, type Query } from '@/db/database';
import { UNPAID_STATUS_SQL } from '@/db/order-status';
import { groupBy } from '@/lib/group-by';
import {
  arenaUnitName,
  groupBills,
  kunciBill,
  shownBuyer,
  type OpenBillCard,
  type UnpaidOrder,
} from '@/lib/order/open-bill';
import { normalNama } from '@/lib/people/buyer-name';
import { hpBisaKodePribadi, rapikanHP } from '@/lib/people/phone-field';
import { billsMadeItemsOnly, orderBillSummaries } from '@/services/order/bill/amounts-due';
import { readOpenBills, UNPAID_COLUMNS_SQL } from './open-bills';

type Order = UnpaidOrder & { outlet_id: string };

/** What the same buyer may want to pay too: the rest of this bill, and bills with his phone or name. */
export function billLainPembeli(orderId: string): Promise<OpenBillCard[]> {
  return bacaSerentak(async (read) => {
    // Read by its id alone, whatever its status, so an order that is already paid still leads to
    // the others.
    const [order] = await readOrders(read, 'o.id = ?', [orderId]);
    if (!order) return [];
    const unpaid = await readOrders(read, `o.outlet_id = ? AND o.${UNPAID_STATUS_SQL}`, [order.outlet_id]);
    const own = unpaid.filter((other) => kunciBill(other) === kunciBill(order));
    const rest = await separateCards(
      read,
      order,
      own.filter(({ id }) => id !== orderId),
    );
    // Numbers from all unpaid orders of the bill count, not only the one on the order asked about.
    const phones = new Set([order, ...own].flatMap((one) => phoneForMatch(one.customer_phone) ?? []));
    const name = normalNama(shownBuyer(order, arenaUnitName(order)));
    // With no guest bill, name or number to compare, no other card could match, which spares
    // reading them.
    if (!order.tagihan_tamu_id && !name && phones.size === 0) return rest;

    const phonesOf = groupBy(unpaid, kunciBill);
    // The strongest tie wins: the guest bill, then the phone, then the name. A card with both the
    // same phone and the same name is marked 'hp'; one without a tie gets undefined and is dropped
    // below.
    const matchOf = (card: OpenBillCard): OpenBillCard['cocok'] => {
      if (card.tagihanId && card.tagihanId === order.tagihan_tamu_id) return 'tagihan';
      const known = (phonesOf.get(card.kunci) ?? []).map((one) => phoneForMatch(one.customer_phone));
      if (known.some((phone) => phone !== null && phones.has(phone))) return 'hp';
      return name && normalNama(card.nama) === name ? 'nama' : undefined;
    };
    // Here the bills that their table shows belong in the result too, hence `true`.
    const others = (await readOpenBills(read, order.outlet_id, true)).filter(
      (card) => card.kunci !== kunciBill(order) && !card.orderIds.includes(orderId),
    );
    return [
      ...rest,
      ...others.flatMap((card) => {
        const cocok = matchOf(card);
        return cocok ? [{ ...card, cocok }] : [];
      }),
    ];
  });
}

function readOrders(read: Query, condition: string, values: string[]): Promise<Order[]> {
  // The condition becomes part of the SQL text, so values go in as `?` and follow in `values` in
  // the same order.
  return read<Order>(
    `SELECT ${UNPAID_COLUMNS_SQL}, o.outlet_id FROM orders AS o
     LEFT JOIN dining_tables AS meja ON meja.id = o.table_id WHERE ${condition} ORDER BY o.created_at, o.id`,
    values,
  );
}

/** Orders of the same bill that have to be paid by themselves, one card each. */
async function separateCards(read: Query, asked: Order, orders: readonly Order[]): Promise<OpenBillCard[]> {
  if (orders.length === 0) return [];
  const madeOnly = await billsMadeItemsOnly(asked.outlet_id, read);
  const summaries = await orderBillSummaries(
    orders.map(({ id }) => id),
    madeOnly,
    read,
  );
  // Each order is grouped alone, as together they would share one bill key. The key made from the
  // order's id keeps their cards apart.
  return orders.flatMap((order) =>
    groupBills([{ ...order, ...summaries.get(order.id)! }], madeOnly).map((card) => ({
      ...card,
      kunci: `nota:${order.id}`,
      meja: [],
      kodePribadi: null,
      hp: null,
      cocok: 'bill' as const,
    })),
  );
}

/** A made-up number says nothing about who somebody is. */
function phoneForMatch(typed: string | null): string | null {
  return typed && hpBisaKodePribadi(typed) ? rapikanHP(typed).hp : null;
}
