/*
 * Stores promotions and the vouchers that unlock them, checks a guest's code and reports what
 * promotions gave away. A promotion is validated first, then turned into a full set of columns by
 * columnsOf and written in a batch; an update is first merged with the stored row, so the rules
 * see the promotion as it will be. Voucher codes, typed or drawn at random, are looked up in the
 * table before storeVouchers writes them. The module keeps no state between calls: what is true
 * comes from the database each time.
 */
import { getFirst, query, runBatch, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow, marks, updateRow } from '@/db/statements';
import { nowIso, todayWib, wibDayStart } from '@/lib/time';
import { newId } from '@/lib/uuid';
import type { Promotion, Voucher } from './promo-period';
import { validatePromotion, type PromotionInput } from './promo-rules';
import { validateVoucherCode, type VoucherCheck } from './voucher-code';

/** Without letters and digits that a guest could confuse. */
const VOUCHER_CODE_ALPHABET = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789';

export function listPromotions(): Promise<Promotion[]> {
  return query('SELECT * FROM promotions ORDER BY is_active DESC, name');
}

/** Where two promotions give the same, the earlier one wins: the order must not change. */
export function listActivePromotions(): Promise<Promotion[]> {
  return query('SELECT * FROM promotions WHERE is_active = 1 ORDER BY rowid');
}

export function getPromotion(id: string): Promise<Promotion | null> {
  return getFirst('SELECT * FROM promotions WHERE id = ?', [id]);
}

/**
 * Validation comes first and its result is unused, so only an error thrown there keeps a bad
 * promotion from being stored. The trimmed name stands after the spread because columnsOf passes
 * the name on as typed.
 */
export async function createPromotion(input: PromotionInput): Promise<string> {
  validatePromotion(input);
  const id = newId();
  await runBatch([insertRow('promotions', { id, ...columnsOf(input), name: input.name.trim() })]);
  return id;
}

/**
 * Undefined and null differ here: undefined means the field was not touched, null means it was
 * emptied.
 */
export type PromotionChanges = { [Field in keyof PromotionInput]?: PromotionInput[Field] | null };

/** What no promotion can be without: emptied in the form, it stays as it was. */
const NEVER_EMPTY: readonly string[] = [
  'name',
  'type',
  'value_type',
  'value',
  'buy_qty',
  'get_qty',
  'is_active',
] satisfies (keyof PromotionInput)[];

/** Fields that are left out keep their value; null empties one that may be empty. */
export async function updatePromotion(id: string, changes: PromotionChanges): Promise<void> {
  const stored = await getPromotion(id);
  if (!stored) throw new Error('Promo tidak ditemukan.');
  // Drops what must not overwrite the stored row. With { name: null, item_id: null, value:
  // undefined } only item_id is left: it is emptied, while name and value stay as stored.
  const given = Object.entries(changes).filter(
    ([field, value]) => value !== undefined && !(value === null && NEVER_EMPTY.includes(field)),
  );
  // The stored is_active is a number, but columnsOf switches a promotion off only for an exact
  // false. Without the conversion a stored 0 would be written back as 1, and editing the name of a
  // paused promotion would start it again.
  const merged = {
    ...stored,
    is_active: stored.is_active !== 0,
    ...Object.fromEntries(given),
  } as PromotionInput;
  // The whole promotion is checked, not just the changes, since a new value may clash with a field
  // that was left alone.
  validatePromotion(merged);
  await runBatch([updateRow('promotions', id, columnsOf(merged))]);
}

/**
 * Writes this one column and skips validation, so a promotion can be paused whatever its other
 * fields hold.
 */
export function setPromotionActive(id: string, isActive: boolean): Promise<void> {
  return runBatch([updateRow('promotions', id, { is_active: isActive ? 1 : 0 })]);
}

export function listVouchers(): Promise<Voucher[]> {
  return query('SELECT * FROM vouchers ORDER BY is_active DESC, code');
}

/**
 * Both sides are compared in capitals, so " hemat50 " finds a voucher stored as "Hemat50". A blank
 * entry gives null without asking the database.
 */
export async function getVoucherByCode(typed: string): Promise<Voucher | null> {
  const code = typed.trim().toUpperCase();
  return code ? getFirst('SELECT * FROM vouchers WHERE UPPER(code) = ?', [code]) : null;
}

