/*
 * Drives the cart store through its own actions, as a screen would: how lines merge, what outlives
 * a sale, how discounts follow the quantity and what a price lock holds back. The tests share one
 * store, which is put back before each of them. Nothing is mocked here, so the expected rupiah can
 * be worked out by hand from a coffee of 18,000. `resume` takes its line from `addItem`, so the
 * tests of stored bills rest on that action too.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import type { AppliedDiscount } from '@/lib/order/cart-line';
import { calculateOrderTotals } from '@/lib/money/order-totals';
import type { MemberBenefits } from '@/services/customers/member-benefits';
import type { ResumedOrder } from '@/services/order/bill/resume-order';
import { approvalBy } from '#test/accounts';
import { startWork } from '#test/work-time';
import { NO_OFFERS } from '@/services/order/price/offers';
import { useCartStore, type NewCartLine } from './cart.store';
import { useOffers } from './offers.store';

/**
 * Reads the state anew at each call. A change makes a new state object, so one kept from before an
 * action would still show the old items.
 */
const cart = () => useCartStore.getState();
const quantities = () => cart().items.map(({ quantity }) => quantity);
const coffee: NewCartLine = {
  menu_item_id: 'kopi',
  variant_id: null,
  name: 'Kopi',
  base_unit_price: 18_000,
  modifiers: [],
};
const options = (...ids: string[]) =>
  ids.map((id) => ({ modifier_id: 'm', option_id: id, option_name: id, price: 1000 }));

beforeEach(() => {
  useCartStore.setState(useCartStore.getInitialState(), true);
  // Comes after the cart: new offers reprice whatever the cart holds, which by now is the empty
  // one.
  useOffers.setState(NO_OFFERS);
});

// The numbers are the quantities per line afterwards: [3] is one line of 1 + 2, [1, 1] two lines
// that stayed apart. A weight of 0 adds no line, where a counted dish would be raised to 1.
test.each<[string, Partial<NewCartLine>, Partial<NewCartLine>, number[]]>([
  ['equal lines', {}, { quantity: 2 }, [3]],
  ['equal options in another order', { modifiers: options('a', 'b') }, { modifiers: options('b', 'a') }, [2]],
  ['one more option', { modifiers: options('a') }, { modifiers: options('a', 'b') }, [1, 1]],
  ['another variant', {}, { variant_id: 'panas' }, [1, 1]],
  ['a note on the new line', {}, { notes: 'tanpa gula' }, [1, 1]],
  ['a note on the old line', { notes: 'tanpa gula' }, {}, [1, 1]],
  ['what is weighed', { satuan: 'kg', quantity: 0.5 }, { satuan: 'kg', quantity: 0.5 }, [0.5, 0.5]],
  ['nothing on the scales', {}, { satuan: 'kg', quantity: 0 }, [1]],
])('%s', (_, first, second, expected) => {
  cart().addItem({ ...coffee, ...first });
  cart().addItem({ ...coffee, ...second });
  expect(quantities()).toEqual(expected);
});

// The second add merges into the first line, whose id stays the same, so `ke` is what tells the
// two highlights apart.
test('a line hit twice is highlighted twice', () => {
  cart().addItem(coffee);
  cart().addItem(coffee);
  expect(cart().sorotBaris).toEqual({ lineId: cart().items[0]!.line_id, ke: 2 });
});

// Compares by identity, so an equal copy would fail. The first line has to stay the same object
// even though the order discount goes from 900 to 2700 as a second line comes in.
test('what another dish leaves as it was is not drawn again', () => {
  cart().addItem(coffee);
  cart().setItemDiscount(cart().items[0]!.line_id, percent(50));
  cart().setOrderDiscount(percent(10));
  const { items } = cart();
  cart().reprice();
  expect(cart().items).toBe(items);
  cart().addItem({ ...coffee, notes: 'tanpa gula' });
  expect(cart().items[0]).toBe(items[0]);
});

