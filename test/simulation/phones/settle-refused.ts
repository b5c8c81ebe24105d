import { guestsNamed } from './room';
import type { Till } from './till';

/**
 * Where another tablet's payment counts, guests have paid twice, unless both were taken for the same transfer. Then
 * both may have given something back.
 */
export async function settleRefused({ app, counter, room, booked }: Till): Promise<string> {
  const refused = await app.listFailedPushOrders(counter.outlet.id);
  return refused
    .map(({ id, pembeli, total }) => {
      const guests = guestsNamed(room, pembeli);
      const back = Math.min(total, Math.max(-(booked.get(id)?.back ?? 0), guests.surplus));
      guests.returned += back;
      return `gives ${pembeli} ${back} back, as ${total} were refused`;
    })
    .join();
}