/** Whether a guest's code can be used now. */
export async function checkVoucherCode(typed: string): Promise<VoucherCheck> {
  // The two reads don't depend on each other and run side by side. Only active promotions are
  // loaded, so a voucher whose promotion is switched off is refused with promotion_missing.
  const [voucher, promotions] = await Promise.all([getVoucherByCode(typed), listActivePromotions()]);
  return validateVoucherCode(typed, voucher ? [voucher] : [], promotions, new Date());
}

/**
 * Takes each random number modulo the 32 characters of the alphabet: 35 gives 3, the letter D. As
 * 32 divides the range of a 32-bit number evenly, all characters are equally likely; an alphabet
 * of another length could lose that. Uniqueness is not looked at here but in freeVoucherCodes.
 */
export function generateVoucherCode(length = 8): string {
  const random = crypto.getRandomValues(new Uint32Array(length));
  return Array.from(random, (number) => VOUCHER_CODE_ALPHABET[number % VOUCHER_CODE_ALPHABET.length]).join(
    '',
  );
}

export interface VoucherInput {
  promotion_id: string;
  /** Made up when left out. */
  code?: string;
  /**
   * Left out, it becomes 1 in storeVouchers: a voucher for a single use.
   */
  max_uses?: number;
  valid_from?: string | null;
  valid_to?: string | null;
}

/** Also with a code of one's own; the promotions' screen has many made at once. */
export async function createVoucher(input: VoucherInput): Promise<Voucher> {
  // A code of spaces only becomes an empty string, which counts as no code, so one is drawn
  // instead.
  const chosen = input.code?.trim().toUpperCase();
  if (chosen && (await getVoucherByCode(chosen))) throw new Error('Kode voucher sudah dipakai.');
  const [voucher] = await storeVouchers(chosen ? [chosen] : await freeVoucherCodes(1), input);
  return voucher!;
}

/**
 * The error text in generateVouchers spells this number out, so both have to change together.
 */
const MAX_CODES_AT_ONCE = 200;

/** Makes codes of one promotion, valid on both days and all between, and returns them. */
export async function generateVouchers(request: {
  promotionId: string;
  count: number;
  maxUses: number;
  /** Days; empty for no bound. */
  from: string;
  to: string;
}): Promise<string[]> {
  const { promotionId, count, maxUses, from, to } = request;
  if (!promotionId) throw new Error('Pilih promo dulu.');
  // The integer test also turns away NaN and fractions, which the two comparisons alone would let
  // through.
  if (!Number.isInteger(count) || count < 1 || count > MAX_CODES_AT_ONCE) {
    throw new Error('Jumlah voucher 1-200.');
  }
  if (!Number.isInteger(maxUses) || maxUses < 1) throw new Error('Maks pakai per kode minimal 1.');
  // Days written as YYYY-MM-DD sort as text in the order of the calendar. The same day twice is
  // allowed and gives vouchers for that one day.
  if (from && to && from > to) throw new Error('Tanggal mulai voucher melewati tanggal berakhirnya.');
  const codes = await freeVoucherCodes(count);
  await storeVouchers(codes, {
    promotion_id: promotionId,
    max_uses: maxUses,
    // Every reader takes the first ten characters for the day.
    valid_from: from ? `${from}T00:00:00.000Z` : null,
    valid_to: to ? `${to}T23:59:59.000Z` : null,
  });
  return codes;
}

export function setVoucherActive(id: string, isActive: boolean): Promise<void> {
  return runBatch([updateRow('vouchers', id, { is_active: isActive ? 1 : 0 })]);
}

export interface PromoUsage {
  /** None for discounts given by hand. */
  promotion_id: string | null;
  promotion_name: string | null;
  promotion_type: string | null;
  /**
   * Orders, not discounts: two discounts of one promotion on the same order count once here, while
   * both amounts go into the total.
   */
  usage_count: number;
  total_discount_amount: number;
}

