import { beforeEach, expect, test } from 'vitest';
import { getFirst, query, run } from '@/db/database';
import type { AppliedDiscount, CartLine } from '@/lib/order/cart-line';
import { calculateOrderTotals } from '@/lib/money/order-totals';
import { createPromotion } from '@/services/customers/promo.service';
import type { PromotionInput } from '@/services/customers/promo-rules';
import { promoteOpenOrderToPaid } from '@/services/order/pay/pay-bill';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { saveOrder } from '@/services/order/pay/save-paid';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { updateOpenOrder } from '@/services/order/bill/update-bill';
import { useCartStore } from './cart.store';
import { approvalBy } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { promotion, voucher } from '#test/promotions';
import { cartOf, cashSale, openCounter } from '#test/sale';
import { startWork } from '#test/work-time';
import { NO_OFFERS } from '@/services/order/price/offers';
import { loadOffers, useOffers } from './offers.store';

const TEN_OFF: PromotionInput = { name: 'Sepuluh', type: 'discount_order', value_type: 'percent', value: 10 };
const BY_HAND: AppliedDiscount = {
  source: 'manual',
  value_type: 'percent',
  value: 100,
  amount: 0,
  label: 'Diskon',
  promotion_id: null,
  voucher_id: null,
  approved_by: null,
};
const cart = () => useCartStore.getState();

beforeEach(async () => {
  await openTestDatabase({ sample: true });
  await run('UPDATE promotions SET is_active = 0');
  useCartStore.setState({ ...useCartStore.getInitialState() });
  await loadOffers();
});

/** The offers as they are now, which prices the cart anew. */
const promote = loadOffers;

test('a gift comes free with what earns it, and goes with it; one sent away stays away', async () => {
  const [coffee, snack] = (await cartOf(2, 1)) as [CartLine, CartLine];
  await createPromotion({
    ...TEN_OFF,
    type: 'buy_x_get_y',
    value: 0,
    buy_qty: 2,
    get_qty: 1,
    item_id: coffee.menu_item_id,
    get_item_id: snack.menu_item_id,
  });
  useCartStore.setState({ items: [coffee] });
  await promote();
  const gift = cart().items[1]!;
  expect(gift).toMatchObject({ menu_item_id: snack.menu_item_id, quantity: 1 });
  expect(gift.discount?.amount).toBe(snack.unit_price);
  cart().updateQty(coffee.line_id, 1);
  await promote();
  expect(cart().items).toHaveLength(1);
  cart().updateQty(coffee.line_id, 4);
  await promote();
  expect(cart().items[1]?.quantity).toBe(2);
  cart().removeItem(cart().items[1]!.line_id);
  await promote();
  expect(cart().items).toHaveLength(1);
});

test('a cart that ends with its gift takes no approval and no member along to the next guest', async () => {
  const [coffee, snack] = (await cartOf(2, 1)) as [CartLine, CartLine];
  const gift = { buy_qty: 2, get_qty: 1, get_item_id: snack.menu_item_id };
  await createPromotion({ ...TEN_OFF, ...gift, type: 'buy_x_get_y', item_id: coffee.menu_item_id });
  useCartStore.setState({ items: [coffee] });
  cart().setPriceLevel('grosir', approvalBy('atasan'), 'kasir');
  cart().setMemberHarga({ jenis: 'loyalty', id: 'sari', nama: 'Sari', hp: '0812' });
  await promote();
  expect(cart().items).toHaveLength(2);
  cart().removeItem(coffee.line_id);
  await promote();
  expect(cart()).toMatchObject({ items: [], priceLevelApprovedBy: null, memberHarga: null });
});

test('the order promotion gives way to staff, never takes more than is left, and ends with its reason', async () => {
  const [line] = (await cartOf(1)) as [CartLine];
  const price = line.unit_price;
  await createPromotion(TEN_OFF);
  useCartStore.setState({ items: [line] });
  await promote();
  expect(cart().orderDiscount).toMatchObject({ source: 'promo', amount: price / 10, label: 'Sepuluh' });

  for (const [left, amount] of [
    [price / 2, price / 10],
    [1995, 1995],
  ] as const) {
    cart().setItemDiscount(line.line_id, { ...BY_HAND, value_type: 'nominal', value: price - left });
    await promote();
    expect(cart().orderDiscount?.amount).toBe(amount);
  }
  cart().setItemDiscount(line.line_id, BY_HAND);
  await promote();
  expect(cart().orderDiscount).toBeNull();

  cart().clearItemDiscount(line.line_id);
  cart().setOrderDiscount({ ...BY_HAND, source: 'voucher', amount: 500 });
  await promote();
  expect(cart().orderDiscount?.source).toBe('voucher');

  cart().clearOrderDiscount();
  expect(cart().orderDiscount?.source).toBe('promo');
  cart().clearOrderDiscount();
  await promote();
  expect(cart().orderDiscount).toBeNull();
  cart().clearCart();
  useCartStore.setState({ items: [line] });
  await promote();
  expect(cart().orderDiscount?.label).toBe('Sepuluh');
  await run('UPDATE promotions SET is_active = 0');
  await promote();
  expect(cart().orderDiscount).toBeNull();
});

