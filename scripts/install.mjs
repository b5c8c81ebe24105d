// Brings a fresh machine to where the app builds and its tests run. Does nothing where all is there.
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, statSync } from 'node:fs';

const BROWSERS = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];

export function installPackages() {
  const installed = 'node_modules/.package-lock.json';
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync('package-lock.json').mtimeMs) return;
  execFileSync('npm', ['ci', '--no-audit', '--no-fund'], { stdio: 'inherit' });
}

/** The browser that tests drive: CHROMIUM_PATH, or one on PATH, installed where Debian offers it. */
export function findChromium() {
  const found = process.env.CHROMIUM_PATH || onPath();
  if (found) return found;
  if (spawnSync('apt-get', ['--version']).status === 0 && process.getuid?.() === 0) {
    const quiet = { stdio: 'ignore', env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } };
    spawnSync('apt-get', ['update'], quiet);
    spawnSync('apt-get', ['install', '-y', '--no-install-recommends', 'chromium', 'fonts-roboto'], quiet);
  }
  const installed = onPath();
  if (!installed) throw new Error('Chromium is missing. Install it, or set CHROMIUM_PATH to your browser.');
  return installed;
}

function onPath() {
  for (const name of BROWSERS) {
    const { status, stdout } = spawnSync('sh', ['-c', `command -v ${name}`], { encoding: 'utf8' });
    if (status === 0) return stdout.trim();
  }
  return undefined;
}