/** What each promotion gave away on paid orders, from the start of this month unless told otherwise. */
export function promoUsageReport(
  from: string = startOfMonthWibIso(),
  to: string = nowIso(),
  outletId: string | null = null,
  read: Query = query,
): Promise<PromoUsage[]> {
  // The left join keeps discounts that have no promotion; they form one group with null for id,
  // name and type. Without an outlet, COALESCE compares the order's outlet with itself, and IS
  // lets that hold even for null, so all outlets count. The plus before the status keeps SQLite
  // from using an index on that column. Both ends of the period are included.
  return read(
    `SELECT potongan.promotion_id, promo.name AS promotion_name, promo.type AS promotion_type,
       COUNT(DISTINCT nota.id) AS usage_count, COALESCE(SUM(potongan.amount), 0) AS total_discount_amount
     FROM order_discounts AS potongan
     JOIN orders AS nota ON nota.id = potongan.order_id
     LEFT JOIN promotions AS promo ON promo.id = potongan.promotion_id
     WHERE +nota.status = 'paid' AND nota.created_at BETWEEN ? AND ? AND nota.outlet_id IS COALESCE(?, nota.outlet_id)
     GROUP BY potongan.promotion_id ORDER BY total_discount_amount DESC`,
    [from, to, outletId],
  );
}

/**
 * Cuts today's date to year and month and puts the first day behind it: 2025-03-14 becomes
 * 2025-03-01.
 */
export function startOfMonthWibIso(): string {
  return wibDayStart(`${todayWib().slice(0, 7)}-01`).toISOString();
}

export type PromoItem = Pick<
  Tables['menu_items'],
  'id' | 'name' | 'category_id' | 'base_price' | 'jual_pecahan' | 'is_active'
>;

/** Every menu item as promotions see it; a saved bill may hold one that is no longer sold. */
export function listPromoItems(): Promise<PromoItem[]> {
  // The id settles the order of items with the same name, so the list doesn't change from one call
  // to the next.
  return query(
    `SELECT id, name, category_id, base_price, jual_pecahan, is_active FROM menu_items
     ORDER BY name COLLATE NOCASE, id`,
  );
}

/**
 * Fills every column, with a default for what is missing, so a partial input would wipe the rest:
 * updatePromotion has to merge before it calls this. Only an exact false makes a promotion
 * inactive; left out, it is active.
 */
function columnsOf(input: PromotionInput): Partial<Promotion> {
  return {
    name: input.name,
    type: input.type,
    value_type: input.value_type,
    value: input.value,
    buy_qty: input.buy_qty ?? 1,
    get_qty: input.get_qty ?? 1,
    get_item_id: input.get_item_id ?? null,
    get_discount_pct: input.get_discount_pct ?? null,
    category_id: input.category_id ?? null,
    item_id: input.item_id ?? null,
    active_from: input.active_from ?? null,
    active_to: input.active_to ?? null,
    active_hours_start: input.active_hours_start ?? null,
    active_hours_end: input.active_hours_end ?? null,
    active_days: input.active_days ?? null,
    is_active: input.is_active === false ? 0 : 1,
  };
}

/**
 * Expects codes that are already in capitals and free, as it checks neither. All rows go into one
 * batch, and the caller gets them as built here, not read back.
 */
async function storeVouchers(codes: readonly string[], input: VoucherInput): Promise<Voucher[]> {
  const vouchers = codes.map((code) => ({
    id: newId(),
    code,
    promotion_id: input.promotion_id,
    max_uses: input.max_uses ?? 1,
    used_count: 0,
    valid_from: input.valid_from ?? null,
    valid_to: input.valid_to ?? null,
    is_active: 1,
    synced_at: null,
    is_dirty: 1,
    versi_lokal: 0,
  }));
  await runBatch(vouchers.map((voucher) => insertRow('vouchers', voucher)));
  return vouchers;
}

/**
 * Draws codes until none is found in the table, in at most ten rounds. If 2 of 50 are taken, those
 * are dropped, 2 new ones are drawn and all 50 are looked up again. The set keeps one request from
 * holding the same code twice. Nothing is reserved: the codes are free only as of the last look.
 */
async function freeVoucherCodes(count: number): Promise<string[]> {
  const codes = new Set<string>();
  for (let attempt = 0; attempt < 10; attempt += 1) {
    while (codes.size < count) codes.add(generateVoucherCode());
    const made = [...codes];
    // Codes come back in capitals, as they stand in the set; otherwise the delete below would miss
    // one stored in small letters, and it would be found taken in each round.
    const taken = await query<{ code: string }>(
      `SELECT UPPER(code) AS code FROM vouchers WHERE UPPER(code) IN (${marks(made)})`,
      made,
    );
    if (taken.length === 0) return made;
    for (const { code } of taken) codes.delete(code);
  }
  throw new Error('Gagal generate kode voucher unik, coba lagi.');
}
