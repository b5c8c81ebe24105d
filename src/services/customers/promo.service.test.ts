/*
 * Exercises the promotion and voucher service against a test database that is opened anew before
 * each test. It covers what is refused on creation, what a partial change keeps or empties, how
 * voucher codes stay unique, and how the usage report counts bills. Most tests write through the
 * service and read back through it; SQL and direct inserts are used where a state has to be set up
 * that the service calls don't produce.
 */
import type { OrderStatus } from '@/lib/order/order-values';
import { beforeEach, expect, test, vi } from 'vitest';
import { run, runBatch } from '@/db/database';
import { insertRow } from '@/db/statements';
import { openTestDatabase } from '#test/database';
import { writtenBy } from '#test/written';
import {
  createPromotion,
  createVoucher,
  generateVouchers,
  getPromotion,
  getVoucherByCode,
  listActivePromotions,
  listVouchers,
  promoUsageReport,
  setPromotionActive,
  setVoucherActive,
  updatePromotion,
} from './promo.service';
import type { PromotionInput } from './promo-rules';

const DISCOUNT: PromotionInput = { name: 'Hemat', type: 'discount_item', value_type: 'percent', value: 10 };
/**
 * A value of 0 is accepted here, since for this type the quantities and the gift are checked in
 * place of the value.
 */
const GIFT: PromotionInput = {
  ...DISCOUNT,
  type: 'buy_x_get_y',
  value: 0,
  buy_qty: 2,
  get_qty: 1,
  item_id: 'kopi',
  get_item_id: 'kopi',
};

beforeEach(() => openTestDatabase());

// Each row is a valid promotion, the change made to it, and the expected message or null when it
// must be accepted. Messages are matched as a part of the error's text.
test.each<[PromotionInput, Partial<PromotionInput>, string | null]>([
  [DISCOUNT, { name: '  ' }, 'Nama promo wajib diisi.'],
  [DISCOUNT, { value: Number.NaN }, 'Nilai promo harus angka lebih dari nol.'],
  [DISCOUNT, { value: 100.5 }, 'Diskon persen tidak boleh lebih dari 100%.'],
  [DISCOUNT, { value: 2e9, value_type: 'nominal' }, 'Nilai potongan tidak masuk akal.'],
  [DISCOUNT, { active_from: '2025-03-10', active_to: '2025-03-10' }, null],
  [
    DISCOUNT,
    { active_from: '2025-03-10', active_to: '2025-03-01' },
    'Tanggal mulai promo melewati tanggal berakhirnya.',
  ],
  [DISCOUNT, { active_to: '1/3/2025' }, 'Format tanggal promo harus YYYY-MM-DD.'],
  [DISCOUNT, { active_hours_start: '22:00', active_hours_end: '02:00' }, null],
  [
    DISCOUNT,
    { active_hours_start: '9:00', active_hours_end: '10:00' },
    'Format jam promo harus HH:MM (24 jam).',
  ],
  [DISCOUNT, { active_hours_start: '09:00' }, 'Jam mulai dan jam selesai promo harus diisi bersamaan.'],
  [DISCOUNT, { active_days: '1, 3,5' }, null],
  [DISCOUNT, { active_days: '1,7' }, 'Hari promo harus angka 0–6 (0 = Minggu).'],
  [GIFT, {}, null],
  [GIFT, { buy_qty: 1.5 }, 'Jumlah "beli" harus bilangan bulat lebih dari nol.'],
  [GIFT, { get_qty: undefined }, 'Jumlah "gratis" harus bilangan bulat lebih dari nol.'],
  [GIFT, { get_item_id: null }, 'Promo beli-dapat wajib menentukan barang hadiahnya.'],
  [GIFT, { item_id: ' ' }, 'Promo beli-dapat wajib menentukan produk atau kategori pemicunya.'],
  [GIFT, { get_discount_pct: 101 }, 'Diskon barang hadiah harus antara 0–100%.'],
  [GIFT, { item_id: 'KOPI', get_qty: 2 }, 'Untuk barang pemicu dan hadiah yang sama'],
  [GIFT, { item_id: 'teh', get_qty: 2 }, null],
])('a promotion like %o with %o: %s', async (start, changes, refusal) => {
  const creating = createPromotion({ ...start, ...changes });
  if (refusal) await expect(creating).rejects.toThrow(refusal);
  else await expect(creating).resolves.toBeTypeOf('string');
  // A refused promotion must not leave a row behind, and an accepted one is active right away.
  expect(await listActivePromotions()).toHaveLength(refusal ? 0 : 1);
});

