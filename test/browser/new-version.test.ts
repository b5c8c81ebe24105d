import { once } from 'node:events';
import { cp, mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, inject, onTestFinished, test } from 'vitest';
import { openApp } from './app';
import { serveFiles } from './serve';

test('a new version starts with its own page, also where the browser still has the old one, and leaves nothing behind where it has no room', async () => {
  const script = await readFile('scripts/offline/service-worker.js', 'utf8');
  let version = 1;
  let isUploaded = true;
  const server = createServer(({ url }, response) => {
    response.setHeader('Cache-Control', 'max-age=3600');
    const isScript = url === '/service-worker.js' || (url === `/layar-${version}.js` && isUploaded);
    response.setHeader('Content-Type', isScript ? 'text/javascript' : 'text/html');
    if (url !== '/service-worker.js') response.end(`versi ${version}`);
    else {
      const files = `['index.html', 'layar-${version}.js']`;
      response.end(`const FILES = ${files};\nconst VERSION = 'versi-${version}';\n${script}`);
    }
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const { page, close } = await openApp(`http://127.0.0.1:${port}/`, { keepsApp: true });
  onTestFinished(() => close());

  const install = () =>
    page.evaluate(async () => {
      const registration = await navigator.serviceWorker.register('service-worker.js');
      await registration.update();
      const worker = registration.installing ?? registration.waiting ?? registration.active!;
      worker.postMessage('ambil alih');
      while (worker.state !== 'activated' && worker.state !== 'redundant')
        await new Promise((resolve) => setTimeout(resolve, 20));
      return worker.state;
    });
  expect(await install()).toBe('activated');
  version = 2;
  isUploaded = false;
  expect(await install()).toBe('redundant');
  await page.reload();
  expect(await page.innerText('body')).toBe('versi 1');
  isUploaded = true;
  expect(await install()).toBe('activated');
  await page.reload();
  expect(await page.innerText('body')).toBe('versi 2');

  version = 3;
  const cdp = await page.context().newCDPSession(page);
  const { origin } = new URL(page.url());
  await cdp.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1 });
  expect(await install()).toBe('redundant');
  expect(await page.evaluate(() => caches.keys())).toEqual(['versi-2']);
});

test('a file that was lost is asked for again, and a new version is there at the first start after it was built', async () => {
  const files = await mkdtemp(join(tmpdir(), 'sorvena-versi-'));
  onTestFinished(() => rm(files, { recursive: true }));
  await cp(inject('appFiles'), files, { recursive: true });
  const lost = (await readdir(join(files, 'assets'))).find((name) => name.startsWith('CheckoutPage-'))!;
  await rename(join(files, 'assets', lost), join(files, lost));
  const server = await serveFiles(files);
  onTestFinished(() => server.close());
  const app = await openApp(server.url, { keepsApp: true });
  onTestFinished(() => app.close());
  const hasLostOne = async () =>
    (await caches.keys()).length > 0 && !(await navigator.serviceWorker.getRegistration());
  await expect.poll(() => app.page.evaluate(hasLostOne)).toBe(true);
  await rename(join(files, lost), join(files, 'assets', lost));
  await app.page.evaluate(() => navigator.serviceWorker.ready);

  const change = async (name: string, old: string | RegExp, next: string) =>
    writeFile(join(files, name), (await readFile(join(files, name), 'utf8')).replace(old, next));
  await change('index.html', '<title>Sorvena', '<title>Sorvena 2');
  await change('service-worker.js', /VERSION = '.*'/, "VERSION = 'sorvena-2'");
  const page = await app.restart();
  await page.waitForFunction(() => document.title === 'Sorvena 2');
  await page.getByText('Isi otomatis').waitFor();
});

test('on the machine where it was built, a new version is there at once', async () => {
  const files = await mkdtemp(join(tmpdir(), 'sorvena-versi-'));
  onTestFinished(() => rm(files, { recursive: true }));
  await cp(inject('appFiles'), files, { recursive: true });
  const server = await serveFiles(files);
  onTestFinished(() => server.close());
  const { page, close } = await openApp(server.url.replace('127.0.0.1', 'localhost'), { keepsApp: true });
  onTestFinished(() => close());
  await page.evaluate(() => navigator.serviceWorker.ready);
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  const start = await readFile(join(files, 'index.html'), 'utf8');
  await writeFile(join(files, 'index.html'), start.replace('<title>Sorvena', '<title>Sorvena 2'));
  await page.reload();
  expect(await page.title()).toBe('Sorvena 2');
});
