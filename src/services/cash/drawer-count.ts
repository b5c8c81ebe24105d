/*
 * Keeps the count of a shift's drawer as JSON in the settings, under one key per shift, together
 * with the counts it replaced. countDrawer stores the amount along with the cash expected at that
 * moment, and isDrawerCountStale compares that figure with a later one to tell whether the count
 * still holds. Replacing a count goes through assertMayRecount; allowRecount puts the same
 * question beforehand and stores nothing. First counts and recounts go into the audit log under
 * different actions.
 */
import { logAction } from '@/db/audit';
import { runBatch, type Query } from '@/db/database';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import { parseObject } from '@/lib/parse-object';
import { PerluPersetujuan, type Approval } from '@/lib/people/approval';
import { isSuperior } from '@/lib/people/hak-akses';
import { formatDateTime, nowIso } from '@/lib/time';
import { userMay } from '@/services/accounts/rights/person';
import { isBlindCountOn } from './open-drawers.service';
import { getShiftSummary } from './shift-summary.service';

/** Pieces per banknote or coin value. */
export type Denominations = Record<string, number>;

export interface DrawerCount {
  amount: number;
  denominations: Denominations | null;
  userId: string;
  at: string;
  /** Who allowed counting again. */
  approvedBy: Approval | null;
  /** What should have been in the drawer at that moment. */
  kasSeharusnya: number | null;
  /** The counts that this one replaced, oldest first. */
  sebelumnya: { amount: number; userId: string; at: string }[];
}

export const DRAWER_COUNT_KEY_PREFIX = 'hitung_laci:';
export const PESAN_HITUNG_LACI_BASI =
  'Ada uang masuk atau keluar laci sesudah laci dihitung. Hitung ulang laci sebelum menutup shift.';

/**
 * Compares sums of money that may carry fractions; a difference of up to this much counts as none.
 */
const TOLERANCE = 0.01;

export const drawerCountKey = (shiftId: string) => `${DRAWER_COUNT_KEY_PREFIX}${shiftId}`;

export async function readDrawerCount(shiftId: string, read?: Query): Promise<DrawerCount | null> {
  const record = parseObject(await readSetting(drawerCountKey(shiftId), read));
  // A record that can't be parsed, or whose amount isn't a whole number, is treated as if nobody
  // had counted.
  if (!record || !Number.isInteger(record.amount)) return null;
  // The two fields after the spread override it and get a default when the stored value is missing
  // or of the wrong kind. The others are taken as they were stored.
  return {
    ...(record as unknown as DrawerCount),
    kasSeharusnya: Number.isFinite(record.kasSeharusnya) ? (record.kasSeharusnya as number) : null,
    sebelumnya: Array.isArray(record.sebelumnya) ? (record.sebelumnya as DrawerCount['sebelumnya']) : [],
  };
}

/** Whether money came or went after the count. */
export function isDrawerCountStale(count: Pick<DrawerCount, 'kasSeharusnya'>, expectedCash: number): boolean {
  // A count without an expected amount is never stale. Counted at 500,000 expected, it becomes
  // stale when a cash sale of 20,000 raises that to 520,000.
  return count.kasSeharusnya !== null && Math.abs(count.kasSeharusnya - expectedCash) > TOLERANCE;
}

