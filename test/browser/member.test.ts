import type { Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { type OpenedApp, WITH_DATABASE } from './app';
import { addFirstItem, buyerName, openShift, OWNER_PIN, payLater, tapPin } from './business';
import { openBusiness } from './for-test';

let app: OpenedApp;

beforeEach(async () => {
  app = await openBusiness(WITH_DATABASE);
  await app.page.evaluate(startLoyaltyProgram);
  await openShift(app.page, '100000');
});

test('a buyer signs up at checkout, gets the discount of the tier and earns the points that were told', async () => {
  const { page } = app;
  await addFirstItem(page);
  await page.getByLabel('Mode order').selectOption('takeaway');
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByLabel('Nomor HP atau NIK member').fill('081270000055');
  await page.getByRole('button', { name: 'Cek' }).click();
  await page.getByText('Belum terdaftar sebagai member.').waitFor();
  await page.getByLabel('Nama pelanggan').fill('Ratna');
  await page.getByRole('button', { name: 'Daftar & pakai sekarang' }).click();
  await page.getByText('Diskon Member').waitFor();
  // The points are told for the bill as it is paid, also when it has changed since.
  await page.getByRole('button', { name: 'Lainnya' }).click();
  await page.getByText('Diskon nota').click();
  await page.getByLabel('Nilai diskon (%)').fill('50');
  await page.getByRole('button', { name: 'Terapkan' }).click();
  await page.getByText('Diskon order -50%').waitFor();
  const told = await page.getByText('poin dari transaksi ini').textContent();
  await page.getByRole('button', { name: /Uang pas/ }).click();
  await page.locator('[data-uji="lunas"]').waitFor();

  const stored = await page.evaluate(async () => {
    const { getFirst } = appDatabase;
    return {
      order: await getFirst<Record<string, number>>('SELECT * FROM orders'),
      member: await getFirst<Record<string, unknown>>('SELECT * FROM loyalty_members'),
    };
  });
  const { subtotal, discount_amount: halved, loyalty_discount_amount: discount } = stored.order!;
  // Ten percent of what the discount on the whole bill leaves, though the member was there before it.
  expect(discount).toBe(Math.round((subtotal! - halved!) / 10));
  expect(stored.order!.loyalty_member_id).toBe(stored.member!.id);
  expect(stored.member).toMatchObject({
    name: 'Ratna',
    visit_count: 1,
    total_spend: subtotal! - halved! - discount!,
    total_points: Math.floor((subtotal! - halved! - discount!) / 1000),
  });
  expect(told).toBe(`+${Number(stored.member!.total_points)} poin dari transaksi ini`);

  // On the next bill, a friend pays first: what the member gets isn't for the friend's dish.
  await page.evaluate(() => appDatabase.run('UPDATE outlets SET tagih_hanya_dibuat = 0'));
  await addFirstItem(page);
  await page.locator('[data-menu]', { hasText: 'Roti Bakar' }).click();
  await payLater(page, { name: 'Budi' });
  await page.evaluate(() => (location.hash = '/kasir/open-bill'));
  await page.getByRole('article', { name: 'Budi' }).getByRole('button', { name: 'Bayar' }).click();
  await page.getByRole('button', { name: 'Tandai semua sudah dibuat' }).click();
  const phone = page.getByLabel('Nomor HP atau NIK member');
  await phone.fill('081270000055');
  // In a hurry: the member isn't left without the discount.
  await page.getByRole('button', { name: /Uang pas/ }).click();
  await page.getByText('Diskon 10%').waitFor();
  await page.getByRole('button', { name: 'Lainnya' }).click();
  await page.getByText('Bayar per menu…').click();
  await page.getByRole('checkbox', { name: /Roti Bakar/ }).click();
  await page.getByRole('button', { name: 'Bayar yang dicentang' }).click();
  await phone.waitFor();
  expect(await phone.inputValue()).toBe('');
  await page.getByRole('button', { name: /Uang pas/ }).click();
  await page.locator('[data-uji="lunas"]').waitFor();
  const paid = 'SELECT loyalty_discount_amount AS discount FROM orders ORDER BY rowid DESC LIMIT 1';
  expect(await page.evaluate((sql) => appDatabase.query(sql), paid)).toEqual([{ discount: 0 }]);

  // Nor is a member who is known by the buyer's number, which stands there by itself.
  await page.getByRole('button', { name: 'Transaksi baru' }).click();
  await page.getByLabel('Mode order').selectOption('takeaway');
  await addFirstItem(page);
  await buyerName(page);
  await page.getByLabel('Nomor HP pembeli').fill('081270000055');
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await expect.poll(() => phone.inputValue()).toBe('081270000055');
  await page.getByRole('button', { name: /Uang pas/ }).click();
  await page.getByText('Diskon 10%').waitFor();

  // Since then the owner has taken her off the members, which leaves her sales their name.
  await page.evaluate(() => appDatabase.run('UPDATE loyalty_members SET is_active = 0'));
  await page.getByRole('button', { name: 'Lepas member' }).click();
  await phone.fill('081270000055');
  await page.getByRole('button', { name: 'Cek' }).click();
  await page.getByText('Member Ratna sudah nonaktif.').waitFor();
});

test("the prices that an owner gives a member aren't the next guest's", async () => {
  const { page } = app;
  await page.evaluate(() =>
    appDatabase.runBatch([
      appDatabase.insertRow('price_levels', {
        id: 'anggota',
        name: 'Harga Member',
        is_active: 1,
        khusus_member: 1,
      }),
    ]),
  );
  const level = page.getByLabel('Harga khusus');
  const usual = await level.inputValue();
  await page.getByLabel('Mode order').selectOption('takeaway');
  await level.selectOption('Harga Member');
  await addFirstItem(page);
  // Before anybody counts fifty boxes at these prices.
  await page.getByText(/^Pesanan DP hanya dengan level/).waitFor();
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByRole('button', { name: /Uang pas/ }).click();
  await page.getByRole('button', { name: 'Transaksi baru' }).click();
  await expect.poll(() => level.inputValue()).toBe(usual);

  // Also where the tablet has thrown the page away behind the bank's app: an installed one begins at its first screen.
  await page.getByLabel('Mode order').selectOption('takeaway');
  await level.selectOption('Harga Member');
  await addFirstItem(page);
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByRole('button', { name: /Uang pas/ }).waitFor();
  await payAfterStart(page);
  await expect.poll(() => level.inputValue()).toBe(usual);
});

test("a delivery partner's prices aren't the next guest's where the page was loaded anew amid the payment", async () => {
  const { page } = app;
  await page.evaluate(() =>
    appDatabase.runBatch([
      appDatabase.insertRow('price_levels', { id: 'aplikasi', name: 'Harga Aplikasi', is_active: 1 }),
      {
        statement: `INSERT INTO delivery_partners (id, outlet_id, name, price_level_id)
          SELECT 'antar', id, 'Antar Cepat', 'aplikasi' FROM outlets`,
      },
    ]),
  );
  const level = page.getByLabel('Harga khusus');
  const usual = await level.inputValue();
  await page.getByLabel('Mode order').selectOption('delivery');
  await page.getByLabel('Mitra antar').selectOption('Antar Cepat');
  await addFirstItem(page);
  for (const [field, text] of [
    ['Nama pembeli', 'Sari'],
    ['Nomor HP pembeli', '081270000077'],
    ['Alamat', 'Jl. Mawar 1'],
  ] as const) {
    await page.getByLabel(field, { exact: true }).filter({ visible: true }).fill(text);
  }
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByRole('button', { name: /Uang pas/ }).waitFor();
  await page.reload();
  await tapPin(page, OWNER_PIN);
  await page.getByRole('button', { name: /Uang pas/ }).click();
  await page.getByRole('button', { name: 'Transaksi baru' }).click();
  await expect.poll(() => level.inputValue()).toBe(usual);

  // What an owner has chosen by hand is for all guests.
  await page.getByLabel('Mode order').selectOption('takeaway');
  await level.selectOption('Harga Aplikasi');
  await addFirstItem(page);
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByRole('button', { name: /Uang pas/ }).waitFor();
  await payAfterStart(page);
  await expect.poll(() => level.inputValue()).toBe('aplikasi');
});

/** An installed app begins at its first screen, and goes on with the sale from there. */
async function payAfterStart(page: Page): Promise<void> {
  const [start] = page.url().split('#');
  await page.goto('about:blank');
  await page.goto(start!);
  await tapPin(page, OWNER_PIN);
  await page.getByRole('button', { name: /Uang pas/ }).click();
  await page.getByRole('button', { name: 'Transaksi baru' }).click();
}

/** Runs in the browser: a point for Rp 1.000, and 10 % for everybody. */
async function startLoyaltyProgram(): Promise<void> {
  const { getFirst, insertRow, runBatch } = appDatabase;
  const { id: outlet_id } = (await getFirst<{ id: string }>('SELECT id FROM outlets'))!;
  const common = { outlet_id, created_at: '2026-01-01', updated_at: '2026-01-01' };
  await runBatch([
    insertRow('loyalty_programs', { ...common, id: 'program', points_per_rupiah: 0.001 }),
    insertRow('loyalty_tiers', {
      ...common,
      id: 'silver',
      tier_order: 1,
      name: 'Silver',
      discount_pct: 10,
    }),
  ]);
}
