import { cp, mkdtemp, rename, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type BrowserContext, type Locator, type Page } from 'playwright-core';

/** The app in a page that reaches its database, relative to its address. */
export const WITH_DATABASE = 'test/browser/with-database.html';

/** The page of the kit, which everybody may open. */
export const KIT = '/dev/kit';

export const SCREENS = {
  tablet: { width: 1280, height: 800 },
  upright: { width: 800, height: 1280 },
  phone: { width: 390, height: 844 },
} as const;

export interface OpenedApp {
  page: Page;
  /** Ends the browser and starts it again on the same files, as after a restart of the tablet. */
  restart: (conditions?: { offline?: boolean }) => Promise<Page>;
  /** Ends every process of the browser at once, as a tablet without power would. */
  kill: () => Promise<void>;
  /** Starts the browser again on the same files after `kill`. */
  relaunch: (options?: PageLoad) => Promise<Page>;
  /** Ends the browser. Its files go with it, or to the given place. */
  close: (keepAt?: string) => Promise<void>;
}

/** Each start of the browser would load its address bar's own pages, which nobody sees, for longer than the app. */
const UNSEEN = [
  'PreloadTopChromeWebUI',
  'WebUIOmniboxAimPopup',
  'WebUIOmniboxFullPopup',
  'WebUIOmniboxPopup',
  // A process for a second site, which no test opens.
  'SpareRendererForSitePerProcess',
];
/** What Playwright turns off. The browser hears only one list. */
const UNWANTED = [
  'AimEnabled',
  'AvoidCorsURLLoaderRestartOnRedirect',
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'DestroyProfileOnBrowserClose',
  'HttpsFirstBalancedModeAutoEnable',
  'HttpsUpgrades',
  'LensOverlay',
  'MediaRouter',
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  'PaintHolding',
  'PreconnectToSearch',
  'SuppressFullscreenFromUnfocusedView',
  'ThirdPartyStoragePartitioning',
];

/** A busy machine is slow, which must not look like an app that doesn't answer. */
const PATIENCE_MS = 60_000;

type PageLoad = Parameters<Page['goto']>[1];

export interface OpenOptions {
  screen?: keyof typeof SCREENS;
  /** Files that another browser kept: this one goes on with a copy of them. */
  kept?: string;
  /** The browser keeps the app for times without a network, which costs each test a second. */
  keepsApp?: boolean;
  /** What the app ends after seconds lasts as many minutes: a busy machine would come too late for it. */
  stretchesWaits?: boolean;
  /** The browser lets as little garbage lie about as on a tablet of 2 GB. */
  hasLittleMemory?: boolean;
  /** The browser has Bluetooth, which on this system it must be told to. */
  hasBluetooth?: boolean;
  /** The browser is a tablet's, whose camera sees a test picture. */
  hasCamera?: boolean;
}