// Setting the last quantity to 0 has to end in the state that `clearCart` gives. The ids of the
// sales differ, because a new sale draws its own.
test('a new sale whose last line goes starts anew, exactly as after the bin', () => {
  const given = () => {
    cart().addItem(coffee);
    cart().setPriceLevel('grosir', approvalBy('manajer'), 'kasir');
    cart().setMemberHarga({ jenis: 'arena', id: 'a', nama: 'Ratna', hp: '' });
    cart().setCustomer({ customerName: 'Ratna' });
    cart().setOrderDiscount(percent(50));
    cart().setLoyaltyInfo(member);
  };
  given();
  cart().clearCart();
  const emptied = { ...cart() };
  given();
  cart().updateQty(cart().items[0]!.line_id, 0);
  // The next sale is stored as another one.
  expect(cart()).toEqual({ ...emptied, saleId: expect.any(String) });
  // Without this, both ways could agree on leaving something behind. The level stays because
  // `notePricesOf` wasn't called, so it counts as the counter's own.
  expect(cart()).toMatchObject({ items: [], priceLevelId: 'grosir', orderDiscount: null, loyaltyInfo: null });
});

test('guests whose only dish was a slip keep their table and what they have paid for it', () => {
  const place = { tableId: 'meja-1', reservationId: 'reservasi' };
  cart().setTable(place.tableId);
  // Has to follow `setTable`: with an empty cart, going to another table drops the reservation.
  cart().setReservationId(place.reservationId);
  cart().addItem(coffee);
  cart().removeItem(cart().items[0]!.line_id);
  expect(cart()).toMatchObject({ items: [], ...place });
});

test('whoever is served in between, elsewhere, is not given what others paid for their table', () => {
  const leaveTable = [() => cart().setOrderType('takeaway'), () => cart().setTable('meja-2')];
  for (const leave of leaveTable) {
    // The first round ends as takeaway without a table, so the second has to sit down again first.
    cart().setOrderType('dine_in');
    cart().setTable('meja-1');
    cart().setReservationId('reservasi');
    leave();
    expect(cart().reservationId).toBeNull();
  }
});

// The coffee makes the difference from the test before: once there is a line, neither the move nor
// the order type drops the reservation.
test('guests who have ordered keep what they paid for their table when they move', () => {
  cart().setTable('meja-1');
  cart().setReservationId('reservasi');
  cart().addItem(coffee);
  cart().setTable('meja-2');
  cart().setOrderType('takeaway');
  expect(cart()).toMatchObject({ tableId: null, reservationId: 'reservasi' });
});

test('a partner whose only dish was a slip still sells the next one, at his own prices', () => {
  cart().setOrderType('delivery');
  cart().setDeliveryPartner('kurir');
  cart().setPriceLevel('mitra');
  cart().addItem(coffee);
  cart().updateQty(cart().items[0]!.line_id, 0);
  expect(cart()).toMatchObject({ items: [], deliveryPartnerId: 'kurir', priceLevelId: 'mitra' });
});

// `modeTambah` marks a bill that exists already, so losing the last line doesn't start a new sale.
test('players whose last dish is taken off again are still the ones who order', () => {
  cart().setCustomer({ customerName: 'Ratna' });
  cart().setModeTambah({ nama: 'Meja 3', kembali: '/arena' });
  cart().addItem(coffee);
  cart().removeItem(cart().items[0]!.line_id);
  expect(cart()).toMatchObject({ items: [], customerName: 'Ratna', modeTambah: { nama: 'Meja 3' } });
});

