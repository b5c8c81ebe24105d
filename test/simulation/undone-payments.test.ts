import { beforeAll, expect, test } from 'vitest';
import type { Business } from '#test/central-server/business';
import { heldRefusals, settleByHand, takeInAsOwnSale } from '#test/central-server/sync/reconciliation';
import type { Counter } from '#test/sale';
import type { PaymentKind } from '@/lib/money/payment-methods';
import { openCheckout, payAtCheckout } from './checkout';
import { linkTablets, playOut, switchOn } from './linked-tablets';
import { refund } from './outside';
import { PLAIN, settle } from './pairs/pair';
import type { App } from './program';
import { prepareStage, type Stage } from './simulation';

const IN_STOCK = 100_000;
const CASH = 9_000_000;
const BUDI = { customerId: null, name: 'Budi', phone: '0812345678', due: '2026-12-31' };
/** Two portions of a dish, and a bundle of two others. */
const SOLD = (2 + 2) * 15;
const WAYS = ['void', 'refund', 'partial refund'] as const;

let stage: Stage;
beforeAll(async () => {
  stage = await prepareStage();
});

interface Place {
  app: App;
  counter: Counter;
}

interface Story {
  business: Business;
  places: [Place, Place];
  orderId: string;
  /** While it happens, no tablet has a network. One may have it back before the others. */
  offline: (happen: () => Promise<unknown>, first?: Place) => Promise<void>;
  /** How much coffee each tablet misses, once both have heard of everything. */
  missing: () => Promise<number[]>;
}

/** Two tablets, or more, know the same unpaid bill. */
function withBill<Result>(play: (story: Story) => Promise<Result>, count = 2): Promise<Result> {
  const offline = new Set<number>();
  let opened = 0;
  const { time, business, tablets } = linkTablets(stage, 1, count, PLAIN, (fetch) => {
    const tablet = opened;
    opened += 1;
    return (url, request) =>
      offline.has(tablet) ? Promise.reject(new TypeError('Failed to fetch')) : fetch(url, request);
  });
  // Nobody takes over a bill while the server is that slow.
  business.habits.thinksForSeconds = 0;
  const hands = tablets.map((tablet) => ({ tablet }));
  return playOut({ time, tablets }, async () => {
    const places: Place[] = [];
    for (const tablet of tablets) {
      await switchOn(tablet);
      places.push({ app: tablet.app, counter: await tablet.app.openCounter(CASH) });
    }
    const [{ app, counter }] = places as [Place, Place];
    const [dish, other] = await app.cartOf(2, 1);
    const bundle = await app.getFirst<{ id: string }>('SELECT id FROM menu_items WHERE is_bundle = 1');
    const items = [dish!, { ...other!, menu_item_id: bundle!.id }];
    const { payment: _, ...bill } = app.cashSale(counter, items);
    const { orderId } = await app.saveOrderOpen({ ...bill, deliveryPartnerId: null });
    await settle(time, hands);
    // Offline, the one that opened the bill may take the money all the same.
    await places[1]!.app.holdOrder(orderId);
    return play({
      business,
      places: places as [Place, Place],
      orderId,
      offline: async (happen, first) => {
        for (const index of places.keys()) offline.add(index);
        await happen();
        if (first) {
          offline.delete(places.indexOf(first));
          await first.app.sinkronSegeraDanTunggu();
        }
        offline.clear();
      },
      missing: async () => {
        await settle(time, hands);
        const left = "SELECT quantity FROM outlet_stocks WHERE material_id = 'kopi'";
        return tablets.map(({ database }) => IN_STOCK - Number(database.selectValue(left)));
      },
    });
  });
}

async function pay({ app, counter }: Place, orderId: string, method: PaymentKind = 'cash'): Promise<void> {
  await payAtCheckout(app, counter, await openCheckout(app, orderId), { method }, BUDI);
}

async function undo({ app, counter }: Place, orderId: string, way: (typeof WAYS)[number]): Promise<void> {
  const { owner: userId, shiftId: activeShiftId } = counter;
  const undoing = { orderId, userId, activeShiftId, approvedBy: app.approvalBy(userId), reason: 'Salah' };
  if (way === 'void') return app.voidOrder(undoing);
  if (way === 'refund') return app.refundOrder(undoing);
  const line = await app.getFirst<{ id: string }>(
    'SELECT id FROM order_items WHERE order_id = ? AND quantity = 2',
    [orderId],
  );
  const items = [{ order_item_id: line!.id, quantity: 2 }];
  await app.refundOrderItems({ ...undoing, refundId: app.newId(), items });
}

