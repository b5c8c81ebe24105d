import { readFile } from 'node:fs/promises';
import { afterEach, beforeEach, expect, inject, test } from 'vitest';
import { openApp, type OpenedApp } from './app';
import { OWNER_PIN, startBusiness } from './business';

let app: OpenedApp;
beforeEach(async () => {
  app = await openApp(inject('appUrl'));
  app.page.setDefaultTimeout(15_000);
});
afterEach(() => app.close());

test('the exported log tells in a file what the screen shows, and no secret', async () => {
  const { page } = app;
  await startBusiness(page);
  await page.evaluate(() => (location.hash = '/admin/audit-log'));
  const shown = Number.parseInt(await page.getByText(/^\d+ entri/).innerText(), 10);

  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('button', { name: 'Export CSV' }).click(),
  ]);
  expect(download.suggestedFilename()).toMatch(/^audit-log-.*\.csv$/);
  const text = await readFile(await download.path(), 'utf8');
  const [head, ...rows] = text.trimEnd().split('\n');
  expect(head).toBe('timestamp,category,action,user,target_type,target_id,detail');
  expect(rows).toHaveLength(shown);
  expect(text).toContain(',auth,login_email,Owner Sorvena,');
  expect(text).not.toMatch(new RegExp(`${OWNER_PIN}|rahasia|\\$2[aby]\\$`));
});
