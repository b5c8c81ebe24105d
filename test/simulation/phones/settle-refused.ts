import { guestsNamed } from './room';
import type { Till } from './till';
import { maybeBookedTwice, readNotices } from './told';

/**
 * Where another tablet's payment counts, guests have paid twice, unless both were taken for the same transfer. Then
 * both may have given something back.
 */
export async function settleRefused({ app, counter, room, booked }: Till): Promise<string> {
  const refused = await app.listFailedPushOrders(counter.outlet.id);
  const notices = await readNotices(room.tills);
  return refused
    .map(({ id, pembeli, total }) => {
      const guests = guestsNamed(room, pembeli);
      const { taken = 0, back: before = 0 } = booked.get(id) ?? {};
      const { surplus } = guests;
      // Other money of theirs may still be booked twice: they get back what they have given here all the same.
      const twice = surplus < 0 && before === 0 ? maybeBookedTwice(guests, notices) : [];
      const theirs = twice.length > 0 ? Math.min(taken, surplus + sumOf(twice)) : surplus;
      const back = Math.min(total, Math.max(-before, theirs));
      guests.returned += back;
      return `gives ${pembeli} ${back} back, as ${total} were refused`;
    })
    .join();
}

const sumOf = (amounts: readonly number[]) => amounts.reduce((sum, amount) => sum + amount, 0);
