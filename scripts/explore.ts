import { spawn } from 'node:child_process';
import { cp, mkdir, readFile, rm } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as wait } from 'node:timers/promises';
import { openApp, WITH_DATABASE } from '#test/browser/app';
import { openShift, startBusiness } from '#test/browser/business';
import { serveApp } from '#test/browser/serve';

const MINUTES = 5;
const SIZES = [
  [1280, 800],
  [800, 1280],
  [390, 844],
  [844, 390],
] as const;
const STEPS_TOLD = 15;

const FOLDER = '.cache/explore';

/** Lets a tireless cashier loose on the built app and checks at every step what must always hold. */
export default async function explore(): Promise<void> {
  const minutes = Number(process.argv[2] ?? MINUTES);
  await rm(FOLDER, { recursive: true, force: true });
  await mkdir(FOLDER, { recursive: true });
  const app = join(FOLDER, 'app');
  const server = await serveApp(app);
  // The tester can't follow a page whose files come from the browser's own copy.
  await rm(join(app, 'service-worker.js'));
  try {
    const business = join(FOLDER, 'business');
    await prepareBusiness(server.url, business);
    const sizes = SIZES.map(([width, height]) => exploreAt(server.url, business, width, height, minutes));
    const faults = (await Promise.all(sizes)).reduce((sum, found) => sum + found);
    console.info(
      faults === 0 ? 'Nothing found.' : `${faults} faults found. Pictures of each step: ${FOLDER}`,
    );
    process.exitCode = faults > 0 ? 1 : 0;
  } finally {
    await server.close();
  }
}

async function prepareBusiness(url: string, folder: string): Promise<void> {
  const { page, close } = await openApp(url + WITH_DATABASE);
  await startBusiness(page);
  // Most sales begin without asking for a table.
  await page.evaluate(() =>
    appDatabase.run("UPDATE app_settings SET value = 'takeaway' WHERE key = 'mode_order_default'"),
  );
  await openShift(page, '500000');
  await close(folder);
}

/** How many different faults showed up in a window of this size. */
async function exploreAt(
  url: string,
  business: string,
  width: number,
  height: number,
  minutes: number,
): Promise<number> {
  const name = `${width}x${height}`;
  const profile = join(FOLDER, `browser-${name}`);
  await cp(business, profile, { recursive: true });
  const browser = await startBrowser(profile);
  const tester = spawn(
    'node_modules/.bin/bombadil',
    `browser test-external ${url}#/pos scripts/explore/rules.ts --output-path ${join(FOLDER, name)}
      --width ${width} --height ${height} --time-limit ${minutes}m
      --remote-debugger ${browser.address} --create-target --instrument-javascript=`.split(/\s+/),
    // Its log fills with what newer browsers say.
    { env: { ...process.env, RUST_LOG: 'off' }, stdio: ['ignore', 'pipe', 'inherit'] },
  );
  const told = new Set<string>();
  const steps: string[] = [];
  let fault: string | undefined;
  for await (const line of createInterface(tester.stdout)) {
    if (fault !== undefined && !told.has(fault)) {
      told.add(fault);
      console.error(`\n${name}: ${fault}\n  ${line}\nafter\n  ${steps.slice(-STEPS_TOLD).join('\n  ')}`);
    }
    fault = line.endsWith(' was violated:') ? line : undefined;
    if (/^\d\d:/.test(line)) steps.push(line);
  }
  browser.stop();
  if (steps.length === 0) throw new Error(`${name}: the tester has done nothing.`);
  console.info(`${name}: ${steps.length} steps, ${told.size} faults`);
  return told.size;
}

async function startBrowser(profile: string): Promise<{ address: string; stop: () => void }> {
  const browser = spawn(
    process.env.CHROMIUM_PATH ?? '/usr/bin/chromium',
    [
      '--headless=new',
      '--no-sandbox',
      '--no-first-run',
      '--disable-gpu',
      '--disable-background-networking',
      `--user-data-dir=${resolve(profile)}`,
      '--remote-debugging-port=0',
      '--lang=id',
      'about:blank',
    ],
    { env: { ...process.env, TZ: 'Asia/Jakarta' }, stdio: 'ignore' },
  );
  const portFile = join(profile, 'DevToolsActivePort');
  for (;;) {
    const [port] = (await readFile(portFile, 'utf8').catch(() => '')).split('\n');
    if (port) return { address: `http://127.0.0.1:${port}`, stop: () => browser.kill() };
    await wait(100);
  }
}
