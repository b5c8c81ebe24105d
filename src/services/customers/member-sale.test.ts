/*
 * Takes whole sales through the order services and compares the member's totals with what the
 * lookup promised beforehand. Each test starts from a sample database with an open counter, a
 * programme, two tiers and one member. The first test pays at once or through a kept bill and then
 * voids the order. The second spends a birthday discount, undoes the sale in one of three ways and
 * spends it again. Two helpers at the end give the longer routes the same call shape as the single
 * service calls.
 */
import { beforeEach, expect, test } from 'vitest';
import { query, run } from '@/db/database';
import { computeLoyaltyDiscount } from '@/lib/people/loyalty-rules';
import { sumLineGross } from '@/lib/money/order-totals';
import { todayWib } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { promoteOpenOrderToPaid } from '@/services/order/pay/pay-bill';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { saveOrder, type SaveOrderInput } from '@/services/order/pay/save-paid';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { voidOrder } from '@/services/order/undo/cancel-void';
import { refundOrderItems } from '@/services/order/undo/refund-items';
import { refundOrder, type FullRefundRequest } from '@/services/order/undo/refund-order';
import { approvalBy } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { createLoyaltyMember, getMemberById } from './loyalty-members';
import { saveLoyaltyProgram, saveLoyaltyTiers } from './loyalty.service';
import { lookupMemberBenefits } from './member-benefits';

const PHONE = '081270000055';
let counter: Counter;
let memberId: string;

beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
  const { outlet, owner } = counter;
  // A discount cap of 0 means no cap. The birthday discount starts at 0%, so the first test runs
  // on the everyday 7% alone.
  const silver = {
    tier_order: 1,
    name: 'Silver',
    color: '#94A3B8',
    min_points: 0,
    discount_pct: 7,
    discount_cap: 0,
    birthday_discount_pct: 0,
    birthday_discount_cap: 0,
    birthday_window_days: 0,
  };
  // One point for every 1,000 rupiah.
  const program = { programName: 'Teman Kopi', pointsPerRupiah: 0.001, inactivityMonths: 12 };
  await saveLoyaltyProgram(outlet.id, program, owner);
  // Gold needs a single point, so a sale that earns anything lifts the member out of Silver and
  // its void must bring the member back.
  await saveLoyaltyTiers(
    outlet.id,
    [silver, { ...silver, tier_order: 2, name: 'Gold', min_points: 1 }],
    owner,
  );
  memberId = (await createLoyaltyMember(outlet.id, { name: 'Ratna', phone: PHONE }, owner)).id;
});

test.each([
  ['a new sale', (sale: SaveOrderInput) => saveOrder(sale)],
  ['a bill kept for later', payLater],
])('%s earns what the checkout promised, and a void takes it back', async (_, pay) => {
  const { outlet, owner } = counter;
  const items = await cartOf(2, 1);
  const amount = sumLineGross(items);
  // Looked up before paying, because the promise must come from the member's state ahead of the
  // sale.
  const { activeDiscountPct, activeDiscountCap, pointsToEarn, isBirthday } = (await lookupMemberBenefits(
    outlet.id,
    PHONE,
    amount,
  ))!;
  // If the cart came to 100,000, the discount would be 7,000 and the points base 93,000, worth 93
  // points.
  const discount = computeLoyaltyDiscount(amount, activeDiscountPct, activeDiscountCap);
  const { orderId } = await pay(
    cashSale(counter, items, {
      loyaltyDiscountAmount: discount,
      loyaltyMemberId: memberId,
      loyalty: { pointsBase: amount - discount, isBirthdayClaim: isBirthday },
    }),
  );
  // A promise of 0 points would let the comparison below pass without anything having been earned.
  expect(pointsToEarn).toBeGreaterThan(0);
  expect(await getMemberById(memberId)).toMatchObject({
    total_points: pointsToEarn,
    total_spend: amount - discount,
    visit_count: 1,
    tier_name: 'Gold',
  });
  await voidOrder({ orderId, userId: owner, reason: 'Salah pesanan', approvedBy: approvalBy(owner) });
  expect(await getMemberById(memberId)).toMatchObject({ total_points: 0, tier_name: 'Silver' });
});

test.each([
  ['voided', voidOrder],
  ['refunded', refundOrder],
  ['given back dish by dish', returnDishByDish],
])('a birthday discount is free again once its sale is %s, and the next sale uses it up', async (_, undo) => {
  const { outlet, owner } = counter;
  // The cap stays 0, so 20% applies in full: on 10,000 it takes off 2,000 against the everyday
  // 700.
  await run('UPDATE loyalty_tiers SET birthday_discount_pct = 20');
  // The window is 0 days, so the birthday has to be today itself.
  await run('UPDATE loyalty_members SET birth_date = ?', [todayWib()]);
  // Tier and date stay the same throughout the test, so a change in this flag comes from the claim
  // being spent or given back.
  const isFree = async () => (await lookupMemberBenefits(outlet.id, PHONE, 10_000))!.isBirthday;
  // Claims the birthday without asking the lookup first. That lets the last call reach the refusal
  // inside saving the order.
  const celebrate = async () =>
    saveOrder(
      cashSale(counter, await cartOf(2, 1), {
        loyaltyMemberId: memberId,
        loyalty: { pointsBase: 10_000, isBirthdayClaim: true },
      }),
    );
  const { orderId } = await celebrate();
  expect(await isFree()).toBe(false);
  // One request serves all three ways of undoing.
  await undo({
    orderId,
    userId: owner,
    reason: 'Salah pesanan',
    approvedBy: approvalBy(owner),
    activeShiftId: counter.shiftId,
  });
  expect(await isFree()).toBe(true);
  // A released claim must be open to a new order, and that order must use it up in turn.
  await celebrate();
  expect(await isFree()).toBe(false);
  await expect(celebrate()).rejects.toThrow('Diskon ulang tahun member ini sudah dipakai');
});

/**
 * Refunds every line of the order in full, each with a refund of its own, and checks the birthday
 * discount after each step. With two lines it is still spent after the first refund and free after
 * the second.
 */
async function returnDishByDish(undoing: FullRefundRequest): Promise<void> {
  const lines = await query<{ id: string; quantity: number }>(
    'SELECT id, quantity FROM order_items WHERE order_id = ?',
    [undoing.orderId],
  );
  for (const { id, quantity } of lines) {
    const items = [{ order_item_id: id, quantity }];
    // The rest of the request is reused in every round, so each refund needs a new id of its own.
    await refundOrderItems({ ...undoing, refundId: newId(), items });
    const isLast = id === lines.at(-1)!.id;
    expect((await lookupMemberBenefits(counter.outlet.id, PHONE, 10_000))!.isBirthday).toBe(isLast);
  }
}

/**
 * Keeps the sale as an open bill, loads it back into a cart and then pays it. Payment is split off
 * first because the bill is saved before any money is taken.
 */
async function payLater({ payment, ...sale }: SaveOrderInput): Promise<{ orderId: string }> {
  const { orderId } = await saveOrderOpen({ ...sale, deliveryPartnerId: null });
  const { items } = await resumeOrderToCart(orderId);
  // The items come from the resumed bill, not from the original cart, so what is paid is what was
  // stored.
  await promoteOpenOrderToPaid({ ...sale, payment, orderId, items, potonganDimuat: [] });
  return { orderId };
}
