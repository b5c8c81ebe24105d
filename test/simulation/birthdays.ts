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
  const claim = 'SELECT 1 FROM loyalty_birthday_claims WHERE member_id = ?';
  return world.random(4) === 0 && tablet.database.selectValue(claim, [memberId]) === undefined;
}

/** Two tablets gave the same member a birthday discount, and one of them hasn't told anybody. */
export function untoldBirthdays(
  { sync: { records } }: Business,
  { cashier, tablet: { database } }: Counters,
  all: readonly Counters[],
): string[] {
  const isPaid = ({ orderId }: BirthdaySale) => records.find('orders', orderId)?.data.status === 'paid';
  const given = all.flatMap((counter) => counter.cashier.birthdays).filter(isPaid);
  const isTold = ({ orderId }: BirthdaySale) =>
    database.selectValue("SELECT 1 FROM app_settings WHERE key = 'uang_silang:' || ?", [orderId]) === 1;
  return cashier.birthdays.filter(isPaid).flatMap((own) =>
    given
      .filter((other) => other.memberId === own.memberId && other.orderId !== own.orderId)
      .filter(({ emptied }) => emptied === own.emptied)
      .filter((other) => !isTold(own) && !isTold(other))
      .map(({ orderId }) => `${textOf(own.memberId)} had a birthday in ${own.orderId} and ${orderId}`),
  );
}