/** Opens the app in a browser of its own whose database outlives a restart. */
export async function openApp(
  url: string,
  {
    screen = 'tablet',
    kept,
    keepsApp = false,
    stretchesWaits = false,
    hasLittleMemory,
    hasBluetooth,
    hasCamera = false,
  }: OpenOptions = {},
): Promise<OpenedApp> {
  const profile = await mkdtemp(join(tmpdir(), 'sorvena-'));
  if (kept) await cp(kept, profile, { recursive: true });
  const refused: string[] = [];
  const launch = async (offline = false) => {
    const browser = await chromium.launchPersistentContext(profile, {
      executablePath: process.env.CHROMIUM_PATH ?? '/usr/bin/chromium',
      viewport: SCREENS[screen],
      hasTouch: hasCamera || screen !== 'tablet',
      locale: 'id-ID',
      timezoneId: 'Asia/Jakarta',
      offline,
      serviceWorkers: keepsApp ? 'allow' : 'block',
      args: [
        '--disable-background-networking',
        '--disable-component-update',
        '--disable-sync',
        '--no-first-run',
        `--disable-features=${[...UNWANTED, ...UNSEEN].join()}`,
        // As on Android, where a finger that pulls past the end of a list loads the page anew or goes back.
        ...(screen !== 'tablet' ? ['--pull-to-refresh=1', '--overscroll-history-navigation=1'] : []),
        ...(hasLittleMemory ? ['--js-flags=--max-semi-space-size=8'] : []),
        ...(hasBluetooth ? ['--enable-features=WebBluetooth'] : []),
        ...(hasCamera ? ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'] : []),
      ],
    });
    browser.setDefaultTimeout(PATIENCE_MS);
    browser.on('console', (message) => {
      if (message.text().includes('Content Security Policy')) refused.push(message.text());
    });
    if (stretchesWaits) await browser.addInitScript(stretchLongWaits);
    return browser;
  };
  let context = await launch();
  const open = async (options?: PageLoad) => {
    const page = context.pages()[0] ?? (await context.newPage());
    await page.goto(url, options);
    return page;
  };
  const app: OpenedApp = {
    page: await open(),
    async restart({ offline } = {}) {
      await context.close();
      context = await launch(offline);
      app.page = await open();
      return app.page;
    },
    async kill() {
      await killProcesses(context);
    },
    async relaunch(options) {
      context = await launch();
      app.page = await open(options);
      return app.page;
    },
    async close(keepAt) {
      await context.close();
      if (keepAt) await rename(profile, keepAt);
      else await rm(profile, { recursive: true, force: true });
      if (refused.length > 0) throw new Error(`The page may not do what it tries:\n${refused.join('\n')}`);
    },
  };
  return app;
}

/** Runs in the browser: messages and questions to the central server among others end so. */
function stretchLongWaits(): void {
  const stretch = (ms: number) => (ms < 1000 ? ms : ms * 60);
  const { setTimeout: wait } = globalThis;
  globalThis.setTimeout = ((act: TimerHandler, ms = 0, ...values: unknown[]) =>
    wait(act, stretch(ms), ...values)) as typeof setTimeout;
  const limit = AbortSignal.timeout.bind(AbortSignal);
  AbortSignal.timeout = (ms) => limit(stretch(ms));
}

/**
 * Opens a screen and waits for where its address leads. The screen before stays until then and may look the same,
 * so the way goes over one that looks like no other.
 */
export async function arriveAt(page: Page, path: string): Promise<void> {
  const kit = page.locator('h1', { hasText: 'Bahan layar' });
  await page.evaluate((to) => (location.hash = to), KIT);
  await kit.waitFor();
  if (path === KIT) return;
  await page.evaluate((to) => (location.hash = to), path);
  await kit.waitFor({ state: 'detached' });
  await page.locator('h1').first().waitFor({ state: 'attached' });
}

/** Whether the tests run in a browser from before a version of Chromium, as old tablets have it. */
export function isOlderThan(version: number, page: Page): boolean {
  return Number.parseInt(page.context().browser()!.version()) < version;
}

/** Wherever those lie that come of it, they are touched as if it were there, and 0.4 s after they have come. */
export async function clickTwice(page: Page, button: Locator, selectors: string[]): Promise<void> {
  const touched = page.evaluate(
    (all) =>
      new Promise<void>((resolve) => {
        const touch = { bubbles: true, cancelable: true, pointerType: 'touch', detail: 1 };
        let place = {};
        const remember = ({ clientX, clientY }: PointerEvent) => (place = { clientX, clientY });
        addEventListener('pointerdown', remember, { once: true });
        const awaited = new Set(all);
        const cameAt = new Map<string, number>();
        const observer = new MutationObserver(() => {
          for (const selector of awaited) {
            const come = document.querySelector(selector);
            if (!come) continue;
            const at = cameAt.get(selector) ?? performance.now();
            cameAt.set(selector, at);
            if (come.matches(':disabled')) continue;
            awaited.delete(selector);
            // Once it does what it is for, and no later than that on a slow machine.
            setTimeout(() => {
              for (const kind of ['pointerdown', 'pointerup', 'click']) {
                const event = new PointerEvent(kind, { ...touch, ...place });
                Object.defineProperty(event, 'timeStamp', { value: at + 400 });
                come.dispatchEvent(event);
              }
              if (awaited.size === 0) resolve();
            }, 50);
          }
          if (awaited.size === 0) observer.disconnect();
        });
        observer.observe(document, { attributes: true, childList: true, subtree: true });
      }),
    selectors,
  );
  await button.click();
  await touched;
}

/** What the app does after so many milliseconds, it does from now on when the test says so, however slow the machine. */
export async function holdWaits(page: Page, heldMs: number): Promise<() => Promise<unknown>> {
  await page.evaluate((held) => {
    const { setTimeout: wait } = globalThis;
    globalThis.setTimeout = ((act: () => void, ms = 0, ...values: unknown[]) =>
      ms === held
        ? addEventListener(`after-${held}`, act, { once: true })
        : wait(act, ms, ...values)) as typeof setTimeout;
  }, heldMs);
  return () => page.evaluate((held) => dispatchEvent(new Event(`after-${held}`)), heldMs);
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
