import { execFile } from 'node:child_process';
import { mkdtemp, readdir, rm, stat } from 'node:fs/promises';
import { promisify } from 'node:util';
import { expect, onTestFinished, test } from 'vitest';
import { openForTest } from './for-test';

const run = promisify(execFile);

test('the app is built when something that it is made of has changed, and only then', async () => {
  const folder = await mkdtemp('.cache/start-test-');
  onTestFinished(() => rm(folder, { recursive: true }));
  const build = async (settings: Record<string, string> = {}) => {
    const script = `import { buildWhenChanged } from './scripts/built-app.mjs';
      console.info(await buildWhenChanged('${folder}'));`;
    const env = { ...process.env, ...settings };
    const { stdout } = await run(process.execPath, ['--input-type=module', '-e', script], { env });
    return stdout.trim();
  };
  expect([await build(), await build()]).toEqual(['true', 'false']);
  expect(await build({ VITE_PRODUCT_URL: 'https://lain.example' })).toBe('true');
});

test('other scripts leave the packages of the development server as they are', async () => {
  const packages = 'node_modules/.vite/deps';
  const look = async () => {
    const names = await readdir(packages).catch(() => []);
    return Promise.all(names.map(async (name) => [name, (await stat(`${packages}/${name}`)).mtimeMs]));
  };
  const before = await look();
  await run(process.execPath, ['scripts/run.mjs', 'scripts/generate-rows.ts', '--check']);
  expect(await look()).toEqual(before);
});

test('the browser offers to install the app', async () => {
  const { page } = await openForTest('', { keepsApp: true });
  await page.evaluate(() => navigator.serviceWorker.ready);
  const session = await page.context().newCDPSession(page);
  const { installabilityErrors } = await session.send('Page.getInstallabilityErrors');
  expect(installabilityErrors).toEqual([]);
});
