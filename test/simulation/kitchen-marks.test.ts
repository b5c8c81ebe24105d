/*
 * Checks that two tablets agree on a bill's dishes after each has marked a different one at the
 * same moment. The bill is made on the first tablet and settled onto the second, then both mark,
 * sync and are counted.
 */
import { expect, test } from 'vitest';
import { linkTablets, playOut, switchOn } from './linked-tablets';
import { PLAIN, settle } from './pairs/pair';
import { prepareStage } from './simulation';

const NETWORK_MS = 100;
const SOON_MS = 10_000;

test('two cooks who mark two dishes of one bill at the same moment don’t see either as due again', async () => {
  // The wait on each side makes a round trip take at least 200 ms, so neither tablet can hear of
  // the other's mark before making its own.
  const linked = linkTablets(await prepareStage(), 3, 2, PLAIN, (fetch, time) => async (url, request) => {
    await time.wait(NETWORK_MS);
    const response = await fetch(url, request);
    await time.wait(NETWORK_MS);
    return response;
  });
  const { time, tablets } = linked;
  await playOut(linked, async () => {
    for (const tablet of tablets) await switchOn(tablet);
    const [{ app }, { app: other }] = tablets as [(typeof tablets)[0], (typeof tablets)[0]];
    const { payment: _, ...bill } = app.cashSale(await app.openCounter(), await app.cartOf(1, 1));
    const { orderId } = await app.saveOrderOpen({ ...bill, deliveryPartnerId: null });
    const hands = tablets.map((tablet) => ({ tablet }));
    // The line ids are read from the first tablet but used on the second too, which must hold the
    // bill by then.
    await settle(time, hands);
    const lines = await app.query<{ id: string }>('SELECT id FROM order_items WHERE order_id = ?', [orderId]);
    await Promise.all([app.markLineServed(lines[0]!.id), other.markItemsMade(lines[1]!.id, 1, false)]);
    await time.wait(SOON_MS);
    const marks = "SELECT COUNT(*) FROM order_items WHERE status IN ('ready', 'served')";
    expect(tablets.map(({ database }) => database.selectValue(marks))).toEqual([2, 2]);
  });
});
