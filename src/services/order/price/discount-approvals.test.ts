import { beforeEach, describe, expect, test } from 'vitest';
import { getFirst, query, run } from '@/db/database';
import type { Tables } from '@/db/rows';
import type { AppliedDiscount } from '@/lib/order/cart-line';
import type { Approval } from '@/lib/people/approval';
import { tolakBarang } from '@/services/bills/reject-item';
import { saveBillFromCart } from '@/services/bills/save-bill';
import { pisahNotaTerbuka } from '@/services/bills/split-bill';
import { createPromotion } from '@/services/customers/promo.service';
import { processPayment } from '@/services/payment/process-payment';
import { useCartStore } from '@/stores/cart.store';
import { loadOffers } from '@/stores/offers.store';
import { addAccount } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { cartOf, openCounter, type Counter } from '#test/sale';
import { PerluPersetujuanDiskon } from '@/services/order/ground/refusals';
import { cartTotals } from '@/services/order/bill/cart-content';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';

const REASON = { alasan: 'Tamu berubah pikiran' };
const NOBODY = { customerId: null, name: '', phone: '', due: '' };
const cart = useCartStore.getState;

let counter: Counter;
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  await run('UPDATE promotions SET is_active = 0');
  counter = await openCounter();
  await addAccount({
    id: 'kasir',
    role: 'cashier',
    rights: ['can_settle_payment', 'can_discount_order', 'can_cancel_order'],
  });
  cart().clearCart();
  cart().setPriceLevel(counter.levelId);
});

