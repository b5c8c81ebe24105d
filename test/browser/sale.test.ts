import type { Locator, Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { addFirstItem, openShift, OWNER_PIN, payLater, tapPin } from './business';
import { openBusiness } from './for-test';

let page: Page;

beforeEach(async () => {
  ({ page } = await openBusiness());
  await openShift(page, '100000');
});

test('a coffee with options is sold for cash, and the change is shown', async () => {
  await addFirstItem(page);
  const total = digits(await page.getByLabel('Keranjang', { exact: true }).locator('footer').innerText());
  expect(total).toBeGreaterThan(0);

  // The table that is still missing leads on to payment.
  await page.getByRole('button', { name: 'Pilih meja', exact: true }).click();
  await page
    .getByRole('button', { name: /Kosong/ })
    .first()
    .click();
  // What an ordinary tablet on its side leaves of its screen.
  await page.setViewportSize({ width: 1280, height: 700 });
  await expect.poll(() => shareInSight(page.getByRole('button', { name: /Uang pas/ }))).toBe(1);
  await page.getByLabel('Diterima tunai').fill('500000');
  await page.getByRole('button', { name: 'LUNAS' }).click();

  const paid = page.locator('[data-uji="lunas"]');
  await paid.getByText('Kembalian').waitFor();
  expect(digits(await paid.getByText('Kembalian').locator('..').innerText())).toBe(500_000 - total);
  await paid.getByRole('button', { name: 'Transaksi baru' }).click();
  await page.getByText('Keranjang kosong').waitFor();
  expect(await page.getByLabel('Cari menu').inputValue()).toBe('');
});

test('a bill is kept for later under a name, and the next guest finds the whole menu', async () => {
  await page.getByLabel('Cari menu').fill('nasi');
  await addFirstItem(page);
  await page.getByLabel('Mode order').selectOption('takeaway');
  await payLater(page, { name: 'Ratna' });
  await page.getByText(/Pesanan atas nama Ratna tersimpan/).waitFor();
  await page.getByText('Keranjang kosong').waitFor();
  expect(await page.getByLabel('Cari menu').inputValue()).toBe('');
});

test.each<[string, (mixed: Locator) => Promise<unknown>]>([
  [
    // The cashier looks into another app, behind which the system throws this one away.
    'the app starts anew in between',
    async () => {
      // On a slow tablet or network, the sale is there before the counter.
      await page.route('**/CashierPage-*.js', async (route) => {
        await page.waitForTimeout(2000);
        await route.continue();
      });
      await page.reload();
      await tapPin(page, OWNER_PIN);
    },
  ],
  [
    'the first part has to be entered again',
    async (mixed) => {
      // A tap that comes sooner is for what lay there before.
      await page.waitForTimeout(700);
      await mixed.getByRole('button', { name: 'Hapus bagian terakhir' }).click();
      await payTenThousand(mixed);
    },
  ],
])(
  'a bill is paid in two ways, also where %s, and shows its change until the next sale',
  async (_, interrupt) => {
    await page.getByLabel('Mode order').selectOption('takeaway');
    await page.locator('[data-menu]', { hasText: 'Roti Bakar' }).click();
    await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
    await page.getByRole('button', { name: 'Lainnya' }).click();
    await page.getByText('Bayar campuran…').click();
    const mixed = page.locator('[data-uji="bayar-campuran"]');
    await payTenThousand(mixed);
    await interrupt(mixed);
    await mixed.getByText('Sudah dibayar').waitFor();
    await mixed.getByRole('button', { name: 'Tunai' }).click();
    await mixed.getByRole('button', { name: 'Terima tunai dan lunas' }).click();
    const paid = page.locator('[data-uji="lunas"]');
    await paid.waitFor();
    // The change of the first part has been given by then.
    expect(digits(await paid.getByText('Kembalian').locator('..').innerText())).toBe(0);
    const isGone = paid.waitFor({ state: 'detached', timeout: 1500 }).then(() => true);
    expect(await isGone.catch(() => false)).toBe(false);
  },
);

async function payTenThousand(mixed: Locator): Promise<void> {
  await mixed.getByLabel('Berapa yang dibayar dengan cara ini?').fill('10000');
  await mixed.getByRole('button', { name: 'Tunai' }).click();
  await mixed.getByLabel('Uang diterima').fill('50000');
  await mixed.getByRole('button', { name: 'Terima tunai' }).click();
  await mixed.getByText('Sudah dibayar').waitFor();
}

function shareInSight(part: Locator): Promise<number> {
  return part.evaluate(
    (element) =>
      new Promise<number>((resolve) => {
        const observer = new IntersectionObserver(([seen]) => {
          observer.disconnect();
          resolve(seen!.intersectionRatio);
        });
        observer.observe(element);
      }),
  );
}

function digits(text: string): number {
  return Number(/Rp\s*([\d.]+)/.exec(text)?.[1]?.replaceAll('.', '') ?? Number.NaN);
}
