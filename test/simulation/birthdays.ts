import { textOf } from '@/lib/parse-object';
import type { Business } from '#test/central-server/business';
import type { Cashier } from './cashier';
import type { Counters } from './counters';

export interface BirthdaySale {
  memberId: string;
  orderId: string;
  /** How often the outlet had been emptied: then, nobody knows of earlier birthdays any more. */
  emptied: number;
}

/** As the counter does, for whoever hasn't had it this year as far as the tablet knows. */
export function hasBirthday({ tablet, world }: Cashier, memberId: string): boolean {
  const claim = `SELECT 1 FROM loyalty_birthday_claims LEFT JOIN orders ON orders.id = order_id
    WHERE member_id = ? AND (orders.id IS NULL OR orders.status = 'paid' AND refunded_at IS NULL)`;
  return world.random(4) === 0 && tablet.database.selectValue(claim, [memberId]) === undefined;
}

/** Nobody hears of a discount that the server has refused, nor of one whose goods had come back by then. */
const UNHEARD = `SELECT 1 FROM refunds WHERE order_id = ?1
  UNION ALL SELECT 1 FROM loyalty_birthday_claims JOIN tolakan_baris ON baris_id = loyalty_birthday_claims.id
  WHERE order_id = ?1 AND gagal >= 3`;

/** Two tablets gave the same member a birthday discount, and one of them hasn't told anybody. */
export function untoldBirthdays(
  { sync: { records } }: Business,
  { cashier, tablet: { database } }: Counters,
  all: readonly Counters[],
): string[] {
  const countedAt = (counter: Counters) =>
    counter.cashier.birthdays.filter(
      ({ orderId }) =>
        records.find('orders', orderId)?.data.status === 'paid' &&
        counter.tablet.database.selectValue(UNHEARD, [orderId]) === undefined,
    );
  const given = all.flatMap(countedAt);
  const isTold = ({ orderId }: BirthdaySale) =>
    database.selectValue("SELECT 1 FROM app_settings WHERE key = 'uang_silang:' || ?", [orderId]) === 1;
  return given
    .filter((own) => cashier.birthdays.includes(own))
    .flatMap((own) =>
      given
        .filter((other) => other.memberId === own.memberId && other.orderId !== own.orderId)
        .filter(({ emptied }) => emptied === own.emptied)
        .filter((other) => !isTold(own) && !isTold(other))
        .map(({ orderId }) => `${textOf(own.memberId)} had a birthday in ${own.orderId} and ${orderId}`),
    );
}
