import { type CheckoutPayment, validateVoucherAndPromotion } from './checkout-checks';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { saveOrder, type SaveOrderInput } from './save-paid';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { assertItemPricesAuthoritative } from '@/services/order/price/authoritative-prices';
import { readMenu } from '@/services/order/ground/menu-facts';
import { readSale } from '@/services/order/ground/sale-facts';
import { findUnchangedSavedLines, readStoredBill } from '@/services/order/ground/stored-bill';
import { beforeEach, describe, expect, test } from 'vitest';
import { getFirst, query, run } from '@/db/database';
import type { AppliedDiscount, CartLine } from '@/lib/order/cart-line';
import { calculateOrderTotals } from '@/lib/money/order-totals';
import type { PaymentPart } from '@/lib/money/split-payment';
import { addAccount, approvalBy } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';

let counter: Counter;
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
});

describe('prices are those of the menu', () => {
  test('of the price level, but of a variant its own', async () => {
    const line = await lineOf('Nasi Goreng Spesial');
    const { id: variant } = (await row('item_variants', "name = 'Jumbo'"))!;
    const { id: level } = (await row('price_levels'))!;
    await run('INSERT INTO price_level_prices (id, level_id, item_id, price) VALUES (?, ?, ?, 27000)', [
      'harga',
      level,
      line.menu_item_id,
    ]);
    await expect(pricesHold([line], { level })).rejects.toThrow(
      'Harga "Nasi Goreng Spesial" tidak sesuai data master (tercatat 25000, seharusnya 27000).',
    );
    const jumbo = { ...line, variant_id: variant, base_unit_price: 32_000, unit_price: 32_000 };
    await expect(pricesHold([jumbo], { level })).resolves.toHaveLength(1);
  });

  test('and a stored line keeps its price when its option is switched off, but takes no more units', async () => {
    const option = (await row('modifier_options', "name = 'Telur Ceplok'"))!;
    const plain = await lineOf('Nasi Goreng Spesial');
    const modifiers = [{ modifier_id: '', option_id: option.id, option_name: 'Telur Ceplok', price: 3000 }];
    const { payment: _, ...bill } = cashSale(counter, [{ ...plain, modifiers, unit_price: 28_000 }]);
    const { orderId } = await saveOrderOpen({ ...bill, deliveryPartnerId: null });
    await run('UPDATE modifier_options SET is_active = 0, price = 9000 WHERE id = ?', [option.id]);
    const [stored] = (await resumeOrderToCart(orderId)).items;
    await expect(pricesHold([stored!], { orderId })).resolves.toHaveLength(1);
    await expect(pricesHold([{ ...stored!, quantity: 2 }], { orderId })).rejects.toThrow(
      'Pilihan tambahan "Telur Ceplok" sudah nonaktif.',
    );
  });

  test.each<[string, string, Partial<CartLine>, string]>([
    ['a bundle without contents', 'DELETE FROM menu_item_components', {}, 'belum diisi menu apa pun'],
    ['a bundle with a variant', '', { variant_id: 'v' }, 'tidak boleh memakai varian atau tambahan'],
    ['what is switched off', 'UPDATE menu_items SET is_active = 0', {}, 'sudah dinonaktifkan'],
    ['what is gone', '', { menu_item_id: 'hilang' }, 'Menu "Paket Hemat A" tidak ditemukan.'],
    ['what costs more now', 'UPDATE menu_items SET base_price = 36000', {}, 'seharusnya 36000'],
  ])('so that %s is not sold', async (_, change, line, refusal) => {
    const bundle = await lineOf('Paket Hemat A');
    await expect(pricesHold([bundle])).resolves.toHaveLength(1);
    if (change) await run(change);
    await expect(pricesHold([{ ...bundle, ...line }])).rejects.toThrow(refusal);
  });
});

