import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { menuReady, openShift, OWNER_PIN, tapPin } from './business';
import { openBusiness } from './for-test';

test('the back button of an Android device closes what lies on top, and nothing typed is lost by it', async () => {
  const { page } = await openBusiness();
  await page.addInitScript(beAndroid);
  await page.reload();
  await tapPin(page, OWNER_PIN);
  await page.waitForURL(/beranda/);
  await openShift(page, '100000');
  const sheet = page.getByRole('dialog');
  await page.locator('[data-menu]', { hasText: 'Opsi' }).first().click();
  await sheet.getByText('Catatan (opsional)').waitFor();
  await pressBack(page);
  await sheet.waitFor({ state: 'detached' });

  await page.getByLabel('Mode order').selectOption('takeaway');
  await page.locator('[data-menu]', { hasText: 'Es Jeruk' }).click();
  await page.getByRole('button', { name: 'Bayar Nanti' }).click();
  await sheet.getByLabel('Nama pembeli').fill('Ratna');
  await pressBack(page);
  const question = page.getByRole('alertdialog', { name: 'Buang isian ini?' });
  await question.waitFor();
  await pressBack(page);
  await question.waitFor({ state: 'detached' });
  expect(await sheet.getByLabel('Nama pembeli').inputValue()).toBe('Ratna');
  await menuReady(page);
});

function pressBack(page: Page): Promise<void> {
  return page.evaluate(() => pressAndroidBack());
}

declare global {
  var pressAndroidBack: () => void;
}

/** Runs in the browser: its back button asks the newest layer to close, and leaves the screen where there is none. */
function beAndroid(): void {
  Object.defineProperty(navigator, 'userAgent', { value: 'Mozilla/5.0 (Linux; Android 14)' });
  const layers: EventTarget[] = [];
  class Layer extends EventTarget {
    constructor() {
      super();
      layers.push(this);
    }
    destroy(): void {
      const at = layers.indexOf(this);
      if (at !== -1) layers.splice(at, 1);
    }
  }
  Object.assign(globalThis, {
    CloseWatcher: Layer,
    pressAndroidBack() {
      const top = layers.at(-1);
      if (top) top.dispatchEvent(new Event('cancel', { cancelable: true }));
      else history.back();
    },
  });
}
