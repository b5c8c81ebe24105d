import { inject, onTestFinished } from 'vitest';
import { openApp, type OpenedApp, type SCREENS } from './app';

const PATIENCE_MS = 15_000;

/** The app in a browser of its own, for as long as the test lasts. */
export async function openForTest(page = '', screen?: keyof typeof SCREENS): Promise<OpenedApp> {
  const app = await openApp(inject('appUrl') + page, screen);
  onTestFinished(() => app.close());
  app.page.setDefaultTimeout(PATIENCE_MS);
  return app;
}