/** Stores what was counted, which locks the closing to it. Returns the count now in force. */
export async function countDrawer({
  shiftId,
  amount,
  denominations = null,
  userId,
  approvedBy = null,
}: {
  shiftId: string;
  amount: number;
  denominations?: Denominations | null;
  userId: string;
  approvedBy?: Approval | null;
}): Promise<DrawerCount> {
  // Zero is a valid result, for an empty drawer; fractions and NaN are not.
  if (!Number.isInteger(amount) || amount < 0) throw new Error('Hasil hitung laci tidak valid.');
  const { shift, expected_cash: expected } = await getShiftSummary(shiftId);
  if (shift.status !== 'open') throw new Error('Shift sudah ditutup sebelumnya.');

  const previous = await readDrawerCount(shiftId);
  // The same amount again, with no money moved since, changes nothing: it needs no approval,
  // leaves no log entry and keeps the time of the earlier count. If the count is stale, the same
  // amount is stored anew with the present expected cash.
  if (previous?.amount === amount && !isDrawerCountStale(previous, expected)) return previous;
  if (previous) await assertMayRecount(shift.outlet_id, previous, expected, { userId, approvedBy });

  // A first count drops any approvedBy, as there was nothing to allow. After counts of 100, 120
  // and 130 the record holds 130, and `sebelumnya` lists 100, then 120.
  const count: DrawerCount = {
    amount,
    denominations: filledOrNull(denominations),
    userId,
    at: nowIso(),
    approvedBy: previous ? approvedBy : null,
    kasSeharusnya: expected,
    sebelumnya: previous
      ? [...previous.sebelumnya, { amount: previous.amount, userId: previous.userId, at: previous.at }]
      : [],
  };
  // Overwrites the record under the shift's key, which is why the earlier counts have to travel
  // inside the new one.
  await runBatch([settingUpsertStatement(drawerCountKey(shiftId), JSON.stringify(count))]);
  await logAction({
    category: 'shift',
    action: previous ? 'recount' : 'count',
    userId,
    targetId: shiftId,
    targetType: 'shift',
    shiftId,
    approvedBy: count.approvedBy,
    detail: previous
      ? { sebelum: previous.amount, sesudah: amount, approvedBy: count.approvedBy }
      : { amount },
  });
  return count;
}

/** For whoever is about to count again: returns who has allowed it, if anybody must. */
export async function allowRecount(
  shiftId: string,
  by: { userId: string; approvedBy: Approval | null },
): Promise<Approval | null> {
  // Reads the state afresh, and countDrawer will do so again: an approval obtained here has to be
  // passed on to it, since nothing is remembered in between.
  const { shift, expected_cash: expected } = await getShiftSummary(shiftId);
  const previous = await readDrawerCount(shiftId);
  if (previous) await assertMayRecount(shift.outlet_id, previous, expected, by);
  return by.approvedBy;
}

/**
 * Gives "no pieces entered" a single form: an empty object becomes null, like a missing one.
 */
export function filledOrNull(denominations: Denominations | null | undefined): Denominations | null {
  return denominations && Object.keys(denominations).length > 0 ? denominations : null;
}

/** Who counts blind could otherwise try amounts until one fits. */
async function assertMayRecount(
  outletId: string | null,
  previous: DrawerCount,
  expected: number,
  { userId, approvedBy }: { userId: string; approvedBy: Approval | null },
): Promise<void> {
  // An approval is needed only if the outlet counts blind and the user is no superior. A missing
  // outlet is looked up as an empty id.
  if (!(await isBlindCountOn(outletId ?? '')) || (await userMay(userId, isSuperior))) return;
  if (!approvedBy) {
    // If money has moved since the last count, the details say so, which tells the approver that a
    // different result is to be expected.
    throw new PerluPersetujuan('Hitung ulang laci memerlukan persetujuan manager.', {
      title: 'Persetujuan Hitung Ulang',
      question: 'Hitung ulang laci memerlukan PIN manager atau owner.',
      details: [
        ['Dihitung sebelumnya', formatDateTime(previous.at)],
        ...(isDrawerCountStale(previous, expected)
          ? ['Sesudah itu masih ada uang masuk atau keluar laci.']
          : []),
      ],
    });
  }
  // Having an id isn't enough: the approver's own rights are looked up, and without them the
  // recount ends in a plain error, not in another request for a PIN.
  if (!(await userMay(approvedBy, isSuperior))) {
    throw new Error('Penyetuju hitung ulang harus manager atau owner yang aktif.');
  }
}
