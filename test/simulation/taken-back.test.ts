import { beforeAll, expect, test } from 'vitest';
import type { Counter } from '#test/sale';
import { openCheckout, saveCart } from './checkout';
import { discountOf } from './dishes';
import { linkTablets, playOut, switchOn } from './linked-tablets';
import { PLAIN, settle } from './pairs/pair';
import type { App } from './program';
import { prepareStage, type Stage } from './simulation';
import type { Tablet } from './tablet';

const MINUTE_MS = 60_000;
const PLAIN_BILL = {
  orderType: 'delivery',
  deliveryFee: 0,
  notes: '',
  customerName: 'Budi',
  orderDiscount: null,
} as const;
const GIVEN = {
  deliveryFee: 10_000,
  notes: 'Tanpa es',
  customerName: 'Pak Budi',
  orderDiscount: discountOf(1000),
};
const AS_BEFORE = { delivery_fee: 0, notes: '', customer_name: 'Budi', discount_amount: 0 };

let stage: Stage;
beforeAll(async () => {
  stage = await prepareStage();
});

test.each([
  [0, 0],
  [5, 0],
  [0, -5],
  [-5, 0],
  [0, 5],
  [24 * 60, 0],
  [0, -24 * 60],
])(
  'what one tablet gives is gone for good once another takes it back, with clocks %i and %i minutes off',
  async (...minutesOff) => {
    const linked = linkTablets(stage, 5, 2, PLAIN);
    const { time, tablets, business } = linked;
    // Nobody takes over a bill while the server is that slow.
    business.habits.thinksForSeconds = 0;
    await playOut(linked, async () => {
      const [giver, taker] = tablets as [Tablet, Tablet];
      for (const [index, tablet] of tablets.entries()) tablet.clockError = minutesOff[index]! * MINUTE_MS;
      const [counter, other] = [await open(giver), await open(taker)];
      const hands = tablets.map((tablet) => ({ tablet }));
      await settle(time, hands);
      const bill = await begin(giver.app, counter);
      await settle(time, hands);
      for (const { app } of tablets) app.startAutoSync();
      await save(giver.app, counter, bill, GIVEN);
      await time.wait(2 * MINUTE_MS);
      expect(billOn(taker)).toMatchObject({ notes: 'Tanpa es' });
      await save(taker.app, other, bill, PLAIN_BILL);
      await time.wait(5 * MINUTE_MS);
      expect(tablets.map(billOn)).toEqual([AS_BEFORE, AS_BEFORE]);
    });
  },
);

test('what was taken back after the battery had died stays so, though the server had taken it unheard', async () => {
  let dies = false;
  const linked = linkTablets(stage, 5, 1, PLAIN, (fetch) => async (url, request) => {
    const response = await fetch(url, request);
    if (dies && url.endsWith('/sync/push')) linked.tablets[0]!.kill();
    return response;
  });
  const { time, tablets } = linked;
  await playOut(linked, async () => {
    const [tablet] = tablets as [Tablet];
    const counter = await open(tablet);
    const bill = await begin(tablet.app, counter);
    await settle(time, [{ tablet }]);
    dies = true;
    await save(tablet.app, counter, bill, GIVEN);
    await tablet.darkness;
    dies = false;
    await switchOn(tablet);
    await save(tablet.app, counter, bill, PLAIN_BILL);
    await settle(time, [{ tablet }]);
    expect(billOn(tablet)).toEqual(AS_BEFORE);
  });
});

async function open(tablet: Tablet): Promise<Counter> {
  await switchOn(tablet);
  return tablet.app.openCounter(9_000_000);
}

async function begin(app: App, counter: Counter): Promise<string> {
  app.useCartStore.setState({ items: await app.cartOf(2), ...PLAIN_BILL });
  return store(app, counter);
}

async function save(app: App, counter: Counter, bill: string, changes: object): Promise<void> {
  await app.holdOrder(bill);
  await openCheckout(app, bill);
  app.useCartStore.setState(changes);
  await store(app, counter);
}

async function store(app: App, counter: Counter): Promise<string> {
  const orderId = await saveCart(app, counter);
  app.useCartStore.getState().clearCart();
  return orderId;
}

const billOn = ({ database }: Tablet) =>
  database.selectObject(
    "SELECT delivery_fee, COALESCE(notes, '') AS notes, customer_name, discount_amount FROM orders",
  );