describe('a discount by hand', () => {
  test('on a dish is refused to whoever may not give it, and stands for the cashier who takes the money', async () => {
    await order(2);
    cart().setItemDiscount(cart().items[0]!.line_id, byHand({ value: 1000 }));
    await expect(save('kasir')).rejects.toThrow('User tidak memiliki izin memberi diskon item.');
    await open(await save());
    await pay('kasir');
  });

  // Of 125.000, 9.000 are below ten per cent; of 25.000 they aren't.
  test.each<[string, (id: string) => Promise<unknown>]>([
    ['the kitchen refuses dishes', refuseFour],
    ['dishes are paid apart', (id) => pisahNotaTerbuka(id, [{ id: first(), jumlah: 4 }], counter.owner)],
  ])('stays allowed when %s', async (_, take) => {
    await order(5);
    cart().setOrderDiscount(byHand({ value: 9000 }));
    const bill = await save('kasir');
    await open(bill);
    await take(bill);
    await open(bill);
    expect(cart().items.map(({ quantity }) => quantity)).toEqual([1]);
    await pay('kasir');
  });

  test('needs a superior once the cashier takes dishes off', async () => {
    await order(5);
    cart().setOrderDiscount(byHand({ value: 9000 }));
    await open(await save('kasir'));
    cart().updateQty(first(), 1);
    await expect(save('kasir')).rejects.toThrow('Diskon order memerlukan persetujuan manager.');
  });

  test('is allowed with all others in sight that the same PIN lets through', async () => {
    await run("UPDATE user_permissions SET can_discount_item = 1 WHERE user_id = 'kasir'");
    const [one, other] = await cartOf(10, 10);
    for (const dish of [one!, other!]) cart().addItem(dish);
    const amounts = [one!, other!].map(({ base_unit_price: price }) => price - 1000);
    cart().items.forEach(({ line_id }, at) =>
      cart().setItemDiscount(line_id, byHand({ value: amounts[at]! })),
    );
    for (const { line_id } of cart().items) cart().updateQty(line_id, 1);
    const refusal: unknown = await save('kasir').catch((error: unknown) => error);
    expect(refusal).toBeInstanceOf(PerluPersetujuanDiskon);
    expect((refusal as PerluPersetujuanDiskon).wanted.details).toEqual([
      [`1× ${one!.name}`, expect.stringMatching(/^Rp\s24\.000 \(96%\)$/)],
      [`1× ${other!.name}`, expect.stringMatching(/^Rp\s[\d.]+ \([\d,]+%\)$/)],
    ]);
  });

  test.each([
    ['that nobody had to allow', 10, false],
    ['that was allowed for less', 100, true],
  ])('in per cent %s is allowed once the grown bill is paid, and not before', async (_, value, isAllowed) => {
    const owner = counter.owner as Approval;
    await order(1);
    cart().setOrderDiscount(byHand({ value_type: 'percent', value }));
    if (isAllowed) cart().approveDiscounts(owner);
    await open(await save('kasir'));
    await order(30);
    await open(await save('kasir'));
    await expect(pay('kasir')).rejects.toThrow('Diskon order memerlukan persetujuan manager.');
    cart().approveDiscounts(owner);
    await pay('kasir');
    const amount = (31 * 25_000 * value) / 100;
    expect(await query('SELECT amount, approved_by FROM order_discounts')).toEqual([
      { amount, approved_by: owner },
    ]);
  });

  test.each([
    ['that nobody had to allow', 10, 1, false],
    ['that was allowed for less', 100, 0.1, true],
  ])(
    'in per cent off what is weighed %s is allowed once more of it is paid',
    async (_, value, kilos, isAllowed) => {
      const owner = counter.owner as Approval;
      await run('UPDATE menu_items SET jual_pecahan = 1');
      await run("UPDATE user_permissions SET can_discount_item = 1 WHERE user_id = 'kasir'");
      const [fish] = await cartOf(1);
      cart().addItem({ ...fish!, satuan: 'kg', quantity: kilos });
      cart().setItemDiscount(first(), byHand({ value_type: 'percent', value }));
      if (isAllowed) cart().approveDiscounts(owner);
      await open(await save('kasir'));
      cart().updateQty(first(), 30);
      await open(await save('kasir'));
      await expect(pay('kasir')).rejects.toThrow('Diskon item memerlukan persetujuan manager.');
      cart().approveDiscounts(owner);
      await pay('kasir');
    },
  );

  test('that has outgrown what was allowed isn’t allowed in parts of the bill either', async () => {
    const owner = counter.owner as Approval;
    await order(10);
    cart().setOrderDiscount(byHand({ value_type: 'percent', value: 40 }));
    cart().approveDiscounts(owner);
    const bill = await save('kasir');
    // Guests have ordered by phone; nobody has reckoned the discount anew.
    const amount = (await getFirst<{ amount: number }>('SELECT amount FROM order_discounts'))!;
    await open(bill);
    await order(10);
    await save('kasir');
    await run('UPDATE order_discounts SET amount = ?, approved_by = ?', [amount.amount, owner]);
    await open(bill);
    const { baruId } = await pisahNotaTerbuka(bill, [{ id: first(), jumlah: 10 }], counter.owner);
    for (const part of [bill, baruId]) {
      await open(part);
      await expect(pay('kasir')).rejects.toThrow('Diskon order memerlukan persetujuan manager.');
    }
  });

  test('in per cent stays allowed when whoever allowed it has left meanwhile', async () => {
    await addAccount({ id: 'atasan', role: 'manager', rights: ['can_discount_bypass_approval'] });
    await order(10);
    cart().setOrderDiscount(byHand({ value_type: 'percent', value: 30 }));
    cart().approveDiscounts('atasan' as Approval);
    await open(await save('kasir'));
    await run("UPDATE users SET is_active = 0 WHERE id = 'atasan'");
    await pay('kasir');
  });

  test('that an earlier shift left is no new one for being a part of more, unless it is raised', async () => {
    await order(2);
    cart().setOrderDiscount(byHand({ value_type: 'percent', value: 5 }));
    await open(await save());
    await run("UPDATE shifts SET status = 'closed'");
    await order(3);
    const bill = await save('kasir');
    await open(bill);
    cart().setOrderDiscount(byHand({ value_type: 'percent', value: 6 }));
    await expect(save('kasir')).rejects.toThrow('hanya bisa ditambah owner atau manajer');
  });

  test('that another tablet has given is not taken off by a cart that never showed it', async () => {
    await order(2);
    const bill = await save();
    await open(bill);
    await order(1);
    await run(
      `INSERT INTO order_discounts (id, order_id, type, value_type, value, amount)
       VALUES ('lain', ?, 'discount_order', 'nominal', 10000, 10000)`,
      [bill],
    );
    await save();
    expect(await query('SELECT amount FROM order_discounts')).toEqual([{ amount: 10_000 }]);
    const { discount_amount } = (await getFirst<Tables['orders']>('SELECT * FROM orders'))!;
    expect(discount_amount).toBe(10_000);
  });
});