const PAIRS = WAYS.flatMap((one) => WAYS.map((other) => [one, other] as const));

test.each(PAIRS.flatMap((ways) => [0, 1].map((first) => [...ways, first] as const)))(
  'where two tablets took the money for a bill, a %s and then a %s give back what each payment took, first on tablet %d',
  (one, other, first) =>
    withBill(async ({ places, orderId, offline, missing }) => {
      await offline(async () => {
        for (const place of places) await pay(place, orderId);
      });
      let left = 2 * SOLD;
      expect(await missing()).toEqual([left, left]);
      for (const [place, way] of [
        [first, one],
        [1 - first, other],
      ] as const) {
        await undo(places[place]!, orderId, way);
        left -= way === 'partial refund' ? SOLD / 2 : SOLD;
        expect(await missing()).toEqual([left, left]);
      }
      // The guests have paid twice, and got it back twice.
      const notices = await Promise.all(places.map(({ app }) => app.listKeptNotices()));
      expect(notices.flat()).toEqual([]);
    }),
);

test('a sale that is refunded on another tablet gives all back, and once where both refund it', () =>
  withBill(async ({ places, orderId, offline, missing }) => {
    await pay(places[1], orderId);
    expect(await missing()).toEqual([SOLD, SOLD]);
    await undo(places[0], orderId, 'refund');
    await offline(() => undo(places[1], orderId, 'refund'));
    expect(await missing()).toEqual([0, 0]);
  }));

const DOUBLED = [
  ['refund', 'void', 0, 72_000],
  ['refund', 'refund', 0, 72_000],
  ['refund', 'partial refund', 0, 50_000],
  ['partial refund', 'void', 0, 50_000],
  ['partial refund', 'refund', 0, 50_000],
  ['partial refund', 'partial refund', SOLD / 2, 50_000],
] as const;

test.each(
  DOUBLED.flatMap(([one, other, gone, money]) => [
    ['in cash', 'cash', one, other, gone, [money]] as const,
    ['on account', 'credit', one, other, gone, []] as const,
  ]),
)(
  'of a sale %s (by %s) that offline tablets undo by a %s and a %s the goods come back once, and the guest gives back what was too much',
  (_, kind, one, other, gone, money) =>
    withBill(async ({ places, orderId, offline, missing }) => {
      await pay(places[1], orderId, kind);
      await missing();
      await offline(async () => {
        await undo(places[0], orderId, one);
        await undo(places[1], orderId, other);
      });
      expect(await missing()).toEqual([gone, gone]);
      const notices = (await Promise.all(places.map(({ app }) => app.listKeptNotices()))).flat();
      const asked = notices.map(({ pesan }) => Number(/Rp\s([\d.]+)/.exec(pesan)![1]!.replaceAll('.', '')));
      expect(asked).toEqual(money);
    }),
);

test.each(['void', 'refund'] as const)(
  'what a guest got by a %s, and from the owner at the dashboard as well, goes back to the drawer that it came from',
  (way) =>
    withBill(async ({ business, places: [, seller], orderId, offline, missing }) => {
      await pay(seller, orderId);
      await missing();
      await offline(async () => {
        await undo(seller, orderId, way);
        refund(business, business.sync.records.find('orders', orderId)!.data);
      });
      await missing();
      const holder = await seller.app.getFirst<{ name: string }>('SELECT name FROM users WHERE id = ?', [
        seller.counter.seller,
      ]);
      const [notice] = await seller.app.listKeptNotices();
      expect(notice!.pesan).toContain(`untuk laci ${holder!.name}`);
    }),
);