test('a discount that one bill was refused stays on the next', async () => {
  const counter = await openCounter();
  const [coffee] = (await cartOf(2)) as [CartLine];
  await createPromotion(TEN_OFF);
  await promote();
  cart().addItem(coffee);
  const { items, orderDiscount } = cart();
  const keep = async () => {
    const sale = cashSale(counter, structuredClone([...items]), { orderDiscount });
    return (await saveOrderOpen({ ...sale, deliveryPartnerId: null })).orderId;
  };
  const [first, second] = [await keep(), await keep()];
  cart().hydrateFromOrder(await resumeOrderToCart(first));
  cart().clearOrderDiscount();
  cart().reprice();
  expect(cart().orderDiscount).toBeNull();
  cart().hydrateFromOrder(await resumeOrderToCart(second));
  cart().reprice();
  expect(cart().orderDiscount?.amount).toBe(orderDiscount!.amount);
});

test('whatever the promotions give is accepted at payment, and stored to the rupiah', async () => {
  const counter = await openCounter();
  const menu = await query<{ id: string; category_id: string }>(
    'SELECT id, category_id FROM menu_items WHERE is_active = 1 AND is_bundle = 0 ORDER BY sort_order, name, id',
  );
  for (let seed = 1; seed <= 40; seed += 1) {
    const pick = (step: number) => menu[(seed * step) % 6]!;
    await run('UPDATE promotions SET is_active = 0');
    const target = seed % 3 ? { item_id: pick(1).id } : { category_id: pick(1).category_id };
    const value = seed % 4 ? { value: 7 + seed } : { value: 3333 * seed, value_type: 'nominal' as const };
    await createPromotion({
      ...TEN_OFF,
      ...value,
      type: seed % 2 ? 'time_promo' : 'discount_item',
      ...target,
    });
    for (const [buy_qty, get_discount_pct] of [
      [2, null],
      [3, 100],
      [2, 35],
    ] as const) {
      const gift = { buy_qty, get_qty: 1, get_item_id: pick(buy_qty + 1).id, get_discount_pct };
      await createPromotion({ ...TEN_OFF, type: 'buy_x_get_y', item_id: pick(buy_qty).id, ...gift });
    }
    await createPromotion({ ...TEN_OFF, ...value });
    cart().clearCart();
    useCartStore.setState({ items: await cartOf(1 + (seed % 5), 2, 3, 1 + (seed % 3), 4) });
    await promote();
    const { items, orderDiscount } = cart();
    await promote();
    expect(cart().items).toBe(items);

    const { orderId } = await saveOrder(cashSale(counter, structuredClone([...items]), { orderDiscount }));
    const stored = await getFirst<{ discount_amount: number; rows: number }>(
      `SELECT discount_amount, (SELECT SUM(amount) FROM order_discounts WHERE order_id = orders.id) AS rows
       FROM orders WHERE id = ?`,
      [orderId],
    );
    expect(stored!.discount_amount).toBeGreaterThan(0);
    expect(stored!.rows).toBe(stored!.discount_amount);
  }
});

