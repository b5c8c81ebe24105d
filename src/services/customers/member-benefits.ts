import { getFirst } from '@/db/database';
import {
  computeLoyaltyDiscount,
  exactLoyaltyDiscount,
  inactivityCutoff,
  isWithinBirthdayWindow,
  pointsFor,
} from '@/lib/people/loyalty-rules';
import { findMemberByPhoneOrNik, type LoyaltyMemberRow } from './loyalty-members';
import { claimYear } from './loyalty-points';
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
  const everyday = { percent: tier?.discount_pct ?? 0, cap: tier?.discount_cap ?? 0 };
  const birthday = { percent: tier?.birthday_discount_pct ?? 0, cap: tier?.birthday_discount_cap ?? 0 };
  const isBirthday =
    isActiveMember &&
    tier !== null &&
    exactLoyaltyDiscount(amount, birthday.percent, birthday.cap) >=
      exactLoyaltyDiscount(amount, everyday.percent, everyday.cap) &&
    isWithinBirthdayWindow(member.birth_date, tier.birthday_window_days) &&
    !(await hasClaimedThisYear(member.id));
  const { percent, cap } = !isActiveMember ? { percent: 0, cap: 0 } : isBirthday ? birthday : everyday;
  const earning = Math.max(0, amount - computeLoyaltyDiscount(amount, percent, cap));
  return {
    member,
    tier,
    activeDiscountPct: percent,
    activeDiscountCap: cap,
    isBirthday,
    isActiveMember,
    pointsToEarn: program ? pointsFor(earning, program.points_per_rupiah) : 0,
  };
}

/** Who stayed away too long gets no discount, until the next sale. */
function isStillActive(member: LoyaltyMemberRow, program: LoyaltyProgram | null): boolean {
  if (!program || !member.last_transaction_at) return true;
  return new Date(member.last_transaction_at) >= inactivityCutoff(program.inactivity_months);
}

async function hasClaimedThisYear(memberId: string): Promise<boolean> {
  const claim = await getFirst(
    'SELECT 1 FROM loyalty_birthday_claims WHERE member_id = ? AND claim_year = ?',
    [memberId, claimYear()],
  );
  return claim !== null;
}
