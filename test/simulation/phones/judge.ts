import { QueryClient } from '@tanstack/react-query';
import { formatRupiah } from '@/lib/money/money';
import { textOf } from '@/lib/parse-object';
import { lateLines } from '@/sync/bills/late-lines';
import { MAYBE_SAME_MONEY } from '@/sync/ground/pending-money';
import type { App } from '#test/simulation/program';
import { guestsNamed, type Room } from './room';
import type { Till } from './till';
import { knownToBeBack, maybeBookedTwice, readNotices } from './told';

/** Of what a dish cost, beside the others of its bill. */
const MOST_ROUNDED = 500;

/** Where money or dishes are other than people know, and nobody was told of just that. */
export async function findFaults(tills: readonly Till[], room: Room): Promise<string[]> {
  const { records } = room.business.sync;
  const orders = records.rows('orders');
  const open = orders.filter(({ status }) => status === 'open' || status === 'ready');
  const notices = await readNotices(tills);
  const told = notices.map(({ text }) => text);
  for (const { name, text } of notices) room.tell(`${name} reads: ${text}`);
  const refused = tills.flatMap(({ tablet }) =>
    tablet.database
      .selectValues(
        `SELECT order_items.id FROM order_items JOIN orders ON orders.id = order_id
         WHERE orders.is_dirty = 1 AND push_gagal > 0`,
      )
      .map(textOf),
  );
  return [
    ...room.faults,
    ...open.map(({ id, customer_name }) => `${textOf(customer_name)} never pays ${textOf(id)}`),
    ...room.guests.flatMap((guests) =>
      guests.surplus === 0 ||
      // Of the two payments for a dish, only one may have had the discount on its bill.
      isSumOfSome(
        -guests.surplus,
        [...maybeBookedTwice(guests, notices), ...knownToBeBack(guests, notices)],
        MOST_ROUNDED + guests.discounts,
      )
        ? []
        : [`${guests.names[0]} has paid ${guests.surplus} too much, and nobody knows`],
    ),
    ...(await Promise.all(tills.map(misnamedRefusals))).flat(),
    ...room.dishes.faults(
      orders
        .filter((order) => open.includes(order) || order.status === 'paid')
        .flatMap((order) => {
          const lines = records.under('order_items', order.id).map(({ data }) => data);
          // Some servers leave on a paid bill what came too late for its payment.
          const late = lateLines({ order, lines });
          return lines
            .filter(({ id, cancelled }) => !cancelled && !late.has(id))
            .map(({ id, quantity }) => ({
              id: textOf(id),
              quantity: Number(quantity),
              orderId: textOf(order.id),
              isPaid: order.status === 'paid',
              isUndone: false,
            }));
        }),
      ({ name, orders: on, surplus, isPaidTwice }, family) => {
        // Whoever hears of a refused payment sees what it was for.
        if (refused.some((id) => id.startsWith(family))) return true;
        const { names } = guestsNamed(room, records.find('orders', on[0])?.data.customer_name);
        const isAbout = (text: string) =>
          text.includes(`${Math.abs(surplus)}× ${name}`) &&
          names.some((guest) => text.includes(` untuk ${guest} `)) &&
          text.includes('Kembalikan') === surplus > 0 &&
          // Who finds the money at the bank once would keep it.
          (isPaidTwice || !text.includes(MAYBE_SAME_MONEY));
        return told.some(isAbout);
      },
    ),
  ];
}

function isSumOfSome(sum: number, [first, ...others]: readonly number[], within: number): boolean {
  if (first === undefined) return false;
  return (
    Math.abs(sum - first) < within ||
    isSumOfSome(sum - first, others, within) ||
    isSumOfSome(sum, others, within)
  );
}

/** Whoever hears that a payment was refused gives back what it says. */
async function misnamedRefusals({ name, app, counter, booked }: Till): Promise<string[]> {
  const { unsentMoneyQuery }: Partial<App> = app;
  // Versions from before it tell nothing of that.
  if (!unsentMoneyQuery) return [];
  const { refused } = await new QueryClient().fetchQuery(unsentMoneyQuery(counter.outlet.id));
  const [told = ''] = refused.text;
  const orders = await app.listFailedPushOrders(counter.outlet.id);
  return orders
    .filter(({ id }) => booked.has(id))
    .map(({ id, pembeli }) => `${pembeli} ${formatRupiah(booked.get(id)!.due)}`)
    .filter((payment) => !told.includes(payment) && !/^\d+ pembayaran/.test(told))
    .map((payment) => `${name} took ${payment}, and reads: ${told}`);
}
