/*
 * Keeps an outlet's loyalty programme and its tiers, and moves members to the tier that their
 * points, spend or visits reach. Saving checks everything first and writes in one batch; the
 * members are recomputed only after that, because the recomputation reads programme and tiers back
 * from the database. The step for one member stands apart, so that a change of points can use it
 * without going through the whole outlet. The statistics are read from the same tables.
 */
import { logAction } from '@/db/audit';
import { getFirst, query, runBatch, type BatchStatement, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow, updateQuietly, updateRow } from '@/db/statements';
import {
  inactivityCutoff,
  isTierBasis,
  memberTierValue,
  pickTierForValue,
  tierBasisOf,
  tierThreshold,
  type TierBasis,
} from '@/lib/people/loyalty-rules';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';

export type LoyaltyProgram = Tables['loyalty_programs'];
export type LoyaltyTier = Tables['loyalty_tiers'];
/**
 * The columns that choosing and comparing a tier takes, so that a short SELECT is enough.
 */
export type TieredMember = Pick<
  Tables['loyalty_members'],
  'id' | 'tier_id' | 'total_points' | 'total_spend' | 'visit_count'
>;

export interface ProgramValues {
  programName: string;
  pointsPerRupiah: number;
  inactivityMonths: number;
  /**
   * Left out, the stored basis stays; a first programme then starts with points.
   */
  tierBasis?: string;
}

/**
 * A tier without an id gets a new one, and missing thresholds for spend and visits are stored as
 * 0.
 */
export type TierValues = Pick<
  LoyaltyTier,
  | 'tier_order'
  | 'name'
  | 'color'
  | 'min_points'
  | 'discount_pct'
  | 'discount_cap'
  | 'birthday_discount_pct'
  | 'birthday_discount_cap'
  | 'birthday_window_days'
> &
  Partial<Pick<LoyaltyTier, 'id' | 'min_spend' | 'min_visits'>>;

export interface LoyaltyStatistics {
  totalMembers: number;
  activeMembers: number;
  tierDistribution: { tier_name: string | null; color: string | null; count: number }[];
  totalPointsIssued: number;
}

const MAX_TIERS = 5;
const BASIS_LABELS = { points: 'Min poin', spend: 'Min belanja', visits: 'Min kunjungan' } as const;

export async function getLoyaltyProgram(
  outletId: string,
  read: Query = query,
): Promise<LoyaltyProgram | null> {
  // The reader can be passed in, so that a caller may run this with its own query function. An
  // outlet without a programme gives null.
  const programs = await read<LoyaltyProgram>('SELECT * FROM loyalty_programs WHERE outlet_id = ?', [
    outletId,
  ]);
  return programs[0] ?? null;
}

/** The lowest tier first. */
export function getLoyaltyTiers(outletId: string, read: Query = query): Promise<LoyaltyTier[]> {
  return read('SELECT * FROM loyalty_tiers WHERE outlet_id = ? ORDER BY tier_order', [outletId]);
}

export async function saveLoyaltyProgram(
  outletId: string,
  { programName, pointsPerRupiah, inactivityMonths, tierBasis }: ProgramValues,
  userId: string,
): Promise<void> {
  const stored = await getLoyaltyProgram(outletId);
  // The checks run on the value that will be stored, so a basis taken over from the old row has to
  // be a known one too.
  const basis = tierBasis ?? stored?.tier_basis ?? 'points';
  if (!isTierBasis(basis)) throw new Error('Dasar tingkatan tidak dikenal.');
  if (!isAmount(pointsPerRupiah)) throw new Error('Poin per rupiah tidak boleh negatif.');
  if (!isCount(inactivityMonths)) {
    throw new Error('Bulan tidak aktif harus bilangan bulat tidak negatif.');
  }
  if (!programName.trim()) throw new Error('Nama program wajib diisi.');

  const now = nowIso();
  const program = {
    program_name: programName,
    points_per_rupiah: pointsPerRupiah,
    inactivity_months: inactivityMonths,
    tier_basis: basis,
  };
  // An update leaves id, outlet_id, is_active and created_at alone; they are set only when the
  // outlet's first programme is inserted.
  await runBatch([
    stored
      ? updateRow('loyalty_programs', stored.id, program)
      : insertRow('loyalty_programs', {
          id: newId(),
          outlet_id: outletId,
          is_active: 1,
          created_at: now,
          ...program,
        }),
  ]);
  // Has to follow the batch, as the recomputation reads the basis from the stored row. It is
  // skipped when the basis is the same, since name, rate and months do not decide a tier.
  if (stored && stored.tier_basis !== basis) await recomputeMemberTiers(outletId);
  void logAction({
    category: 'setting',
    action: 'update_loyalty_program',
    userId,
    detail: { outletId, tierBasis: basis },
  });
}

