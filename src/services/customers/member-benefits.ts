import { query } from '@/db/database';
import {
  computeLoyaltyDiscount,
  exactLoyaltyDiscount,
  inactivityCutoff,
  isWithinBirthdayWindow,
  pointsFor,
} from '@/lib/people/loyalty-rules';
import { findMemberByPhoneOrNik, type LoyaltyMemberRow } from './loyalty-members';
import { hasClaimedThisYear } from './loyalty-points';
import { getLoyaltyProgram, getLoyaltyTiers, type LoyaltyProgram, type LoyaltyTier } from './loyalty.service';

export interface MemberBenefits {
  member: LoyaltyMemberRow;
  tier: LoyaltyTier | null;
  /** The discount in force for this sale; a cap of 0 is no cap. */
  activeDiscountPct: number;
  activeDiscountCap: number;
  /** The birthday discount is the one in force. */
  isBirthday: boolean;
  isActiveMember: boolean;
  pointsToEarn: number;
  everyday: MemberDiscount;
  /** None while there is no birthday to give it for. */
  birthday: MemberDiscount | null;
}

interface MemberDiscount {
  percent: number;
  cap: number;
}

/** What a sale of this amount brings the member with this phone number or NIK. */
export async function lookupMemberBenefits(
  outletId: string,
  phoneOrNik: string,
  amount: number,
): Promise<MemberBenefits | null> {
  const member = await findMemberByPhoneOrNik(outletId, phoneOrNik);
  if (!member) return null;
  const program = await getLoyaltyProgram(outletId);
  const tiers = await getLoyaltyTiers(outletId);
  const tier = tiers.find(({ id }) => id === member.tier_id) ?? null;
  const isActiveMember = isStillActive(member, program);
  const given = isActiveMember ? tier : null;
  const everyday = { percent: given?.discount_pct ?? 0, cap: given?.discount_cap ?? 0 };
  const hasBirthday =
    given !== null &&
    isWithinBirthdayWindow(member.birth_date, given.birthday_window_days) &&
    !(await hasClaimedThisYear(query, member.id));
  const benefits = withBetterDiscount(
    {
      member,
      tier,
      activeDiscountPct: everyday.percent,
      activeDiscountCap: everyday.cap,
      isBirthday: false,
      isActiveMember,
      pointsToEarn: 0,
      everyday,
      birthday: hasBirthday
        ? { percent: given.birthday_discount_pct, cap: given.birthday_discount_cap }
        : null,
    },
    amount,
  );
  const { activeDiscountPct: percent, activeDiscountCap: cap } = benefits;
  const earning = Math.max(0, amount - computeLoyaltyDiscount(amount, percent, cap));
  return { ...benefits, pointsToEarn: program ? pointsFor(earning, program.points_per_rupiah) : 0 };
}

/** Of the member's two discounts, the one that takes more off this amount; of equal ones the birthday's. */
export function withBetterDiscount(benefits: MemberBenefits, amount: number): MemberBenefits {
  const { everyday, birthday } = benefits;
  const worth = ({ percent, cap }: MemberDiscount) => exactLoyaltyDiscount(amount, percent, cap);
  const isBirthday = birthday !== null && worth(birthday) >= worth(everyday);
  if (isBirthday === benefits.isBirthday) return benefits;
  const { percent, cap } = isBirthday ? birthday : everyday;
  return { ...benefits, isBirthday, activeDiscountPct: percent, activeDiscountCap: cap };
}

/** Once the year's one birthday discount was given for another sale; null as long as it wasn't. */
export async function withoutSpentBirthday(benefits: MemberBenefits): Promise<MemberBenefits | null> {
  const isSpent = benefits.isBirthday && (await hasClaimedThisYear(query, benefits.member.id));
  return isSpent ? { ...benefits, birthday: null } : null;
}

/** Who stayed away too long gets no discount, until the next sale. */
function isStillActive(member: LoyaltyMemberRow, program: LoyaltyProgram | null): boolean {
  if (!program || !member.last_transaction_at) return true;
  return new Date(member.last_transaction_at) >= inactivityCutoff(program.inactivity_months);
}
