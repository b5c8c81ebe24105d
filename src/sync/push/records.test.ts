import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { openCounter } from '#test/sale';
import { openTestDatabase } from '#test/database';
import { query, run, runBatch } from '@/db/database';
import { insertQuietly } from '@/db/statements';
import { readJoinedVersions } from '@/sync/rows/told-rows';
import { PushPlace, sendingPace } from './push-place';
import { collectPushRecords } from './records';

let outletId: string;
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  outletId = (await openCounter()).outlet.id;
});

test("without the server's news, a pre-order that others may have changed stays here with its dishes", async () => {
  await preOrder('dikenal', 0);
  await preOrder('baru', 1);
  await run("UPDATE dining_reservations SET is_dirty = 1 WHERE id = 'dikenal'");
  const sent = (joined: string) => nextPreOrders(new PushPlace(joined));
  expect(await sent('[]')).toEqual(['baru', 'kopi-baru']);
  const joined = await readJoinedVersions(query);
  expect(await sent(joined)).toEqual(['dikenal', 'baru', 'kopi-dikenal', 'kopi-baru']);
  // Since then, another tablet may have changed it, too.
  await run("UPDATE dining_reservations SET notes = 'Dekat jendela' WHERE id = 'dikenal'");
  expect(await sent(joined)).toEqual(['baru', 'kopi-baru']);
});

test('however many wait, each pre-order leaves with its dishes, and one that the server has refused goes after it', async () => {
  const { rows } = sendingPace;
  onTestFinished(() => void Object.assign(sendingPace, { rows }));
  sendingPace.rows = 2;
  await preOrder('dikenal', 0);
  for (const id of ['a', 'b', 'c']) await preOrder(id, 1);
  const place = new PushPlace();
  expect(await nextPreOrders(place)).toEqual(['a', 'b', 'kopi-a', 'kopi-b']);
  expect(await nextPreOrders(place)).toEqual(['c', 'kopi-c', 'kopi-dikenal']);
});

async function nextPreOrders(place: PushPlace): Promise<unknown[]> {
  return (await collectPushRecords(outletId, place))
    .filter(({ table }) => table === 'dining_reservations' || table === 'reservasi_barang')
    .map(({ data }) => data.id);
}

/** With a dish that the server doesn't have. */
function preOrder(id: string, is_dirty: number): Promise<void> {
  const guest = { customer_name: 'Sri', reservation_date: '2026-05-01', arrival_time: '12:00' };
  const dish = { menu_item_id: 'kopi', item_name: 'Kopi', unit_price: 1, quantity: 1 };
  return runBatch([
    insertQuietly('dining_reservations', { id, outlet_id: outletId, ...guest, is_dirty }),
    insertQuietly('reservasi_barang', { id: `kopi-${id}`, reservation_id: id, ...dish, is_dirty: 1 }),
  ]);
}