test.each([
  ['refund', 'void'],
  ['refund', 'refund'],
  ['refund', 'partial refund'],
  ['refund', 'refund', 'refund'],
  ['refund', 'partial refund', 'refund'],
] as const)('a member whose sale offline tablets undo (%s, %s, %s) loses no other points', (...ways) =>
  withBill(async ({ places, offline, missing }) => {
    const [seller] = places;
    const { app, counter } = seller;
    const balances = 'SELECT id, total_points FROM loyalty_members WHERE total_points > 0';
    const member = await app.getFirst<{ id: string }>('SELECT id FROM loyalty_members ORDER BY id');
    const sell = async () => {
      const sale = app.cashSale(counter, await app.cartOf(2, 1));
      const loyalty = { pointsBase: sale.totals.subtotal, isBirthdayClaim: false };
      return app.saveOrder({ ...sale, loyaltyMemberId: member!.id, loyalty });
    };
    await sell();
    const gone = await missing();
    const before = await app.query(balances);
    expect(before).toHaveLength(1);
    const { orderId } = await sell();
    await missing();
    await offline(async () => {
      for (const [index, way] of ways.toReversed().entries()) await undo(places[index]!, orderId, way);
    });
    expect(await missing()).toEqual(gone);
    for (const place of places) expect(await place.app.query(balances)).toEqual(before);
  }, ways.length),
);

/** Offline, both take the money; the server lets that of the tablet count from which it hears first. */
async function payTwice(
  { business, places, orderId, offline, missing }: Story,
  kind: PaymentKind = 'cash',
): Promise<{ refused: Place; standing: Place }> {
  const [refused, standing] = places;
  await offline(async () => {
    await pay(refused, orderId, kind);
    await pay(standing, orderId);
  }, standing);
  expect(await missing()).toEqual([2 * SOLD, 2 * SOLD]);
  expect(business.sync.records.find('orders', orderId)!.data.shift_id).toBe(standing.counter.shiftId);
  return { refused, standing };
}

test.each([
  ['taken in cash', 'cash', undefined],
  ['owed', 'credit', undefined],
  ...WAYS.map((way) => [`taken in cash and given back by a ${way}`, 'cash', way] as const),
] as const)(
  'where the owner lets one of two payments count, nothing is left of the other, which was %s',
  (_, kind, way) =>
    withBill(async (story) => {
      const { business, orderId, missing } = story;
      const { refused, standing } = await payTwice(story, kind);
      if (way) await undo(refused, orderId, way);
      await missing();
      expect(heldRefusals(business).map((refusal) => settleByHand(business, refusal))).toEqual([false]);
      expect(await missing()).toEqual([SOLD, SOLD]);
      const { total } = business.sync.records.find('orders', orderId)!.data;
      for (const { app } of [refused, standing]) {
        expect(await app.query('SELECT id FROM refunds UNION ALL SELECT id FROM receivables')).toEqual([]);
        expect(await app.readExpectedCash(refused.counter.shiftId)).toBe(CASH);
        expect(await app.readExpectedCash(standing.counter.shiftId)).toBe(CASH + Number(total));
      }
      await undo(refused, orderId, 'refund');
      expect(await missing()).toEqual([0, 0]);
    }),
);

test('where the owner makes a sale of its own out of the other payment, its goods are gone until that is undone', () =>
  withBill(async (story) => {
    const { business, orderId, missing } = story;
    const { refused, standing } = await payTwice(story, 'credit');
    const sale = takeInAsOwnSale(business, heldRefusals(business)[0]!);
    expect(await missing()).toEqual([2 * SOLD, 2 * SOLD]);
    expect(await standing.app.query('SELECT order_id FROM receivables')).toEqual([{ order_id: sale }]);
    await undo(standing, sale, 'partial refund');
    expect(await missing()).toEqual([1.5 * SOLD, 1.5 * SOLD]);
    await undo(refused, orderId, 'refund');
    expect(await missing()).toEqual([SOLD / 2, SOLD / 2]);
  }));

test('what was counted since two tablets took the money stays so when one of the payments goes', () =>
  withBill(async (story) => {
    const { business, missing } = story;
    const { app, counter } = (await payTwice(story)).standing;
    const [coffee] = await app.readStockToCount(counter.owner, counter.outlet.id);
    const items = [{ materialId: 'kopi', qtySistem: coffee!.quantity, qtyFisik: IN_STOCK - SOLD }];
    await app.postStockOpname({ sesiId: app.newId(), userId: counter.owner, items });
    expect(await missing()).toEqual([SOLD, SOLD]);
    settleByHand(business, heldRefusals(business)[0]!);
    expect(await missing()).toEqual([SOLD, SOLD]);
  }));
