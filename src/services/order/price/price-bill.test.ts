import { expect, test } from 'vitest';
import { sumLineNet } from '@/lib/money/order-totals';
import type { AppliedDiscount, CartLine } from '@/lib/order/cart-line';
import { newId } from '@/lib/uuid';
import { promotion } from '#test/promotions';
import { NO_OFFERS, type Offers } from './offers';
import { priceBill, type PricedBill } from './price-bill';

const PRICES = { kopi: 18_000, nasi: 25_000, kue: 22_000, pisang: 12_000 };
type Dish = keyof typeof PRICES;

const HAPPY = promotion({ id: 'happy', type: 'time_promo', item_id: 'kopi', value: 20, ...until('17:00') });
const RUPIAH = promotion({ id: 'seribu', item_id: 'kopi', value_type: 'nominal', value: 1000 });
const CAKE = promotion({
  id: 'kue',
  type: 'buy_x_get_y',
  item_id: 'nasi',
  get_item_id: 'kue',
  ...until('17:00'),
});
const HALF = promotion({
  id: 'separuh',
  type: 'buy_x_get_y',
  item_id: 'kopi',
  buy_qty: 2,
  get_item_id: 'pisang',
  get_discount_pct: 50,
  ...until('17:00'),
});
const SNACK = promotion({ ...CAKE, id: 'camilan', get_item_id: 'pisang' });
const OTHER_SNACK = promotion({ ...HALF, id: 'camilan lain', buy_qty: 1 });
const TENTH = promotion({ id: 'sepuluh', type: 'discount_order', value: 10, ...until('17:00') });

/** One bill at one table, on one afternoon. */
class Table {
  bill: PricedBill = { items: [], orderDiscount: null, hadiahDitarik: [] };
  saved: PricedBill | null = null;
  offers: Offers;
  time = '16:50';
  refused = new Set<string>();

  constructor(...promotions: Offers['promotions']) {
    this.offers = { ...NO_OFFERS, promotions };
    this.setPrices(PRICES);
  }

  setPrices(prices: Partial<typeof PRICES>): void {
    const items = Object.entries({ ...PRICES, ...prices }).map(([id, base_price]) => ({
      id,
      name: id,
      base_price,
      category_id: null,
      jual_pecahan: 0,
      is_active: 1,
      is_available: 1,
      is_taxable: 1,
      is_service_charged: 1,
    }));
    this.offers = { ...this.offers, items: new Map(items.map((item) => [item.id, item])) };
  }

  sellOut(dish: Dish): this {
    const item = { ...this.offers.items.get(dish)!, is_available: 0 };
    this.offers = { ...this.offers, items: new Map(this.offers.items).set(dish, item) };
    return this;
  }

  offer(...promotions: Offers['promotions']): this {
    this.offers = { ...this.offers, promotions };
    return this;
  }

  add(dish: Dish, quantity = 1): this {
    return this.change((items) => [...items, line(dish, quantity)]);
  }

  set(dish: Dish, quantity: number): this {
    const found = this.bill.items.find((one) => one.menu_item_id === dish && !one.added_by_promo);
    return this.change((items) =>
      items.flatMap((one) => (one !== found ? one : quantity > 0 ? { ...one, quantity } : [])),
    );
  }

  change(change: (items: readonly CartLine[]) => readonly CartLine[], joined?: string[][]): this {
    const { bill, saved, offers, time } = this;
    this.bill = priceBill(
      {
        ...bill,
        items: change(bill.items),
        saved,
        joined,
        declinedFreePromos: this.refused,
        priceLevelId: null,
      },
      offers,
      at(time),
    );
    return this;
  }

  refuseGift(): this {
    const gift = this.bill.items.find((one) => one.added_by_promo)!;
    this.refused.add(gift.added_by_promo!);
    this.change((items) => items.filter((one) => one !== gift));
    if (gift.diproses) this.bill = { ...this.bill, hadiahDitarik: [{ ...gift, discount: null }] };
    return this;
  }

  save(time = this.time): this {
    const ordered_at = at(this.time).toISOString();
    const items = this.bill.items.map((one) => ({
      ordered_at,
      ...one,
      jumlah_tersimpan: one.quantity,
    }));
    this.saved = this.bill = { ...this.bill, items };
    this.time = time;
    // Whoever opens the bill again knows only what is stored.
    this.refused = new Set();
    return this;
  }

  /** The kitchen has made all that is saved. */
  cook(): this {
    const items = this.bill.items.map((one) => ({ ...one, diproses: true as const }));
    this.saved = this.bill = { ...this.bill, items };
    return this;
  }

  /** One line is paid by itself, and leaves the bill. */
  payApart(dish: Dish, index = 0): this {
    const paid = this.bill.items.filter((one) => one.menu_item_id === dish)[index];
    this.saved = this.bill = { ...this.bill, items: this.bill.items.filter((one) => one !== paid) };
    return this;
  }

