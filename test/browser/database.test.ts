import { expect, inject, test } from 'vitest';
import { killWhileWriting } from './kills';
import { openApp } from './app';

test('a write that has returned outlives the death of the browser', async () => {
  const { confirmed, faults } = await killWhileWriting(inject('appUrl'), 3);
  expect(faults).toEqual([]);
  expect(confirmed).toBeGreaterThan(0);
});

test('a second tab says that the app is open elsewhere, and the first works on', async () => {
  const { page, close } = await openApp(inject('appUrl'));
  try {
    await page.getByText('Isi otomatis').waitFor();
    const second = await page.context().newPage();
    await second.goto(inject('appUrl'));
    await second.getByText('Sorvena sudah terbuka di tab atau jendela lain').waitFor();

    await page.getByText('Isi otomatis').click();
    await page.getByRole('button', { name: 'Masuk', exact: true }).click();
    await page.getByLabel(/^Sandi baru/).waitFor();
  } finally {
    await close();
  }
});
