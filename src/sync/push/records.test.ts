import { expect, test } from 'vitest';
import { openCounter } from '#test/sale';
import { openTestDatabase } from '#test/database';
import { query, run, runBatch } from '@/db/database';
import { insertQuietly } from '@/db/statements';
import { readJoinedVersions } from '@/sync/rows/told-rows';
import { PushPlace } from './push-place';
import { collectPushRecords } from './records';

test("without the server's news, a pre-order that others may have changed stays here with its dishes", async () => {
  await openTestDatabase({ sample: true });
  const { outlet } = await openCounter();
  const guest = { customer_name: 'Sri', reservation_date: '2026-05-01', arrival_time: '12:00' };
  for (const id of ['dikenal', 'baru']) {
    await runBatch([
      insertQuietly('dining_reservations', {
        id,
        outlet_id: outlet.id,
        ...guest,
        is_dirty: id === 'baru' ? 1 : 0,
      }),
      insertQuietly('reservasi_barang', {
        id: `kopi-${id}`,
        reservation_id: id,
        menu_item_id: 'kopi',
        item_name: 'Kopi',
        unit_price: 1,
        quantity: 1,
        is_dirty: 1,
      }),
    ]);
  }
  await run("UPDATE dining_reservations SET is_dirty = 1 WHERE id = 'dikenal'");
  const sent = async (joined: string) =>
    (await collectPushRecords(outlet.id, new PushPlace(joined)))
      .filter(({ table }) => table === 'dining_reservations' || table === 'reservasi_barang')
      .map(({ data }) => data.id);
  expect(await sent('[]')).toEqual(['baru', 'kopi-baru']);
  const joined = await readJoinedVersions(query);
  expect(await sent(joined)).toEqual(['dikenal', 'baru', 'kopi-dikenal', 'kopi-baru']);
  // Since then, another tablet may have changed it, too.
  await run("UPDATE dining_reservations SET notes = 'Dekat jendela' WHERE id = 'dikenal'");
  expect(await sent(joined)).toEqual(['baru', 'kopi-baru']);
});
