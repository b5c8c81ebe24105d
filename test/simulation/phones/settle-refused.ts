import { guestsNamed } from './room';
import type { Till } from './till';

/** Where another tablet's payment counts, guests have paid twice, unless both were taken for the same transfer. */
export async function settleRefused({ app, counter, room }: Till): Promise<string> {
  const refused = await app.listFailedPushOrders(counter.outlet.id);
  return refused
    .map(({ pembeli, total }) => {
      const guests = guestsNamed(room, pembeli);
      const back = Math.min(total, Math.max(0, guests.surplus));
      guests.returned += back;
      return `gives ${pembeli} ${back} back, as ${total} were refused`;
    })
    .join();
}