/** Replaces the outlet's tiers, and puts every member into the one that fits now. */
export async function saveLoyaltyTiers(
  outletId: string,
  tiers: readonly TierValues[],
  userId: string,
): Promise<void> {
  if (tiers.length === 0) throw new Error('Minimal 1 tier harus ada.');
  if (tiers.length > MAX_TIERS) throw new Error('Maksimal 5 tier diperbolehkan.');
  // The thresholds are judged by the stored basis only: under visits, min_points need not rise
  // from tier to tier.
  const basis = tierBasisOf(await getLoyaltyProgram(outletId));
  // A sorted copy, which leaves the caller's list as it is. The check of the thresholds compares
  // neighbours and relies on this order.
  const lowestFirst = tiers.toSorted((a, b) => a.tier_order - b.tier_order);
  assertThresholdsRise(lowestFirst, basis);
  for (const tier of lowestFirst) assertTierValues(tier);

  // Above every version so far: an answer to an older push must not pass for one to this edit.
  const last = await getFirst<{ version: number | null }>(
    'SELECT MAX(versi_lokal) AS version FROM loyalty_tiers WHERE outlet_id = ?',
    [outletId],
  );
  const now = nowIso();
  // Deletion and inserts share one batch, so that a refused insert does not leave the outlet
  // without tiers. An id that is kept also keeps the members' tier_id pointing to its tier.
  await runBatch([
    { statement: 'DELETE FROM loyalty_tiers WHERE outlet_id = ?', values: [outletId] },
    ...lowestFirst.map((tier) =>
      insertRow('loyalty_tiers', {
        id: tier.id || newId(),
        outlet_id: outletId,
        tier_order: tier.tier_order,
        name: tier.name,
        color: tier.color,
        min_points: tier.min_points,
        min_spend: tier.min_spend ?? 0,
        min_visits: tier.min_visits ?? 0,
        discount_pct: tier.discount_pct,
        discount_cap: tier.discount_cap,
        birthday_discount_pct: tier.birthday_discount_pct,
        birthday_discount_cap: tier.birthday_discount_cap,
        birthday_window_days: tier.birthday_window_days,
        created_at: now,
        versi_lokal: (last?.version ?? 0) + 1,
      }),
    ),
  ]);
  // Members may still carry the id of a tier that was just deleted, or stand below or above a
  // threshold that has moved.
  await recomputeMemberTiers(outletId);
  void logAction({
    category: 'setting',
    action: 'update_loyalty_tiers',
    userId,
    detail: { outletId, count: tiers.length },
  });
}

/** Puts every member of the outlet into the tier that its value reaches. */
export async function recomputeMemberTiers(outletId: string): Promise<void> {
  const basis = tierBasisOf(await getLoyaltyProgram(outletId));
  const tiers = await getLoyaltyTiers(outletId);
  const members = await query<TieredMember>(
    'SELECT id, tier_id, total_points, total_spend, visit_count FROM loyalty_members WHERE outlet_id = ?',
    [outletId],
  );
  // Members who stay where they are add no statement, so the batch holds only real moves.
  await runBatch(members.flatMap((member) => tierMoveStatements(member, tiers, basis)));
}

/** Nothing for a member who is in the fitting tier already. */
export function tierMoveStatements(
  member: TieredMember,
  tiers: readonly LoyaltyTier[],
  basis: TierBasis,
): BatchStatement[] {
  // No fitting tier becomes null, the same value as in the column, so a member who has none and
  // gets none is not written.
  const tierId = pickTierForValue(memberTierValue(member, basis), tiers, basis)?.id ?? null;
  // The server moves its members itself, by the same points.
  return tierId === member.tier_id ? [] : [updateQuietly('loyalty_members', member.id, { tier_id: tierId })];
}

