import type { Page } from 'playwright-core';
import { tellAnswers } from './tell';

const SALES = 20;

/** From the tap that ends a sale until its change can be read. */
export async function benchChange(page: Page): Promise<void> {
  await page.evaluate(() => (location.hash = '/pos'));
  const taken: number[] = [];
  for (let sale = 0; sale < SALES; sale += 1) {
    await page.getByLabel('Mode order').selectOption('takeaway');
    await page.locator('[data-menu]', { hasText: 'Produk' }).first().click();
    await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
    const exact = page.getByRole('button', { name: /Uang pas/ });
    await exact.waitFor();
    const change = page.evaluate(timeChange);
    await exact.click();
    taken.push(await change);
    await page.getByRole('button', { name: 'Transaksi baru' }).click();
    await page.getByText('Keranjang kosong').waitFor();
  }
  tellAnswers('LUNAS until the change', taken, 300);
}

/** Runs in the browser: from the next click. */
async function timeChange(): Promise<number> {
  const start = await new Promise<number>((resolve) => {
    document.addEventListener('click', ({ timeStamp }) => resolve(timeStamp), { capture: true, once: true });
  });
  while (!document.querySelector('[data-uji="lunas"]')?.textContent.includes('Kembalian')) {
    await new Promise(requestAnimationFrame);
  }
  // The frame that shows it has been drawn by then.
  await new Promise((resolve) => setTimeout(resolve));
  return performance.now() - start;
}
