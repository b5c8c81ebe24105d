/*
 * Plays sales for one loyalty member against a database opened anew for each test, and checks the
 * discount, points and tier that follow. The setup stores a programme, two tiers and a member,
 * whose id the helpers share through a module variable. A sale here is no full order: the helper
 * reads the member's point facts and runs the earning statements built from them. A later lookup
 * by phone number then shows what that sale changed.
 */
import { beforeEach, expect, test } from 'vitest';
import { getFirst, query, run, runBatch } from '@/db/database';
import { todayWib } from '@/lib/time';
import { addAccount } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { createLoyaltyMember, findMemberByPhoneOrNik } from './loyalty-members';
import { earnPointsStatements, readPointFacts, tierUpdateStatements } from './loyalty-points';
import { saveLoyaltyProgram, saveLoyaltyTiers } from './loyalty.service';
import { lookupMemberBenefits } from './member-benefits';

const OUTLET = 'outlet';
const PHONE = '081270000055';
/**
 * One point for every 10,000 rupiah, so a sale of 120,000 is worth 12 points.
 */
const program = { programName: 'Teman Kopi', pointsPerRupiah: 0.0001, inactivityMonths: 12 };
const silver = {
  tier_order: 1,
  name: 'Silver',
  color: '#94A3B8',
  min_points: 0,
  discount_pct: 7,
  discount_cap: 50_000,
  birthday_discount_pct: 15,
  birthday_discount_cap: 75_000,
  birthday_window_days: 7,
};
/**
 * With a threshold of 10 points, one sale of 120,000 is enough to reach Gold.
 */
const gold = { ...silver, tier_order: 2, name: 'Gold', min_points: 10 };
let memberId: string;

beforeEach(async () => {
  await openTestDatabase();
  await addAccount({ id: 'u', role: 'owner' });
  await saveLoyaltyProgram(OUTLET, program, 'u');
  await saveLoyaltyTiers(OUTLET, [silver, gold], 'u');
  memberId = (await createLoyaltyMember(OUTLET, { name: 'Ratna', phone: PHONE }, 'u')).id;
});

const benefits = async (amount: number) => {
  // The tier is flattened to its name and the member row dropped, so that a test compares plain
  // facts. An unknown number would give null and make this line throw.
  const { member: _, tier, ...facts } = (await lookupMemberBenefits(OUTLET, PHONE, amount))!;
  return { tier: tier?.name ?? null, ...facts };
};
/**
 * Keeps the month and day of the given date and sets the year to 1990, so by default the birthday
 * is today.
 */
const birthday = (date = todayWib()) =>
  run('UPDATE loyalty_members SET birth_date = ? WHERE id = ?', [`1990${date.slice(4)}`, memberId]);
const facts = (orderId: string) => readPointFacts(query, { memberId, orderId, outletId: OUTLET });
/**
 * The facts are read anew before each batch, so a second sale is built on what the first one
 * wrote.
 */
const sell = async (orderId: string, orderTotal: number, isBirthdayClaim = false) =>
  runBatch(earnPointsStatements(await facts(orderId), { memberId, orderId, orderTotal, isBirthdayClaim }));
const member = async () => (await findMemberByPhoneOrNik(OUTLET, PHONE))!;

test.each(['0812 7000 0055', '0812-7000-0055', '+62 812 7000 0055'])(
  'a member is found by %s',
  async (typed) => {
    expect(await findMemberByPhoneOrNik(OUTLET, typed)).toMatchObject({ id: memberId });
  },
);

test('a member stored with the code of the country is the same guest', async () => {
  // No WHERE is needed, as the setup creates a single member.
  await run("UPDATE loyalty_members SET phone = '6281270000055'");
  expect(await findMemberByPhoneOrNik(OUTLET, PHONE)).toMatchObject({ id: memberId });
  await expect(createLoyaltyMember(OUTLET, { name: 'Ratna', phone: PHONE }, 'u')).rejects.toThrow(
    /sudah terdaftar/,
  );
});

