import { spawn } from 'node:child_process';
import { cp, mkdir, readFile, rm } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as wait } from 'node:timers/promises';
import { openApp, WITH_DATABASE } from '#test/browser/app';
import { openShift, OWNER_PIN, startBusiness, tapPin } from '#test/browser/business';
import { linkTo, shareMasters } from '#test/browser/linked-tablet';
import { serveApp } from '#test/browser/serve';
import type { ServerDevice } from '#test/central-server/business';
import { startCentralServer, type CentralServer, type Trouble } from '#test/central-server/server';

const MINUTES = 5;
const SIZES = [
  [1280, 800],
  [800, 1280],
  [390, 844],
  [844, 390],
] as const;
/** These many first ones work beside each other, linked to one central server. The others are alone. */
const LINKED = 3;
const STEPS_TOLD = 15;

/** What the network does to every few requests of a sync. */
const TROUBLES: readonly Trouble[] = ['answer lost', 'cut off', { status: 500 }];
const TROUBLE_EVERY_MS = 7000;

const FOLDER = '.cache/explore';

/** Lets a tireless cashier loose on the built app and checks at every step what must always hold. */
export default async function explore(): Promise<void> {
  const minutes = Number(process.argv[2] ?? MINUTES);
  await rm(FOLDER, { recursive: true, force: true });
  await mkdir(FOLDER, { recursive: true });
  const app = join(FOLDER, 'app');
  const central = await startCentralServer();
  const server = await serveApp(app, central);
  // The tester can't follow a page whose files come from the browser's own copy.
  await rm(join(app, 'service-worker.js'));
  try {
    const business = join(FOLDER, 'business');
    await prepareBusiness(server.url, business, central);
    const tablets = SIZES.map((_, place) => `${business}-${place + 1}`);
    central.business.devices = tablets.slice(0, LINKED).map((_, place) => newDevice(place + 1));
    await Promise.all(
      tablets.map((folder, place) => prepareTablet(server.url, folder, business, central, place)),
    );
    const network = setInterval(() => disturb(central), TROUBLE_EVERY_MS);
    const sizes = SIZES.map(([width, height], place) =>
      exploreAt(server.url, tablets[place]!, width, height, minutes),
    );
    const faults = (await Promise.all(sizes)).reduce((sum, found) => sum + found);
    console.info(
      faults === 0 ? 'Nothing found.' : `${faults} faults found. Pictures of each step: ${FOLDER}`,
    );
    process.exitCode = faults > 0 ? 1 : 0;
    clearInterval(network);
  } finally {
    await server.close();
    await central.close();
  }
}

function disturb(central: CentralServer): void {
  const trouble = TROUBLES[Math.floor(Math.random() * TROUBLES.length)]!;
  void central.disturb(`/api/v1/mobile/sync/${Math.random() < 0.5 ? 'push' : 'pull'}`, trouble);
}

async function prepareBusiness(url: string, folder: string, central: CentralServer): Promise<void> {
  const { page, close } = await openApp(url + WITH_DATABASE);
  await startBusiness(page);
  // Most sales begin without asking for a table.
  await page.evaluate(() =>
    appDatabase.run("UPDATE app_settings SET value = 'takeaway' WHERE key = 'mode_order_default'"),
  );
  await shareMasters(page, central);
  await close(folder);
}

const newDevice = (number: number): ServerDevice => ({
  id: `perangkat-${number}`,
  code: `K${number}`,
  token: `token-${number}`,
  name: `Kasir ${number}`,
});

/** A tablet of the business with a drawer of its own, in the given folder. */
async function prepareTablet(
  url: string,
  folder: string,
  kept: string,
  central: CentralServer,
  place: number,
): Promise<void> {
  const { page, close } = await openApp(url + WITH_DATABASE, { kept });
  await tapPin(page, OWNER_PIN);
  await page.waitForURL(/beranda/);
  const device = central.business.devices[place];
  if (device) await linkTo(central, page, device);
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
