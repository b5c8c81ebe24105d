import type { Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { addFirstItem, openShift, signInByPin, signOut, STAFF_PINS, tapPin } from './business';
import { openBusiness } from './for-test';
import { holdWaits, WITH_DATABASE } from './app';

const [CASHIER_PIN, MANAGER_PIN] = STAFF_PINS;

let page: Page;

beforeEach(async () => {
  ({ page } = await openBusiness(WITH_DATABASE));
  await page.evaluate(() =>
    appDatabase.execute(`
      UPDATE app_settings SET value = '1' WHERE key = 'feature_recipe_enabled';
      INSERT INTO inventory_materials (id, name, unit) VALUES ('beras', 'Beras', 'gram');
      INSERT INTO outlet_stocks (id, outlet_id, material_id, quantity) SELECT 's', id, 'beras', 9000 FROM outlets;
      INSERT INTO item_recipes (id, item_id, material_id, quantity, unit) SELECT id, id, 'beras', 100, 'gram' FROM menu_items WHERE is_bundle = 0;
    `),
  );
});

test('a cashier finds a sale and voids it with a manager, who alone lets the amount be seen', async () => {
  await signOut(page);
  await signInByPin(page, 'Kasir Demo', CASHIER_PIN);
  await page.waitForURL(/beranda/);
  await openShift(page, '100000');
  await sell(2);
  const before = await books();
  await sell(1);

  await page.evaluate(() => (location.hash = '/kasir/history'));
  const search = page.getByPlaceholder('Cari no. order / nama customer...');
  const listed = page.locator('li');
  // What doesn't match leaves its place at once, not only when nobody has touched the screen for a while.
  await holdWaits(page, 4000);
  await listed.nth(1).waitFor();
  await page.waitForTimeout(500);
  await search.fill('-0001');
  await listed.filter({ hasText: '0002' }).waitFor({ state: 'detached' });
  await search.fill('-0002');
  await listed.filter({ hasText: '0001' }).waitFor({ state: 'detached' });
  await page.getByRole('button', { name: /0002/ }).click();
  const detail = page.getByRole('dialog', { name: /^Order #/ });
  await detail.getByText('Total', { exact: true }).waitFor();
  expect(await detail.innerText()).not.toContain('Rp');

  await detail.getByRole('button', { name: 'Void' }).click();
  await page.getByRole('button', { name: 'Lanjut' }).click();
  await tapPin(page, MANAGER_PIN);
  await page.getByText(/^Serahkan Rp/).waitFor();
  await page.getByRole('button', { name: 'Ya, Lanjutkan' }).click();
  await page.getByRole('button', { name: /0002 ?Void/ }).waitFor();
  expect(await books()).toEqual(before);
});

test('one of three dishes is returned, then the rest: money and stock follow each time', async () => {
  await openShift(page, '100000');
  const before = await books();
  await sell(3);
  const sold = await books();

  await page.evaluate(() => (location.hash = '/kasir/history'));
  const first = await returnDishes(1);
  const afterFirst = await books();
  expect(first).toBeCloseTo((sold.drawer - before.drawer) / 3, -1);
  expect(afterFirst).toEqual({ drawer: sold.drawer - first, stock: sold.stock + 100 });

  await returnDishes(2);
  expect(await books()).toEqual(before);
  await page.getByRole('button', { name: /diretur sebagian/ }).click();
  await page.getByRole('button', { name: 'Retur Sebagian', exact: true }).click();
  await page.getByText('Seluruh barang nota ini sudah diretur.').waitFor();
});

async function sell(quantity: number): Promise<void> {
  const { stock } = await books();
  await page.evaluate(() => (location.hash = '/pos'));
  await page.getByLabel('Mode order').selectOption('takeaway');
  await addFirstItem(page);
  for (let more = 1; more < quantity; more += 1) {
    await page.getByRole('button', { name: 'Tambah jumlah' }).click();
  }
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByRole('button', { name: /Uang pas/ }).click();
  await page.getByRole('button', { name: 'Transaksi baru' }).click();
  // It follows once the change is on the screen.
  await expect.poll(async () => (await books()).stock).toBe(stock - 100 * quantity);
}

/** Gives the amount that the cashier is told to hand over. */
async function returnDishes(quantity: number): Promise<number> {
  await page.getByRole('button', { name: /0001/ }).click();
  await page.getByRole('button', { name: 'Retur Sebagian', exact: true }).click();
  for (let tap = 0; tap < quantity; tap += 1) {
    await page.getByRole('button', { name: /^Tambah / }).click();
  }
  await page.getByLabel('Alasan retur').fill('Salah buat');
  await page.getByRole('button', { name: 'Lanjut' }).click();
  const told = await page.getByText(/^Serahkan Rp/).innerText();
  await page.getByRole('button', { name: 'Ya, Retur' }).click();
  await page.getByRole('alertdialog').waitFor({ state: 'detached' });
  return Number(/Rp\s*([\d.]+)/.exec(told)![1]!.replaceAll('.', ''));
}

/** What the drawer should hold, and what is in stock. */
function books(): Promise<{ drawer: number; stock: number }> {
  return page.evaluate(async () => {
    const [row] = await appDatabase.query<{ drawer: number; stock: number }>(
      `SELECT (SELECT opening_cash FROM shifts)
          + (SELECT COALESCE(SUM(total), 0) FROM orders WHERE status = 'paid')
          - (SELECT COALESCE(SUM(amount), 0) FROM cash_mutations WHERE type = 'cash_out') AS drawer,
        (SELECT SUM(quantity) FROM outlet_stocks) AS stock`,
    );
    return row!;
  });
}