describe('a manual discount', () => {
  beforeEach(async () => {
    await addAccount({
      id: 'kasir',
      role: 'cashier',
      rights: ['can_settle_payment', 'can_discount_item', 'can_discount_order'],
    });
    await addAccount({ id: 'manajer', role: 'manager', rights: ['can_discount_bypass_approval'] });
  });

  const needsManager = 'Diskon item memerlukan persetujuan manager.';
  test.each([
    ['of exactly the limit', '10', 10_000, null, ''],
    ['of a rupiah more', '10', 10_001, null, needsManager],
    ['of exactly 7 %', '7', 7000, null, ''],
    ['above the amount, without a percentage', '0', 50_001, null, needsManager],
    ['up to the amount, without a percentage', '0', 50_000, null, ''],
    ['that a manager has allowed', '10', 90_000, 'manajer', ''],
    ['that another cashier has allowed', '10', 90_000, 'kasir', 'Persetujuan tidak sah'],
    ['above the line', '0', 100_001, 'manajer', 'melebihi nilai barang'],
  ])('%s', async (_, limit, amount, approvedBy, refusal) => {
    await run("UPDATE app_settings SET value = ? WHERE key = 'discount_approval_threshold_pct'", [limit]);
    const line = await lineOf('Nasi Goreng Spesial', 4);
    const discount = { ...manual(amount), approved_by: approvedBy ? approvalBy(approvedBy) : null };
    const sale = sell([{ ...line, discount }], { userId: 'kasir', priceLevelId: await defaultLevel() });
    if (refusal) await expect(sale).rejects.toThrow(refusal);
    else expect((await sale).orderId).toBeTruthy();
  });

  test('that needs approval carries the name of the owner who gave it', async () => {
    const cart = [{ ...(await lineOf('Es Jeruk')), discount: manual(5000) }];
    const { orderId } = await sell(cart, { orderDiscount: manual(2000) });
    const approvers = await getFirst<{ n: number }>(
      'SELECT COUNT(*) AS n FROM order_discounts WHERE order_id = ? AND approved_by = ?',
      [orderId, counter.owner],
    );
    expect(approvers).toEqual({ n: 2 });
    // The cart on the screen is not the one that is stored.
    expect(cart[0]!.discount.approved_by).toBeNull();
  });

  test('on the order takes at most what the lines leave', async () => {
    const gift = [{ ...(await lineOf('Es Jeruk')), discount: manual(9000) }];
    await expect(sell(gift, { orderDiscount: manual(1001) })).rejects.toThrow(
      'Diskon order melebihi nilai belanja yang tersisa.',
    );
  });
});

describe('a voucher', () => {
  test.each([
    ['used_count = max_uses', 'Voucher sudah habis terpakai.', 'Voucher sudah habis terpakai.'],
    ["valid_to = date('now', '+7 hours')", '', ''],
    ["valid_to = date('now', '+7 hours', '-1 day')", 'Voucher sudah kedaluwarsa.', ''],
    ["valid_from = date('now', '+7 hours', '+1 day')", 'Voucher belum berlaku.', ''],
    ['is_active = 0', 'Voucher sudah tidak aktif.', 'Voucher sudah tidak aktif.'],
  ])('with %s', async (change, refusal, refusalOfSaved) => {
    await run(`UPDATE vouchers SET ${change}`);
    const { id } = (await row('vouchers'))!;
    const orderDiscount = { ...manual(1000), voucher_id: id };
    const sale = { outletId: null, items: [], orderDiscount, priceLevelId: null, people: [] };
    const facts = await readSale(query, sale);
    for (const [saved, wanted] of [
      [null, refusal],
      [orderDiscount, refusalOfSaved],
    ] as const) {
      const check = () => validateVoucherAndPromotion(facts, orderDiscount, saved);
      if (wanted) expect(check).toThrow(wanted);
      else expect(check).not.toThrow();
    }
  });
});