export async function loyaltyStatistics(outletId: string): Promise<LoyaltyStatistics> {
  const program = await getLoyaltyProgram(outletId);
  // The first placeholder takes the cutoff date or, without a programme, the 1 for is_active; the
  // outlet's id fills the other two, in this order. Someone without any transaction counts as
  // active under a programme. Points taken back do not lower the points issued.
  const counts = await getFirst<{ total: number; active: number | null; points: number | null }>(
    `SELECT COUNT(*) AS total,
       SUM(${program ? 'last_transaction_at IS NULL OR last_transaction_at >= ?' : 'is_active = ?'}) AS active,
       (SELECT SUM(points_delta) FROM loyalty_point_logs WHERE points_delta > 0
         AND member_id IN (SELECT id FROM loyalty_members WHERE outlet_id = ?)) AS points
     FROM loyalty_members WHERE outlet_id = ?`,
    [program ? inactivityCutoff(program.inactivity_months).toISOString() : 1, outletId, outletId],
  );
  // Members without a tier form a group with a null name, while a tier without members does not
  // appear at all.
  const tierDistribution = await query<LoyaltyStatistics['tierDistribution'][number]>(
    `SELECT t.name AS tier_name, t.color, COUNT(*) AS count
     FROM loyalty_members m LEFT JOIN loyalty_tiers t ON t.id = m.tier_id
     WHERE m.outlet_id = ? GROUP BY m.tier_id ORDER BY t.tier_order`,
    [outletId],
  );
  // SUM gives null when the outlet has no members or no points, which is reported as 0.
  return {
    totalMembers: counts?.total ?? 0,
    activeMembers: counts?.active ?? 0,
    tierDistribution,
    totalPointsIssued: counts?.points ?? 0,
  };
}

function assertThresholdsRise(tiers: readonly TierValues[], basis: keyof typeof BASIS_LABELS): void {
  const label = BASIS_LABELS[basis];
  // Comparing neighbours is enough, as the list is sorted: 0, 500, 500 fails at the third. The
  // first must be 0 so that a member with nothing yet has a tier to be in.
  tiers.forEach((tier, index) => {
    const threshold = tierThreshold(tier, basis);
    if (index === 0 && threshold !== 0) {
      throw new Error(`Tier pertama harus memiliki ${label.toLowerCase()} = 0.`);
    }
    // A threshold that is no number must not slip through.
    if (index > 0 && !(threshold > tierThreshold(tiers[index - 1]!, basis))) {
      throw new Error(`${label} tier "${tier.name}" harus lebih besar dari tier sebelumnya.`);
    }
  });
}

function assertTierValues(tier: TierValues): void {
  if (!tier.name.trim()) throw new Error('Nama tier wajib diisi.');
  const { birthday_window_days: days } = tier;
  // Each rule holds its result and the two halves of its message, with the tier's name set between
  // them: a discount of 101 gives 'Diskon tier "Silver" harus antara 0–100%.'
  const rules: [boolean, string, string][] = [
    [isCount(tier.min_points), 'Min poin', ' harus bilangan bulat tidak negatif.'],
    [isAmount(tier.min_spend ?? 0), 'Min belanja', ' tidak boleh negatif.'],
    [isCount(tier.min_visits ?? 0), 'Min kunjungan', ' harus bilangan bulat tidak negatif.'],
    [isPercent(tier.discount_pct), 'Diskon', ' harus antara 0–100%.'],
    [isPercent(tier.birthday_discount_pct), 'Diskon ulang tahun', ' harus antara 0–100%.'],
    [isAmount(tier.discount_cap), 'Batas diskon', ' tidak boleh negatif.'],
    [isAmount(tier.birthday_discount_cap), 'Batas diskon ulang tahun', ' tidak boleh negatif.'],
    [isCount(days) && days <= 90, 'Jendela ulang tahun', ' harus 0–90 hari.'],
  ];
  // Only the first broken rule is reported, in the order of the list.
  const broken = rules.find(([holds]) => !holds);
  if (broken) throw new Error(`${broken[1]} tier "${tier.name}"${broken[2]}`);
}

function isAmount(value: number): boolean {
  // isFinite refuses NaN and Infinity; zero is allowed, and fractions such as 0.0001 points per
  // rupiah are too.
  return Number.isFinite(value) && value >= 0;
}

function isCount(value: number): boolean {
  // Refuses fractions as well, so 1.5 days or months do not pass.
  return Number.isInteger(value) && value >= 0;
}

function isPercent(value: number): boolean {
  return isAmount(value) && value <= 100;
}