describe('what is given in percent is that percentage of what is in the cart now', () => {
  const line = () => cart().items[0]!;
  const amounts = () => [line().discount?.amount, cart().orderDiscount?.amount, cart().loyaltyDiscountAmount];

  test('on lines, on all of them and for the member, whose cap holds', () => {
    cart().addItem({ ...coffee, quantity: 5 });
    cart().setItemDiscount(line().line_id, percent(10));
    cart().setOrderDiscount(percent(50));
    cart().setLoyaltyInfo(member);
    // Five coffees are 90,000: 10 percent is 9000, half of the remaining 81,000 is 40,500, and 10
    // percent of the last 40,500 would be 4050, which the cap makes 3000.
    expect(amounts()).toEqual([9000, 40_500, 3000]);
    cart().updateQty(line().line_id, 1);
    // One coffee: 1800 off 18,000, then 8100 off 16,200, and 10 percent of the last 8100 is 810,
    // below the cap.
    expect(amounts()).toEqual([1800, 8100, 810]);
  });

  test('for a member who stays while the bill is joined or divided, until it is paid', () => {
    resume();
    cart().setLoyaltyInfo(member);
    // The member isn't given again: loading carries over whoever is in the cart and takes 10
    // percent of the one coffee on this bill.
    resume({}, { quantity: 1 });
    expect(cart()).toMatchObject({ loyaltyInfo: { activeDiscountPct: 10 }, loyaltyDiscountAmount: 1800 });
    cart().clearCart();
    resume({}, { quantity: 1 });
    expect(cart()).toMatchObject({ loyaltyInfo: null, loyaltyDiscountAmount: 0 });
  });

  test('for a birthday only while that gives the member as much', () => {
    cart().addItem(coffee);
    cart().setLoyaltyInfo({ ...member, birthday: { percent: 20, cap: 2000 } });
    const given = () => [cart().loyaltyInfo?.isBirthday, cart().loyaltyDiscountAmount];
    // On 18,000 the birthday gives 3600, capped at 2000, against 1800 on other days. On 36,000 the
    // everyday 3600 is capped at 3000 and wins.
    expect(given()).toEqual([true, 2000]);
    cart().updateQty(line().line_id, 2);
    expect(given()).toEqual([false, 3000]);
    cart().updateQty(line().line_id, 1);
    expect(given()).toEqual([true, 2000]);
  });

  test('rupiah stay rupiah, up to what there is', () => {
    cart().addItem({ ...coffee, quantity: 5 });
    cart().setItemDiscount(line().line_id, discount('manual', 20_000));
    cart().setOrderDiscount(discount('voucher', 30_000));
    cart().updateQty(line().line_id, 2);
    expect(amounts()).toEqual([20_000, 16_000, 0]);
    cart().updateQty(line().line_id, 5);
    expect(amounts()).toEqual([20_000, 30_000, 0]);
  });

  test('an approval covers no more than it was given for', () => {
    cart().addItem({ ...coffee, quantity: 2 });
    const by = approvalBy('manajer');
    const approved = { ...percent(50), amount: 18_000, approved_by: by, approval: { by, amount: 18_000 } };
    cart().setOrderDiscount(approved);
    cart().updateQty(line().line_id, 3);
    // Half of three coffees is 27,000, above the approved 18,000, so nobody counts as having
    // approved it.
    expect(cart().orderDiscount).toMatchObject({ amount: 27_000, approved_by: null });
    cart().updateQty(line().line_id, 1);
    // Half of one coffee is within the 18,000 again. The name can return because `approval` is
    // kept while `approved_by` is empty.
    expect(cart().orderDiscount).toMatchObject({ amount: 9000, approved_by: by });
  });

  test('an approval for many dishes is none for the same rupiah on one', () => {
    cart().addItem({ ...coffee, quantity: 10 });
    cart().setItemDiscount(line().line_id, discount('manual', 17_000));
    const by = approvalBy('manajer');
    cart().approveDiscounts(by);
    cart().updateQty(line().line_id, 1);
    // 17,000 is less than a tenth of ten coffees but nearly the whole price of one, which
    // comparing the rupiah alone wouldn't show.
    expect(line().discount).toMatchObject({ amount: 17_000, approved_by: null });
    cart().updateQty(line().line_id, 10);
    expect(line().discount).toMatchObject({ amount: 17_000, approved_by: by });
  });
});

test('the order type takes along only what belongs to it', () => {
  cart().setTable('meja-1');
  cart().setOrderType('delivery');
  cart().setCustomer({ customerAddress: 'Jl. Melati 3' });
  cart().setDeliveryPartner('kurir');
  expect(cart().tableId).toBeNull();
  cart().setOrderType('takeaway');
  expect(cart()).toMatchObject({ customerAddress: '', deliveryPartnerId: null });
});

test('a typed name unlinks the customer, a typed phone does not', () => {
  cart().setCustomer({ customerId: 'c1', customerName: 'Sri' });
  cart().setCustomer({ customerPhone: '0812' });
  expect(cart().customerId).toBe('c1');
  cart().setCustomer({ customerName: 'Budi' });
  expect(cart().customerId).toBeNull();
});

