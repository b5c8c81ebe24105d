import { beforeEach, expect, test } from 'vitest';
import { computeLoyaltyDiscount } from '@/lib/people/loyalty-rules';
import { sumLineGross } from '@/lib/money/order-totals';
import { promoteOpenOrderToPaid } from '@/services/order/pay/pay-bill';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { saveOrder, type SaveOrderInput } from '@/services/order/pay/save-paid';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { voidOrder } from '@/services/order/undo/cancel-void';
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
  const program = { programName: 'Teman Kopi', pointsPerRupiah: 0.001, inactivityMonths: 12 };
  await saveLoyaltyProgram(outlet.id, program, owner);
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
  const { activeDiscountPct, activeDiscountCap, pointsToEarn, isBirthday } = (await lookupMemberBenefits(
    outlet.id,
    PHONE,
    amount,
  ))!;
  const discount = computeLoyaltyDiscount(amount, activeDiscountPct, activeDiscountCap);
  const { orderId } = await pay(
    cashSale(counter, items, {
      loyaltyDiscountAmount: discount,
      loyaltyMemberId: memberId,
      loyalty: { pointsBase: amount - discount, isBirthdayClaim: isBirthday },
    }),
  );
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

async function payLater({ payment, ...sale }: SaveOrderInput): Promise<{ orderId: string }> {
  const { orderId } = await saveOrderOpen({ ...sale, deliveryPartnerId: null });
  const { items } = await resumeOrderToCart(orderId);
  await promoteOpenOrderToPaid({ ...sale, payment, orderId, items, potonganDimuat: [] });
  return { orderId };
}
