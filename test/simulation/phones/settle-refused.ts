import { guestsNamed } from './room';
import type { Till } from './till';
import { bookedTwice, readNotices } from './told';

/**
 * Where another tablet's payment counts, guests have paid twice, unless both were taken for the same transfer. Then
 * both may have given something back.
 */
export async function settleRefused({ app, counter, room, booked }: Till): Promise<string> {
  const refused = await app.listFailedPushOrders(counter.outlet.id);
  const told = (await readNotices(room.tills)).map(({ text }) => text);
  return refused
    .map(({ id, pembeli, total }) => {
      const guests = guestsNamed(room, pembeli);
      const { taken = 0, back: before = 0 } = booked.get(id) ?? {};
      // Other money of theirs may still be booked twice, but what they have given here was theirs.
      const theirs = Math.max(guests.surplus, Math.min(taken, guests.surplus + bookedTwice(guests, told)));
      const back = Math.min(total, Math.max(-before, theirs));
      guests.returned += back;
      return `gives ${pembeli} ${back} back, as ${total} were refused`;
    })
    .join();
}