test.each([
  ['is switched off', 'is_active = 0'],
  ['has ended', "active_to = '2025-01-01'"],
])('a bill keeps its promotion when that %s', async (_, change) => {
  await createPromotion({ name: 'Sepuluh', type: 'discount_order', value_type: 'percent', value: 10 });
  await loadOffers();
  await order(2);
  const bill = await save();
  const { total, discount_amount } = (await getFirst<Tables['orders']>('SELECT * FROM orders'))!;
  expect(discount_amount).toBe(5000);
  await run(`UPDATE promotions SET ${change}`);
  await loadOffers();
  await open(bill);
  await pay('kasir');
  expect(await getFirst('SELECT status, total FROM orders')).toEqual({ status: 'paid', total });
});

test('a promotion that came as an example gives nothing for the dishes of the business', async () => {
  await run("UPDATE promotions SET is_active = 1, active_hours_start = NULL WHERE type = 'time_promo'");
  const sold = (await getFirst<Tables['menu_items']>("SELECT * FROM menu_items WHERE name = 'Kopi Susu'"))!;
  const dish = { menu_item_id: sold.id, variant_id: null, name: '', base_unit_price: 0, modifiers: [] };
  await loadOffers();
  cart().addItem(dish);
  expect(cart().items[0]!.discount?.amount).toBe(sold.base_price / 5);
  await run('UPDATE menu_items SET is_dirty = 1');
  await loadOffers();
  expect(cart().items[0]!.discount).toBeNull();
  await run('UPDATE promotions SET is_dirty = 1');
  await loadOffers();
  expect(cart().items[0]!.discount?.amount).toBe(sold.base_price / 5);
});

const first = () => cart().items[0]!.line_id;

async function refuseFour(): Promise<void> {
  await tolakBarang(first(), 'Menu habis', { userId: 'kasir', approvedBy: null }, 4);
}

/** So many of the menu's first dish, at 25.000. */
async function order(quantity: number): Promise<void> {
  const [line] = await cartOf(quantity);
  cart().addItem(line!);
}

async function open(bill: string): Promise<void> {
  cart().clearCart();
  cart().hydrateFromOrder(await resumeOrderToCart(bill));
}

async function save(id = counter.owner): Promise<string> {
  const { outlet, shiftId } = counter;
  const user = { id, role: 'cashier' as const };
  const buyer = { nama: 'Ratna', hp: '', pusat: null };
  const saving = { cart: cart(), outlet, user, shiftId, buyer, cancellation: REASON };
  return (await saveBillFromCart(saving)).orderId;
}

async function pay(userId: string): Promise<void> {
  const { outlet, shiftId } = counter;
  const totals = cartTotals(cart(), outlet);
  const shown = { tip: 0, tippedId: null, deposit: 0, debtor: NOBODY };
  await processPayment(
    { ...shown, cart: cart(), outletId: outlet.id, userId, shiftId, totals, toPay: totals.total },
    { method: 'cash', received: totals.total },
  );
}

function byHand(changes: Partial<AppliedDiscount>): AppliedDiscount {
  const ids = { promotion_id: null, voucher_id: null, approved_by: null };
  return {
    source: 'manual',
    value_type: 'nominal',
    value: 0,
    amount: 0,
    label: 'Diskon',
    ...ids,
    ...changes,
  };
}