  join({ bill }: Table): this {
    const bills = [this.bill.items, bill.items];
    this.saved = this.bill = { ...this.bill, items: bills.flat() };
    return this.change(
      (all) => all,
      bills.map((items) => items.map(({ line_id }) => line_id)),
    );
  }

  get gifts(): number {
    return this.bill.items.reduce((sum, one) => sum + (one.added_by_promo ? one.quantity : 0), 0);
  }

  get total(): number {
    const { items, orderDiscount } = this.bill;
    return sumLineNet(items) - (orderDiscount?.amount ?? 0);
  }
}

const { nasi, kopi, pisang } = PRICES;

test('what was saved costs the same whenever it is opened, and new portions the prices of then', () => {
  const table = new Table(HAPPY, CAKE, TENTH).add('kopi').add('nasi').set('nasi', 3).save('17:30');
  const before = table.bill;
  expect(table.total).toBe(((kopi * 8) / 10 + 3 * nasi) * 0.9);
  table.setPrices({ kopi: 20_000, nasi: 30_000 });
  table.offers = { ...table.offers, promotions: [...table.offers.promotions, promotion({ value: 90 })] };
  expect(table.change((items) => [...items]).bill).toEqual(before);

  table.offers = { ...table.offers, promotions: [HAPPY, CAKE, TENTH] };
  // The discount of the whole bill is one of what comes later, too.
  expect(table.set('kopi', 2).total).toBe(((kopi * 8) / 10 + 20_000 + 3 * nasi) * 0.9);
  expect(table.set('kopi', 0).total).toBe((20_000 + 3 * nasi) * 0.9);
});

const FREE_CUP = promotion({ ...HALF, id: 'cangkir', get_item_id: 'kopi', get_discount_pct: 100 });
const HALF_CUP = promotion({ ...FREE_CUP, id: 'setengah', get_discount_pct: 50 });
const bothSnacks = () => new Table(SNACK, OTHER_SNACK).add('nasi').add('kopi').add('pisang', 2).save('17:30');
const half = () => new Table(HALF).add('kopi').add('kopi').add('pisang').save('17:30');

test.each<[string, () => Table, number]>([
  [
    'gifts stay after the hour',
    () => new Table(CAKE).add('nasi').save().set('nasi', 3).save('17:30'),
    3 * nasi,
  ],
  [
    'also where nobody knows their promotion any more',
    () => new Table(CAKE).add('nasi').save().offer().add('kopi'),
    nasi + kopi,
  ],
  [
    'until what earned them is called off',
    () => new Table(CAKE).add('nasi', 3).save('17:30').set('nasi', 1),
    nasi,
  ],
  [
    'which a dish of later does not mend',
    () => new Table(HALF).add('kopi', 2).add('pisang').save('17:30').set('kopi', 1).add('kopi'),
    2 * kopi + pisang,
  ],
  [
    'a promotion reaches back to nobody',
    () => new Table(late(HALF)).add('kopi').add('pisang').save('17:30').add('kopi'),
    2 * kopi + pisang,
  ],
  [
    'portions of its time count together',
    () => new Table(HALF).add('kopi').add('pisang').save('16:55').add('kopi'),
    2 * kopi + pisang / 2,
  ],
  [
    'joined while something is off whole bills, which neither of them had',
    () => new Table().add('kopi').save().offer(TENTH).join(new Table().add('nasi').save()),
    kopi + nasi,
  ],
  ['half a price stays', half, 2 * kopi + pisang / 2],
  ['half a price goes with its reason', () => half().set('kopi', 0), kopi + pisang],
  ['a reason that was paid apart still counts', () => half().payApart('kopi').payApart('kopi'), pisang / 2],
  ['a half of the reason paid, the other called off', () => half().payApart('kopi').set('kopi', 0), pisang],
  [
    'joined in its time',
    () => new Table(HALF).add('kopi', 2).save().join(new Table().add('pisang').save()),
    2 * kopi + pisang / 2,
  ],
  [
    'joined later',
    () => new Table(HALF).add('kopi', 2).save('17:30').join(new Table().add('pisang').save()),
    2 * kopi + pisang,
  ],
  [
    'rupiah are given once for a dish',
    () => new Table(RUPIAH).add('kopi').save().add('kopi', 2),
    3 * kopi - 1000,
  ],
  ['and by portion', () => new Table(RUPIAH).add('kopi', 2).save().set('kopi', 1), kopi - 500],
  [
    'and what one portion gives back goes to the next',
    () => new Table(RUPIAH).add('kopi', 2).save().set('kopi', 1).add('kopi'),
    2 * kopi - 1000,
  ],
  [
    'a percentage of each portion',
    () => new Table(promotion({ value: 50 })).add('kopi', 10).save().set('kopi', 7),
    3.5 * kopi,
  ],
  [
    'and once for what is weighed again',
    () =>
      new Table(RUPIAH)
        .change(() => [{ ...line('kopi', 1), satuan: 'kg' }])
        .save()
        .set('kopi', 1.5),
    1.5 * kopi - 1000,
  ],
  [
    'two promotions have given what is left of them',
    () =>
      new Table(FREE_CUP, HALF_CUP)
        .add('kopi', 3)
        .add('kopi', 3)
        .save()
        .payApart('kopi', 1)
        .change((items) => [...items]),
    0,
  ],
  ['two promotions give the same dish, each for its own', bothSnacks, nasi + kopi + pisang / 2],
  ['and the first takes back its own', () => bothSnacks().set('nasi', 0), kopi + 1.5 * pisang],
  ['and so does the other', () => bothSnacks().set('kopi', 0), nasi + pisang],
])('%s', (_, order, total) => {
  expect(order().total).toBe(total);
});