test('a promotion is stored as it was entered', async () => {
  const promotion: PromotionInput = {
    ...GIFT,
    get_discount_pct: 50,
    category_id: 'minum',
    active_from: '2026-05-01',
    active_to: '2026-05-31',
    active_hours_start: '14:00',
    active_hours_end: '17:00',
    active_days: '1,2',
  };
  // The value is not part of the expected row. `is_active` is, as 1, although the input doesn't
  // set it.
  const { value: _, ...columns } = promotion;
  expect(await writtenBy(() => createPromotion(promotion))).toEqual({
    promotions: [{ ...columns, is_active: 1 }],
  });
});

test('a change keeps what it leaves out, empties what it sets to null, and is checked as a whole', async () => {
  const id = await createPromotion({
    ...DISCOUNT,
    name: ' Hemat ',
    active_to: '2025-03-01',
    item_id: 'kopi',
  });
  // Switched off first, to show that the next change doesn't turn it on again.
  await setPromotionActive(id, false);
  // An undefined field counts as left out, so the item stays 'kopi'.
  await updatePromotion(id, { value: 20, item_id: undefined });
  const changed = { name: 'Hemat', value: 20, item_id: 'kopi', active_to: '2025-03-01', is_active: 0 };
  expect(await getPromotion(id)).toMatchObject({ ...changed, is_dirty: 1 });
  // The new start is valid by itself but falls after the stored end of 2025-03-01, so the check
  // has to see the merged promotion.
  await expect(updatePromotion(id, { active_from: '2025-04-01' })).rejects.toThrow('melewati');
  // The same start passes once the end is emptied in the same change.
  await updatePromotion(id, { active_to: null, active_from: '2025-04-01', is_active: true });
  expect(await getPromotion(id)).toMatchObject({ active_from: '2025-04-01', active_to: null, is_active: 1 });
  await expect(updatePromotion('lain', {})).rejects.toThrow('Promo tidak ditemukan.');
});

test('emptied amounts of a change keep what was stored', async () => {
  const id = await createPromotion({ ...GIFT, value: 5, buy_qty: 3, get_qty: 2 });
  // Null keeps the stored number for the value and both quantities. For `get_discount_pct` null is
  // a valid state and remains null.
  await updatePromotion(id, { value: null, buy_qty: null, get_qty: null, get_discount_pct: null });
  expect(await getPromotion(id)).toMatchObject({ value: 5, buy_qty: 3, get_qty: 2, get_discount_pct: null });
});

test('voucher codes are unique whatever their case, and made up when none is given', async () => {
  const promotion_id = await createPromotion({ ...DISCOUNT, type: 'voucher' });
  const voucher = await createVoucher({ promotion_id, code: ' hemat50 ' });
  expect(voucher).toMatchObject({ code: 'HEMAT50', max_uses: 1, used_count: 0 });
  // Puts a code in mixed case into the table, which creation would have turned into capitals. The
  // refusal below then shows that the comparison ignores the case of stored codes too.
  await run("UPDATE vouchers SET code = 'Hemat50'");
  await expect(createVoucher({ promotion_id, code: 'HEMAT50' })).rejects.toThrow(
    'Kode voucher sudah dipakai.',
  );
  // A blank code is replaced by eight characters without I, O, 0 and 1.
  expect((await createVoucher({ promotion_id, code: '  ' })).code).toMatch(/^[A-HJ-NP-Z2-9]{8}$/);
  expect((await getVoucherByCode('hemat50 '))?.id).toBe(voucher.id);
  expect(await getVoucherByCode(' ')).toBeNull();
  // A voucher that is switched off stays in the list but moves to its end, behind the newer one.
  await setVoucherActive(voucher.id, false);
  expect((await listVouchers()).at(-1)?.id).toBe(voucher.id);
});

