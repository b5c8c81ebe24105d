import { access } from 'node:fs/promises';
import { inject, onTestFinished, vi } from 'vitest';
import { openApp, type OpenedApp, type OpenOptions } from './app';
import { OWNER_PIN, tapPin } from './business';

/** The app in a browser of its own, for as long as the test lasts. */
export async function openForTest(page = '', options?: OpenOptions): Promise<OpenedApp> {
  const app = await openApp(inject('appUrl') + page, { stretchesWaits: true, ...options });
  onTestFinished(async ({ task }) => {
    if (task.result?.state === 'fail') await tellWhatIsShown(app);
    await app.close();
  });
  return app;
}

/** The same on the day after `startBusiness`, with the owner signed in. */
export async function openBusiness(page?: string, options?: OpenOptions): Promise<OpenedApp> {
  const kept = inject('businessFiles');
  await vi.waitFor(() => access(kept), { timeout: 300_000, interval: 100 });
  const app = await openForTest(page, { ...options, kept });
  await tapPin(app.page, OWNER_PIN);
  await app.page.waitForURL(/beranda/);
  return app;
}

/** What a locator waited for in vain says little; what stood there instead often names the fault. */
async function tellWhatIsShown({ page }: OpenedApp): Promise<void> {
  const shown = await page.innerText('body', { timeout: 5000 }).catch(String);
  console.error(`${page.url().replace(/^.*#/, '#')} shows:\n${shown}`);
}
