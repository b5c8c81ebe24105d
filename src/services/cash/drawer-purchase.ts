/*
 * Records purchases that a cashier pays from the drawer and holds them to a daily limit, above
 * which a superior has to approve. `recordDrawerPurchase` checks the input, then hands `readFacts`
 * and `decide` to `writeChecked`: the first gathers what the decision rests on, the second either
 * throws or returns the rows to write with the conditions that must not hold at that moment. The
 * audit entry and the announcement follow only once the write has succeeded. The sum of the day's
 * purchases uses the same SQL for reading and for the condition, so both count the same rows.
 */
import { queryOptions } from '@tanstack/react-query';
import { logAction } from '@/db/audit';
import { writeChecked } from '@/db/checked-change';
import { query, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { readSetting } from '@/db/settings';
import { insertRow } from '@/db/statements';
import { committed } from '@/lib/committed';
import { formatRupiah } from '@/lib/money/money';
import { PerluPersetujuan, type Approval } from '@/lib/people/approval';
import { canViewProfitReport, isActiveUser } from '@/lib/people/hak-akses';
import { nowIso, todayWib } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { may, readPeople } from '@/services/accounts/rights/person';
import { assertWithinDrawerCash, drawerTooEmpty, readExpectedCash, shiftClosed } from './drawer-cash';
import { movementStatement } from './drawer-movement';

export interface DrawerPurchaseInput {
  outletId: string;
  shiftId: string;
  categoryId: string;
  description: string;
  amount: number;
  userId: string;
  /**
   * Needed only above the limit. Given without need, it is dropped and neither stored nor logged.
   */
  approvedBy?: Approval | null;
  /** The receipt's photo, kept already. */
  photoPath?: string | null;
}

export const DRAWER_PURCHASE_LIMIT_KEY = 'belanja_kasir_batas';
const PESAN_BELANJA_LEWAT_BATAS = 'Total belanja Anda hari ini melewati batas. Perlu persetujuan PIN atasan.';
/**
 * Applies when the setting is absent, blank, negative or not a number.
 */
const DEFAULT_DRAWER_PURCHASE_LIMIT = 1_000_000;
const MIN_DESCRIPTION_LENGTH = 3;
const MAX_DESCRIPTION_LENGTH = 500;

/** Records what a cashier has bought for the business with money from the drawer. */
export async function recordDrawerPurchase(input: DrawerPurchaseInput): Promise<string> {
  const { amount, userId, outletId, shiftId } = input;
  // `Number.isInteger` also turns away NaN and infinity, which a plain comparison with zero would
  // not do in both cases.
  if (!Number.isInteger(amount) || amount <= 0) {
    throw new Error('Nominal belanja harus rupiah utuh lebih dari nol.');
  }
  const description = input.description.trim();
  if (description.length < MIN_DESCRIPTION_LENGTH) throw new Error('Tulis untuk apa belanjanya.');
  if (description.length > MAX_DESCRIPTION_LENGTH) throw new Error('Keterangan belanja terlalu panjang.');
  // The trimmed description replaces the one given, so the rows, the log and the announcement
  // carry the same text. A refusal throws out of here, before anything is logged or announced.
  const { id, limit, approvedBy } = await writeChecked(
    (read) => readFacts(read, input),
    (facts) => decide(facts, { ...input, description }),
  );
  // Not awaited, so the caller doesn't wait for the log. The approver comes from the decision
  // rather than from the input.
  void logAction({
    category: 'expense',
    action: 'belanja_kasir',
    userId,
    targetId: id,
    targetType: 'expense',
    approvedBy,
    shiftId,
    detail: { amount, description, batas: limit, approvedBy, foto: Boolean(input.photoPath) },
  });
  committed({
    kind: 'cash',
    userId,
    outletId,
    shiftId,
    money: [{ method: 'cash', amount }],
    reason: 'kas_keluar',
    note: `Belanja: ${description}`,
  });
  return id;
}

export const drawerPurchaseLimitQuery = queryOptions({
  queryKey: ['batas-belanja-kasir'],
  queryFn: readDrawerPurchaseLimit,
});

/** How much one user may buy in a day without asking; 0 is no limit. */
export async function readDrawerPurchaseLimit(): Promise<number> {
  return limitOf(await readSetting(DRAWER_PURCHASE_LIMIT_KEY));
}

export function sumTodayDrawerPurchases(
  outletId: string,
  userId: string,
  date: string,
  read: Query = query,
): Promise<number> {
  // The order of the values follows the placeholders in `TODAY_SUM_SQL`; the condition in `decide`
  // has to keep the same order.
  return read<{ total: number }>(`SELECT (${TODAY_SUM_SQL}) AS total`, [outletId, userId, date]).then(
    ([row]) => row?.total ?? 0,
  );
}

/**
 * The total includes the purchase being made. Reaching the limit is still allowed: 900,000 +
 * 100,000 passes at 1,000,000, one rupiah more doesn't.
 */
export function drawerPurchaseNeedsApproval(total: number, limit: number, isManagerLevel: boolean): boolean {
  return !isManagerLevel && limit > 0 && total > limit;
}

/** What was approved doesn't use up what may be bought without asking. */
const TODAY_SUM_SQL = `SELECT COALESCE(SUM(amount), 0) FROM expenses
  WHERE outlet_id = ? AND created_by = ? AND expense_date = ? AND cash_mutation_id IS NOT NULL
    AND akun_kas_id IS NULL AND cancelled_at IS NULL AND approved_by IS NULL`;

function limitOf(stored: string | null): number {
  const text = stored?.trim() ?? '';
  const limit = Number(text);
  // `Number('')` is 0, which would mean no limit, so a blank setting is caught by testing the text
  // first. A fraction is cut off: '10000.9' gives 10000.
  return text && Number.isFinite(limit) && limit >= 0 ? Math.trunc(limit) : DEFAULT_DRAWER_PURCHASE_LIMIT;
}

type Facts = Awaited<ReturnType<typeof readFacts>>;

async function readFacts(read: Query, input: DrawerPurchaseInput) {
  const { outletId, shiftId, categoryId, userId, approvedBy } = input;
  // Taken once and passed on, so that the sum, the condition and the stored date speak of the same
  // day even if midnight falls in between.
  const today = todayWib();
  const [person, [shift], [category], [setting], bought, expected] = await Promise.all([
    readPeople(read, [userId, approvedBy]),
    read<Tables['shifts']>('SELECT * FROM shifts WHERE id = ?', [shiftId]),
    read<{ name: string }>(
      'SELECT name FROM expense_categories WHERE id = ? AND outlet_id = ? AND is_active = 1',
      [categoryId, outletId],
    ),
    read<{ value: string }>('SELECT value FROM app_settings WHERE key = ?', [DRAWER_PURCHASE_LIMIT_KEY]),
    sumTodayDrawerPurchases(outletId, userId, today, read),
    readExpectedCash(shiftId, read),
  ]);
  const limit = limitOf(setting?.value ?? null);
  return {
    today,
    user: person(userId),
    approver: person(approvedBy),
    shift,
    category,
    limit,
    bought,
    expected,
  };
}

/**
 * Works only on the facts it is given and writes nothing itself. The order of the checks decides
 * which message is shown: account, shift, category, approval, then cash.
 */
function decide(facts: Facts, input: DrawerPurchaseInput) {
  const { today, user, approver, shift, category, limit, bought, expected } = facts;
  const { outletId, shiftId, amount, userId, description } = input;
  if (!isActiveUser(user)) throw new Error('Akun pencatat tidak aktif.');
  if (shift?.status !== 'open' || shift.outlet_id !== outletId) {
    throw new Error('Belanja hanya bisa dicatat ke laci shift yang sedang terbuka di outlet ini.');
  }
  if (!category) throw new Error('Pilih kategori belanja.');
  const isManagerLevel = may(user, canViewProfitReport);
  const needsApproval = drawerPurchaseNeedsApproval(bought + amount, limit, isManagerLevel);
  // The error carries the right an approver needs and what to show them, so the caller can ask and
  // call again with `approvedBy` set.
  if (needsApproval && !input.approvedBy) {
    throw new PerluPersetujuan(PESAN_BELANJA_LEWAT_BATAS, {
      right: 'can_view_profit_report',
      title: 'Persetujuan Belanja',
      question:
        'Total belanja Anda hari ini melewati batas. Perlu PIN owner atau manajer yang berhak mengelola biaya.',
      details: [
        ['Jumlah', formatRupiah(amount)],
        ['Kategori', category.name],
        ['Keterangan', description],
      ],
    });
  }
  // The approver's rights are read with the other facts, so an approval from somebody inactive or
  // without the right is refused here.
  if (needsApproval && !may(approver, canViewProfitReport)) {
    throw new Error('Penyetuju belanja harus owner atau manajer aktif yang berhak mengelola biaya.');
  }
  // Stays null for a purchase within the limit, even if an approval came along. Otherwise that
  // purchase would drop out of the day's sum.
  const approvedBy = needsApproval ? (input.approvedBy ?? null) : null;
  // Compared with the drawer, a cashier who counts blind could find out what should be in it.
  const isCompared = isManagerLevel || needsApproval;
  if (isCompared) assertWithinDrawerCash(expected, amount, 'Belanja');
  // Both ids are made before writing because the expense row has to point to its movement.
  const [id, movementId] = [newId(), newId()];
  // The second obstacle guards the limit: it holds when the day's sum is no longer the one the
  // decision was based on. If two purchases of 600,000 both read 0, the first makes the sum
  // 600,000, and the second can't be written on the strength of that 0. The drawer condition is
  // added only where the comparison above was made, or its refusal would reveal what that check
  // keeps back.
  return {
    obstacles: [
      shiftClosed(shiftId),
      { condition: `(${TODAY_SUM_SQL}) IS NOT ?`, values: [outletId, userId, today, bought] },
      ...(isCompared ? [drawerTooEmpty(shiftId, amount)] : []),
    ],
    statements: [
      movementStatement(movementId, shiftId, {
        type: 'cash_out',
        amount,
        description: `Belanja: ${description}`,
        userId,
      }),
      insertRow('expenses', {
        id,
        outlet_id: outletId,
        category_id: input.categoryId,
        shift_id: shiftId,
        cash_mutation_id: movementId,
        description,
        amount,
        expense_date: today,
        payment_source: 'cash',
        is_recurring: 0,
        created_by: userId,
        created_at: nowIso(),
        approved_by: approvedBy,
        foto_lokal: input.photoPath ?? null,
      }),
    ],
    result: { id, limit, approvedBy },
  };
}