describe('the money handed over', () => {
  const part = (
    urutan: number,
    metode: PaymentPart['metode'],
    jumlah: number,
    changes = {},
  ): PaymentPart => ({
    id: `bagian-${urutan}`,
    urutan,
    metode,
    payment_method_id: null,
    jumlah,
    diterima: metode === 'cash' ? jumlah : 0,
    kembalian: 0,
    bagian_ke: null,
    bagian_dari: null,
    bukti: metode === 'cash' ? null : 'foto.jpg',
    ...changes,
  });
  // One glass of orange juice costs 10.000, with service and tax 11.550, rounded 11.600.
  const cash: CheckoutPayment = { method: 'cash', cashTendered: 11_600, changeAmount: 0, proofImage: null };
  const split = (...bagian: PaymentPart[]) => ({
    ...cash,
    method: 'split' as const,
    cashTendered: 1600,
    bagian,
  });
  const half = part(1, 'cash', 1600);
  test.each<[string, object, CheckoutPayment, string]>([
    ['exactly enough', {}, cash, ''],
    ['a rupiah less', {}, { ...cash, cashTendered: 11_599 }, 'belum cukup'],
    ['no tip', { tipAmount: 1000 }, cash, 'belum cukup'],
    ['wrong change', {}, { ...cash, cashTendered: 20_000, changeAmount: 8000 }, 'kembalian tidak valid'],
    [
      'cash with a card',
      {},
      { ...cash, method: 'qris', proofImage: 'foto.jpg', cashTendered: 0, changeAmount: null },
      'Pembayaran non-tunai tidak boleh',
    ],
    ['no photo of a transfer', {}, { ...cash, method: 'transfer' }, 'Bukti pembayaran non-tunai wajib'],
    ['a method that is switched off', {}, { ...cash, method: 'edc' }, 'tidak aktif pada outlet'],
    [
      'a method that does not exist',
      {},
      { ...cash, method: 'toString' as 'cash' },
      'tidak aktif pada outlet',
    ],
    ['two parts', {}, split(half, part(2, 'qris', 10_000)), ''],
    ['parts that miss a rupiah', {}, split(half, part(2, 'qris', 9999)), 'masih kurang'],
    [
      'a part without its photo',
      {},
      split(half, part(2, 'qris', 10_000, { bukti: null })),
      'Foto bukti bagian 2',
    ],
    ['a part by a switched off method', {}, split(half, part(2, 'edc', 10_000)), 'Cara bayar Kartu (EDC)'],
    [
      'parts whose cash is not the cash of the payment',
      {},
      split(part(1, 'cash', 1600, { diterima: 2000, kembalian: 400 }), part(2, 'qris', 10_000)),
      'Perhitungan kembalian tidak valid.',
    ],
  ])('%s', async (_, changes, payment, refusal) => {
    const sale = sell([await lineOf('Es Jeruk')], { ...changes, payment });
    if (refusal) await expect(sale).rejects.toThrow(refusal);
    else expect((await sale).orderId).toBeTruthy();
  });
});

test('totals that the screen has reckoned at another tax are refused by name', async () => {
  const items = await cartOf(2, 1);
  const totals = calculateOrderTotals(items, { ...counter.outlet, tax_rate: 11 });
  await expect(sell(items, { totals })).rejects.toThrow('Perhitungan pajak berubah.');
});

/** By the menu of now, and by the saved bill that the lines belong to. */
async function pricesHold(
  items: CartLine[],
  { level = null, orderId }: { level?: string | null; orderId?: string } = {},
): Promise<CartLine[]> {
  const bill = orderId ? await readStoredBill(query, orderId) : null;
  const menu = await readMenu(query, items, level);
  return assertItemPricesAuthoritative(items, menu, findUnchangedSavedLines(items, bill));
}

function sell(items: CartLine[], changes: Partial<SaveOrderInput> = {}) {
  return saveOrder(cashSale(counter, items, changes));
}

async function lineOf(name: string, quantity = 1): Promise<CartLine> {
  const [line] = await cartOf(quantity);
  const item = (await getFirst<{ id: string; base_price: number }>(
    'SELECT id, base_price FROM menu_items WHERE name = ?',
    [name],
  ))!;
  const price = { base_unit_price: item.base_price, unit_price: item.base_price };
  return { ...line!, ...price, menu_item_id: item.id, name };
}

async function defaultLevel(): Promise<string> {
  return (await row('price_levels'))!.id;
}

function row(table: string, where = '1'): Promise<{ id: string } | null> {
  return getFirst(`SELECT id FROM ${table} WHERE ${where}`);
}

function manual(amount: number): AppliedDiscount {
  const ids = { promotion_id: null, voucher_id: null, approved_by: null };
  return { source: 'manual', value_type: 'nominal', value: amount, amount, label: '', ...ids };
}