test('the everyday discount, and points on what is left', async () => {
  // 7% of 100,000 is 7,000, under the cap of 50,000. The 93,000 left would give 9.3 points, which
  // counts as 9.
  expect(await benefits(100_000)).toMatchObject({
    tier: 'Silver',
    activeDiscountPct: 7,
    activeDiscountCap: 50_000,
    isBirthday: false,
    isActiveMember: true,
    pointsToEarn: 9,
  });
  expect(await lookupMemberBenefits(OUTLET, '080000000000', 100_000)).toBeNull();
});

test('the birthday discount holds when it gives as much, once a year', async () => {
  await birthday();
  // 15% takes off 15,000 against the everyday 7,000, and the birthday cap of 75,000 isn't reached.
  expect(await benefits(100_000)).toMatchObject({ isBirthday: true, activeDiscountPct: 15 });
  await saveLoyaltyTiers(OUTLET, [{ ...silver, birthday_discount_cap: 10_000 }], 'u');
  // 15% of 500,000 would be 75,000, but the new cap cuts it to 10,000. The everyday 7% gives
  // 35,000 and wins.
  expect(await benefits(500_000)).toMatchObject({ isBirthday: false, activeDiscountPct: 7 });
  // On the smaller amount the capped 10,000 still beats the everyday 7,000.
  expect(await benefits(100_000)).toMatchObject({ isBirthday: true, activeDiscountCap: 10_000 });
  await sell('nota', 90_000, true);
  // A second claim in the same year leaves no row of its own, and the first order keeps the claim.
  await sell('nota-2', 90_000, true);
  expect(await benefits(100_000)).toMatchObject({ isBirthday: false, activeDiscountPct: 7 });
  expect(await query('SELECT order_id FROM loyalty_birthday_claims')).toEqual([{ order_id: 'nota' }]);
});

test('who stayed away too long earns points, and the discount from the next sale on', async () => {
  await birthday();
  await run("UPDATE loyalty_members SET last_transaction_at = '2020-01-01T00:00:00.000Z'");
  // Without a discount the whole 100,000 earns, hence 10 points instead of the 9 an active member
  // gets.
  expect(await benefits(100_000)).toMatchObject({
    isActiveMember: false,
    isBirthday: false,
    activeDiscountPct: 0,
    pointsToEarn: 10,
  });
  // This sale claims no birthday, so the discount is still unspent when the member becomes active
  // again.
  await sell('nota', 100_000);
  expect(await benefits(100_000)).toMatchObject({ isActiveMember: true, isBirthday: true });
});

test('an order credits its member once, and a void takes the tier back', async () => {
  await sell('nota', 120_000);
  // The repeated order id must change nothing: points, spend, visits and the log stay as after one
  // sale.
  await sell('nota', 120_000);
  expect(await member()).toMatchObject({
    total_points: 12,
    total_spend: 120_000,
    visit_count: 1,
    tier_name: 'Gold',
  });
  expect(await query('SELECT points_delta, reason FROM loyalty_point_logs')).toEqual([
    { points_delta: 12, reason: 'purchase' },
  ]);
  // -500 lies far below Gold's 10 points and even below Silver's 0, yet the member ends in the
  // lowest tier rather than in none.
  await runBatch(tierUpdateStatements(await facts('nota'), -500));
  expect((await member()).tier_name).toBe('Silver');
});

test('without a programme a sale still counts as a visit', async () => {
  // With no programme there is no rate to earn by, so points and their log stay empty while spend
  // and visits go on counting.
  await run('DELETE FROM loyalty_programs');
  await sell('nota', 120_000);
  expect(await member()).toMatchObject({ total_points: 0, total_spend: 120_000, visit_count: 1 });
  expect(await getFirst('SELECT 1 FROM loyalty_point_logs')).toBeNull();
});
