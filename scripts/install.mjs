// Brings a fresh machine to where the app builds and its tests run. Does nothing where all is there.
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, statSync } from 'node:fs';

const BROWSERS = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];

export function installPackages() {
  const installed = 'node_modules/.package-lock.json';
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync('package-lock.json').mtimeMs) return;
  execFileSync('npm', ['ci', '--include=dev', '--no-audit', '--no-fund'], { stdio: 'inherit' });
}

/** The browser that tests drive: CHROMIUM_PATH, one on PATH, Debian's, or the one Playwright brings. */
export async function findChromium() {
  const found = process.env.CHROMIUM_PATH || onPath();
  if (found) return found;
  if (spawnSync('apt-get', ['--version']).status === 0 && process.getuid?.() === 0) {
    const quiet = { stdio: 'ignore', env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } };
    spawnSync('apt-get', ['update'], quiet);
    spawnSync('apt-get', ['install', '-y', '--no-install-recommends', 'chromium', 'fonts-roboto'], quiet);
  }
  return onPath() ?? (await downloaded());
}

async function downloaded() {
  const { chromium } = await import('playwright-core');
  const path = chromium.executablePath();
  if (!existsSync(path)) {
    spawnSync('npx', ['--no-install', 'playwright-core', 'install', 'chromium'], { stdio: 'inherit' });
  }
  if (!existsSync(path)) throw new Error('Chromium is missing. Install it, or set CHROMIUM_PATH to yours.');
  return path;
}

function onPath() {
  for (const name of BROWSERS) {
    const { status, stdout } = spawnSync('sh', ['-c', `command -v ${name}`], { encoding: 'utf8' });
    if (status === 0) return stdout.trim();
  }
  return undefined;
}