describe('a resumed bill', () => {
  test('takes new units as a line of their own', () => {
    resume();
    cart().addItem(coffee);
    expect(quantities()).toEqual([2, 1]);
  });

  test('leaves the next guest the prices of the counter, however many bills were opened', () => {
    cart().setPriceLevel('biasa');
    resume({ priceLevelId: 'mitra' });
    // Opened on top of another bill: the counter's level has to be handed on from there, or
    // 'mitra' would come back instead of 'biasa'.
    resume({ priceLevelId: 'grosir' });
    expect(cart().priceLevelId).toBe('grosir');
    cart().clearCart();
    expect(cart().priceLevelId).toBe('biasa');
  });

  test('with locked prices changes in nothing that has a price, until it leaves the cart', () => {
    resume({ kunciHarga: { orderId: 'nota' } as ResumedOrder['kunciHarga'] });
    // The actions below are called on this earlier state. The lock still holds, as it asks the
    // store at the moment of the call.
    const before = cart();
    const [line] = before.items;
    before.addItem(coffee);
    before.removeItem(line!.line_id);
    before.updateQty(line!.line_id, 9);
    before.setOrderType('takeaway');
    before.setPriceLevel('grosir');
    before.setItemDiscount(line!.line_id, discount('manual', 1000));
    before.setOrderDiscount(discount('manual', 1000));
    before.setSplitCount(3);
    before.reprice();
    // By identity: a refused action must not write at all, since even an equal state would be a
    // new object and wake the subscribers.
    expect(cart()).toBe(before);
    cart().setNotes('cepat');
    cart().setCustomer({ customerName: 'Sri' });
    expect(cart()).toMatchObject({ notes: 'cepat', customerName: 'Sri' });
    cart().clearCart();
    cart().addItem(coffee);
    expect(quantities()).toEqual([1]);
  });
});

test('with 200 lines a tap still changes cart and totals at once', () => {
  const tariff = {
    tax_rate: 10,
    service_charge_rate: 5,
    price_mode: 'exclude',
    rounding_mode: 'nearest',
    rounding_to: 100,
  } as const;
  for (let index = 0; index < 200; index++) {
    cart().addItem({ ...coffee, menu_item_id: `menu-${index}`, modifiers: options('a', 'b', 'c') });
  }
  const times = Array.from({ length: 50 }, () => {
    const workedMs = startWork();
    // This is the last line, with its options turned round, so the search passes 199 others before
    // it finds its equal.
    cart().addItem({ ...coffee, menu_item_id: 'menu-199', modifiers: options('c', 'b', 'a') });
    calculateOrderTotals(cart().items, tariff);
    return workedMs();
  });
  expect(cart().items).toHaveLength(200);
  // The quickest: a busy machine must not fail this.
  expect(Math.min(...times)).toBeLessThan(5);
});

function discount(source: AppliedDiscount['source'], amount: number): AppliedDiscount {
  const ids = { promotion_id: source === 'promo' ? 'promo' : null, voucher_id: null, approved_by: null };
  return { source, value_type: 'nominal', value: amount, amount, label: '', ...ids };
}

/**
 * The amount starts at 0, so a test that expects rupiah also shows that pricing has filled them
 * in.
 */
function percent(value: number): AppliedDiscount {
  return { ...discount('manual', 0), value_type: 'percent', value };
}

const member = {
  activeDiscountPct: 10,
  activeDiscountCap: 3000,
  isBirthday: false,
  everyday: { percent: 10, cap: 3000 },
  birthday: null,
} as MemberBenefits;

/** A stored bill of two coffees, or of the given line, in the cart. */
function resume(
  changes: Partial<ResumedOrder> = {},
  line: Partial<ResumedOrder['items'][number]> = {},
): void {
  cart().addItem({ ...coffee, quantity: 2 });
  const [added] = cart().items;
  // `line` comes last, so a quantity given there also becomes `jumlah_tersimpan` below and the
  // whole line counts as saved.
  const stored = { ...added!, line_id: 'tersimpan', ...line };
  cart().hydrateFromOrder({
    orderId: 'nota',
    number: 'T1-20260501-0001',
    orderType: 'dine_in',
    tableId: null,
    reservationId: null,
    servedBy: null,
    priceLevelId: null,
    deliveryPartnerId: null,
    customerName: '',
    customerPhone: '',
    customerAddress: '',
    customerId: null,
    notes: '',
    deliveryFee: 0,
    memberDiscount: 0,
    loyaltyMemberId: null,
    kunciHarga: null,
    tarifTersimpan: null,
    orderDiscount: null,
    potonganDimuat: [],
    hadiahDitarik: [],
    items: [{ ...stored, jumlah_tersimpan: stored.quantity }],
    ...changes,
  });
}
