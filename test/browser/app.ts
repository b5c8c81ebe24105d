import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type BrowserContext, type Page } from 'playwright-core';

export const SCREENS = {
  tablet: { width: 1280, height: 800 },
  upright: { width: 800, height: 1280 },
  phone: { width: 390, height: 844 },
} as const;

export interface OpenedApp {
  page: Page;
  /** Ends the browser and starts it again on the same files, as after a restart of the tablet. */
  restart: (conditions?: { offline: boolean }) => Promise<Page>;
  /** Ends every process of the browser at once, as a tablet without power would. */
  kill: () => Promise<void>;
  /** Starts the browser again on the same files after `kill`. */
  relaunch: (options?: PageLoad) => Promise<Page>;
  close: () => Promise<void>;
}

type PageLoad = Parameters<Page['goto']>[1];

/** Opens the app in a browser of its own whose database outlives a restart. */
export async function openApp(url: string, screen: keyof typeof SCREENS = 'tablet'): Promise<OpenedApp> {
  const profile = await mkdtemp(join(tmpdir(), 'sorvena-'));
  let context = await launch(profile, screen);
  const open = async (options?: PageLoad) => {
    const page = context.pages()[0] ?? (await context.newPage());
    await page.goto(url, options);
    return page;
  };
  const app: OpenedApp = {
    page: await open(),
    async restart() {
      await context.close();
      return app.relaunch();
    },
    async kill() {
      await killProcesses(context);
    },
    async relaunch(options) {
      context = await launch(profile, screen);
      app.page = await open(options);
      return app.page;
    },
    async close() {
      await context.close();
      await rm(profile, { recursive: true, force: true });
    },
  };
  return app;
}

async function killProcesses(context: BrowserContext): Promise<void> {
  const gone = new Promise((resolve) => context.once('close', resolve));
  const session = await context.browser()!.newBrowserCDPSession();
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  for (const { id } of processInfo) {
    try {
      process.kill(id, 'SIGKILL');
    } catch {
      // It ended with the one that it belongs to.
    }
  }
  await gone;
}

function launch(profile: string, screen: keyof typeof SCREENS): Promise<BrowserContext> {
  return chromium.launchPersistentContext(profile, {
    executablePath: process.env.CHROMIUM_PATH ?? '/usr/bin/chromium',
    viewport: SCREENS[screen],
    hasTouch: screen !== 'tablet',
    locale: 'id-ID',
    timezoneId: 'Asia/Jakarta',
    args: [
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-sync',
      '--no-first-run',
    ],
  });
}
