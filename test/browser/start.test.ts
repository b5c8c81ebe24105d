import { execFile } from 'node:child_process';
import { mkdtemp, readdir, rm, stat } from 'node:fs/promises';
import { promisify } from 'node:util';
import { expect, inject, onTestFinished, test } from 'vitest';
import { openApp } from './app';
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

test('an older Node is told which one is needed, before anything else', async () => {
  const old = `Object.defineProperty(process.versions, 'node', { value: '18.20.4' });
    await import('./scripts/start.mjs');`;
  const started = run(process.execPath, ['--input-type=module', '-e', old]);
  await expect(started).rejects.toMatchObject({
    stdout: '',
    stderr: expect.stringMatching(/^Sorvena needs Node 22\.12/),
  });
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

test('what gets into the page can neither run nor reach another server', async () => {
  const app = await openApp(inject('appUrl'));
  await app.page.evaluate(async () => {
    const script = document.createElement('script');
    script.textContent = 'globalThis.strange = true';
    document.head.append(script);
    await fetch('https://lain.example').catch(() => undefined);
  });
  expect(await app.page.evaluate(() => 'strange' in globalThis)).toBe(false);
  await expect(app.close()).rejects.toThrow(/inline script[\s\S]*lain\.example/);
});