test('codes made together are as many as asked for, and none that a guest may already hold', async () => {
  const promotionId = await createPromotion({ ...DISCOUNT, type: 'voucher' });
  await createVoucher({ promotion_id: promotionId, code: 'AAAAAAAA' });
  const request = { promotionId, count: 3, maxUses: 2, from: '2026-12-01', to: '2026-12-31' };
  // The first call returns its numbers as they came, without randomness; later calls are real
  // again. The code stored above is the one that must not be handed out a second time.
  const random = vi.spyOn(crypto, 'getRandomValues').mockImplementationOnce((numbers) => numbers);
  const codes = await generateVouchers(request);
  random.mockRestore();
  // Two uses per code tell the generated vouchers from the one made by hand, which has one.
  const stored = (await listVouchers()).filter(({ max_uses }) => max_uses === 2);
  // The list comes back sorted by code, so the returned codes are sorted before comparing.
  expect(stored.map(({ code }) => code)).toEqual(codes.toSorted());
  // Three different new codes and the existing one make four; any repetition would make the set
  // smaller.
  expect(new Set([...codes, 'AAAAAAAA']).size).toBe(4);
  // Plain dates are widened to whole days: the first from midnight, the last up to 23:59:59.
  expect(stored[0]).toMatchObject({
    valid_from: '2026-12-01T00:00:00.000Z',
    valid_to: '2026-12-31T23:59:59.000Z',
  });
  await expect(generateVouchers({ ...request, count: 201 })).rejects.toThrow('Jumlah voucher 1-200.');
  await expect(generateVouchers({ ...request, maxUses: 0 })).rejects.toThrow(
    'Maks pakai per kode minimal 1.',
  );
  await expect(generateVouchers({ ...request, to: '2026-11-30' })).rejects.toThrow(
    'Tanggal mulai voucher melewati tanggal berakhirnya.',
  );
  // One voucher made by hand and three generated, so the refused requests have stored nothing.
  expect(await listVouchers()).toHaveLength(4);
});

test('a bill counts once for a promotion, and every rupiah of it', async () => {
  const promotion_id = await createPromotion(DISCOUNT);
  const sale = (id: string, status: OrderStatus, created_at: string) =>
    insertRow('orders', {
      id,
      local_order_number: id,
      order_type: 'takeaway',
      total: 0,
      status,
      created_at,
    });
  // The id is built from the order and the amount, so two discounts on one order need different
  // amounts.
  const discount = (order_id: string, amount: number, promotion: string | null) =>
    insertRow('order_discounts', {
      id: `${order_id}-${amount}`,
      order_id,
      amount,
      promotion_id: promotion,
      type: 'discount_item',
      value_type: 'percent',
      value: 10,
    });
  // 17:00 UTC is midnight WIB, so the first sale falls exactly on the start of February and 'lama'
  // one millisecond before it.
  await runBatch([
    sale('a', 'paid', '2025-01-31T17:00:00.000Z'),
    sale('batal', 'cancelled', '2025-02-10T10:00:00.000Z'),
    sale('lama', 'paid', '2025-01-31T16:59:59.999Z'),
    discount('a', 1000, promotion_id),
    discount('a', 500, promotion_id),
    discount('a', 9000, null),
    discount('batal', 7000, promotion_id),
    discount('lama', 7000, promotion_id),
  ]);
  const usage = await promoUsageReport('2025-01-31T17:00:00.000Z', '2025-02-28T17:00:00.000Z');
  // Order a has two discounts of the promotion, 1,000 and 500, and counts as one use worth 1,500.
  // Its discount without a promotion gets a row of its own with no name. The cancelled order and
  // the earlier one add nothing.
  expect(usage.map((row) => [row.promotion_name, row.usage_count, row.total_discount_amount])).toEqual([
    [null, 1, 9000],
    ['Hemat', 1, 1500],
  ]);
});