test('a bill kept for later neither loses nor doubles its gifts, whatever the kitchen has made', async () => {
  const counter = await openCounter();
  const [coffee, snack] = (await cartOf(2, 1)) as [CartLine, CartLine];
  const gift = { buy_qty: 2, get_qty: 1, get_item_id: snack.menu_item_id };
  await createPromotion({ ...TEN_OFF, ...gift, type: 'buy_x_get_y', item_id: coffee.menu_item_id });
  await createPromotion(TEN_OFF);
  useCartStore.setState({ items: [coffee] });
  await promote();
  const { items, orderDiscount } = cart();
  const sale = cashSale(counter, [...items], { orderDiscount });
  const { orderId } = await saveOrderOpen({ ...sale, deliveryPartnerId: null });
  const reopen = async () => {
    cart().hydrateFromOrder(await resumeOrderToCart(orderId));
    await promote();
    return cart()
      .items.filter((line) => line.added_by_promo)
      .map(({ quantity }) => quantity);
  };
  const totals = () => calculateOrderTotals(cart().items, counter.outlet, [cart().orderDiscount!]);
  const common = { userId: counter.seller, potonganDimuat: cart().potonganDimuat };

  expect(await reopen()).toEqual([1]);
  await run("UPDATE order_items SET status = 'ready'");
  expect(await reopen()).toEqual([1]);
  cart().addItem({ ...coffee, quantity: 2 });
  await promote();
  await updateOpenOrder(orderId, cart().items, totals(), cart().orderDiscount, common);
  expect(await reopen()).toEqual([1, 1]);
  const { payment } = cashSale(counter, [...cart().items], { orderDiscount: cart().orderDiscount });
  const shown = { items: cart().items, totals: totals(), orderDiscount: cart().orderDiscount };
  await promoteOpenOrderToPaid({ ...common, ...shown, orderId, shiftId: counter.shiftId, payment });
  const price = 4 * coffee.unit_price;
  expect(await getFirst('SELECT subtotal - discount_amount AS net, status FROM orders')).toEqual({
    net: price - price / 10,
    status: 'paid',
  });
});

test('portions keep the happy hour that they were ordered in, and a gift the dishes that earned it', async () => {
  const counter = await openCounter();
  const [coffee, snack] = (await cartOf(2, 1)) as [CartLine, CartLine];
  const gift = { buy_qty: 2, get_qty: 1, get_item_id: snack.menu_item_id };
  await createPromotion({ ...TEN_OFF, value: 20, type: 'time_promo', item_id: coffee.menu_item_id });
  await createPromotion({ ...TEN_OFF, ...gift, type: 'buy_x_get_y', item_id: coffee.menu_item_id });
  useCartStore.setState({ items: [coffee] });
  await promote();
  const { items } = cart();
  const { orderId } = await saveOrderOpen({ ...cashSale(counter, [...items]), deliveryPartnerId: null });

  await run('UPDATE promotions SET is_active = 0');
  cart().hydrateFromOrder(await resumeOrderToCart(orderId));
  await promote();
  const off = () => cart().items.map((line) => [line.quantity, line.discount?.amount ?? 0]);
  const price = coffee.unit_price;
  expect(off()).toEqual([
    [2, (2 * price) / 5],
    [1, snack.unit_price],
  ]);
  cart().addItem({ ...coffee, quantity: 1 });
  await promote();
  cart().updateQty(cart().items[0]!.line_id, 1);
  await promote();
  expect(off()).toEqual([
    [1, price / 5],
    [1, 0],
  ]);
  cart().updateQty(cart().items[0]!.line_id, 3);
  expect(off()).toEqual([
    [2, (2 * price) / 5],
    [2, 0],
    [1, snack.unit_price],
  ]);
});

test('200 promotions on a cart of 50 lines take less than a frame', () => {
  const kinds = ['discount_item', 'time_promo', 'buy_x_get_y', 'discount_order'] as const;
  const promotions = Array.from({ length: 200 }, (_, index) =>
    promotion({
      id: `${index}`,
      type: kinds[index % 4],
      item_id: index % 3 ? `menu-${index % 50}` : null,
      category_id: 'minuman',
      get_item_id: `menu-${(index * 7) % 50}`,
      active_from: '2025-01-01',
      active_hours_start: '00:00',
      active_hours_end: '23:59',
      active_days: '0,1,2,3,4,5,6',
    }),
  );
  const vouchers = Array.from({ length: 200 }, (_, index) =>
    voucher({ id: `${index}`, promotion_id: 'lain' }),
  );
  const menu = Array.from({ length: 1000 }, (_, index) => ({
    id: `menu-${index}`,
    name: 'Kopi',
    category_id: 'minuman',
    base_price: 10_000,
    jual_pecahan: 0,
    is_active: 1,
    is_available: 1,
    is_taxable: 1,
    is_service_charged: 1,
  }));
  const items = new Map(menu.map((item) => [item.id, item]));
  const times = Array.from({ length: 30 }, (_, turn) => {
    useOffers.setState(NO_OFFERS);
    cart().clearCart();
    for (const { id, name, base_price } of menu.slice(0, 50)) {
      cart().addItem({
        menu_item_id: id,
        variant_id: null,
        name,
        base_unit_price: base_price,
        modifiers: [],
      });
    }
    useOffers.setState({ promotions, vouchers, items });
    const workedMs = startWork();
    cart().updateQty(cart().items[turn]!.line_id, 2);
    return workedMs();
  });
  expect(cart().items.every((line) => line.discount)).toBe(true);
  // The quickest: a busy machine must not fail this.
  expect(Math.min(...times)).toBeLessThan(16);
});
