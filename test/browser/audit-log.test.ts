import { readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { OWNER_PIN } from './business';
import { openBusiness } from './for-test';

test('the exported log tells in a file what the screen shows, and no secret', async () => {
  const { page } = await openBusiness();
  await page.evaluate(() => (location.hash = '/admin/audit-log'));
  const shown = Number.parseInt(await page.getByText(/^\d+ entri/).innerText(), 10);

  const end = page.getByLabel('Sampai');
  const today = await end.inputValue();
  await end.fill('2020-01-31');
  await page.getByRole('alert').filter({ hasText: 'Lebih awal dari tanggal' }).waitFor();
  // The keyboard takes the room in which the field stands. The screen has then found its new layout.
  await page.setViewportSize({ width: 1280, height: 330 });
  await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve, 100))));
  expect(await end.evaluate((field) => field === document.activeElement)).toBe(true);
  await end.fill(today);

  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('button', { name: 'Export CSV' }).click(),
  ]);
  expect(download.suggestedFilename()).toMatch(/^audit-log-.*\.csv$/);
  const text = await readFile(await download.path(), 'utf8');
  const [head, ...rows] = text.trimEnd().split('\n');
  expect(head).toBe('timestamp,category,action,user,target_type,target_id,detail');
  // What the sign-in still had to write may have come in since.
  expect(rows.length).toBeGreaterThanOrEqual(shown);
  expect(text).toContain(',auth,login_email,Owner Sorvena,');
  expect(text).not.toMatch(new RegExp(`${OWNER_PIN}|rahasia|\\$2[aby]\\$`));
});
