import { beforeEach, expect, test } from 'vitest';
import { type OpenedApp, WITH_DATABASE } from './app';
import { openShift } from './business';
import { openBusiness } from './for-test';

let app: OpenedApp;

beforeEach(async () => {
  app = await openBusiness(WITH_DATABASE);
  await app.page.evaluate(startPromotions);
  await openShift(app.page, '100000');
});

test('promotions and a voucher make a bill smaller, and the stored order tells by how much', async () => {
  const { page } = app;
  await page.getByLabel('Mode order').selectOption('takeaway');
  for (let cup = 0; cup < 2; cup += 1)
    await page.locator('[data-menu]', { hasText: 'Es Jeruk' }).first().click();
  const cart = page.getByLabel('Keranjang', { exact: true });
  await cart.getByText('Jeruk hemat').waitFor();
  await cart.getByText('Roti gratis (GRATIS)').waitFor();

  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByRole('button', { name: 'Lainnya' }).click();
  await page.getByText('Voucher…').click();
  await page.getByPlaceholder('MISAL: HEMAT50').fill('salah');
  await page.getByRole('button', { name: 'Validasi' }).click();
  await page.getByText('Kode voucher tidak ditemukan.').waitFor();
  await page.getByPlaceholder('MISAL: HEMAT50').fill('umvyyuh22h');
  await page.keyboard.press('Enter');
  await page.getByText('sisa pakai: 100').waitFor();
  await page.getByRole('button', { name: 'Gunakan' }).click();
  await page.getByText(/^Voucher: Voucher Welcome/).waitFor();
  await page.getByRole('button', { name: /Uang pas/ }).click();
  await page.locator('[data-uji="lunas"]').waitFor();

  const stored = await page.evaluate(async () => {
    const { getFirst, query } = appDatabase;
    return {
      order: await getFirst('SELECT subtotal, discount_amount FROM orders'),
      discounts: await query(
        `SELECT promo.name, potongan.amount FROM order_discounts AS potongan
         JOIN promotions AS promo ON promo.id = potongan.promotion_id ORDER BY potongan.amount`,
      ),
      voucher: await getFirst(
        'SELECT code, used_count FROM vouchers WHERE id = (SELECT voucher_id FROM voucher_usages)',
      ),
    };
  });
  expect(stored).toEqual({
    order: { subtotal: 34_000, discount_amount: 27_000 },
    discounts: [
      { name: 'Jeruk hemat', amount: 3000 },
      { name: 'Voucher Welcome Rp 10.000', amount: 10_000 },
      { name: 'Roti gratis', amount: 14_000 },
    ],
    voucher: { code: 'UMVYYUH22H', used_count: 1 },
  });
});

/** Runs in the browser: something off two glasses of orange juice, and a slice of toast for free. */
async function startPromotions(): Promise<void> {
  const { getFirst, insertRow, runBatch } = appDatabase;
  const idOf = async (name: string) =>
    (await getFirst<{ id: string }>('SELECT id FROM menu_items WHERE name = ?', [name]))!.id;
  const common = { value_type: 'nominal', value: 3000, item_id: await idOf('Es Jeruk') } as const;
  const gift = { buy_qty: 2, get_qty: 1, get_item_id: await idOf('Roti Bakar') };
  await runBatch([
    { statement: "UPDATE promotions SET is_active = 0 WHERE type <> 'voucher'", values: [] },
    insertRow('promotions', { ...common, id: 'hemat', name: 'Jeruk hemat', type: 'discount_item' }),
    insertRow('promotions', { ...common, ...gift, id: 'roti', name: 'Roti gratis', type: 'buy_x_get_y' }),
  ]);
}