const savedLate = () => {
  const table = new Table(CAKE).add('nasi', 3);
  table.time = '17:05';
  return table.save();
};
const refused = () => new Table(CAKE).add('nasi').refuseGift().save();
test.each<[string, () => Table, number]>([
  ['or for what nobody knows any more', () => new Table(CAKE).add('nasi').save().offer().add('kopi'), 1],
  ['one portion less, saved after the hour', () => savedLate().set('nasi', 2), 2],
  ['the next dish', () => refused().add('kopi'), 0],
  ['the next that earns one', () => refused().add('nasi'), 1],
  ['the dishes of others', () => refused().join(new Table().add('kopi').save()), 0],
  [
    'the next dish, when it was paid apart',
    () => new Table(CAKE).add('nasi').save().payApart('kue').add('kopi'),
    0,
  ],
  ['the dish that comes once it is sold out', () => new Table(CAKE).sellOut('kue').add('nasi'), 0],
  [
    'the one before, which has its own',
    () => new Table(CAKE).add('nasi').save().sellOut('kue').add('nasi'),
    1,
  ],
])('each gift stands for what earned it: %s', (_, order, gifts) => {
  expect(order().gifts).toBe(gifts);
});

const made = () => new Table(CAKE).add('kopi').add('nasi').save().cook();
test.each<[string, () => Table, number]>([
  ['what earned it was called off', () => made().set('nasi', 0).save().add('nasi'), kopi + nasi],
  ['nobody wanted it', () => made().refuseGift().save().add('nasi'), kopi + 2 * nasi],
  [
    'its bill is joined',
    () => made().set('nasi', 0).save().join(new Table(CAKE).add('nasi').save()),
    kopi + nasi,
  ],
])('a made gift comes back for nothing, after %s', (_, order, total) => {
  const table = order();
  expect([table.total, table.gifts > 0]).toEqual([total, true]);
});

test('what one promotion has given stays its own when another one gives the same', () => {
  const [first, second] = [promotion({ ...SNACK, buy_qty: 2 }), promotion({ ...SNACK, id: 'camilan lain' })];
  const table = new Table();
  const onlyRuns = (one: typeof first) => {
    const promotions = [first, second].map((each) => ({ ...each, is_active: each === one ? 1 : 0 }));
    table.offers = { ...table.offers, promotions };
    return table;
  };
  onlyRuns(first).add('nasi', 2).save();
  onlyRuns(second).add('pisang').add('nasi', 2).save();
  const before = table.gifts;
  expect(onlyRuns(first).add('nasi', 2).gifts).toBe(before + 1);
});

test('an order promotion is chosen anew when dishes come, and staff have the last word', () => {
  const table = new Table(TENTH).add('kopi').save('17:30');
  expect(table.total).toBe(kopi * 0.9);
  table.offers = { ...table.offers, promotions: [TENTH, promotion({ type: 'discount_order', value: 20 })] };
  expect(table.change((items) => [...items]).total).toBe(kopi * 0.9);
  expect(table.add('kopi').total).toBe(2 * kopi * 0.8);
  const byHand: AppliedDiscount = { ...table.bill.orderDiscount!, source: 'manual', value: 5 };
  table.bill = { ...table.bill, orderDiscount: byHand };
  expect(table.add('kopi').total).toBe(3 * kopi * 0.95);
  table.bill = { ...table.bill, orderDiscount: null };
  expect(table.change((items) => items.slice(0, 1)).total).toBe(kopi * 0.9);
});

function at(time: string): Date {
  return new Date(`2026-05-01T${time}:00+07:00`);
}

function until(active_hours_end: string) {
  return { active_hours_start: '00:00', active_hours_end };
}

function late(one: Offers['promotions'][number]): Offers['promotions'][number] {
  return { ...one, active_hours_start: '17:20', active_hours_end: '23:59' };
}

function line(dish: Dish, quantity: number): CartLine {
  return {
    line_id: newId(),
    menu_item_id: dish,
    name: dish,
    quantity,
    variant_id: null,
    satuan: null,
    base_unit_price: 0,
    unit_price: 0,
    modifiers: [],
    notes: null,
    discount: null,
    is_taxable: 1,
    is_service_charged: 1,
    added_by_promo: null,
    teknisi_id: null,
  };
}
