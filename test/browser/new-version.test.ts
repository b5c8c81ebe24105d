import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { openApp } from './app';

test('a new version starts with its own page, also where the browser still has the old one', async () => {
  const script = await readFile('scripts/offline/service-worker.js', 'utf8');
  let version = 1;
  const server = createServer(({ url }, response) => {
    response.setHeader('Cache-Control', 'max-age=3600');
    if (url !== '/service-worker.js') response.setHeader('Content-Type', 'text/html').end(`versi ${version}`);
    else {
      response.setHeader('Content-Type', 'text/javascript');
      response.end(`const FILES = ['index.html'];\nconst VERSION = 'versi-${version}';\n${script}`);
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
      while (worker.state !== 'activated') await new Promise((resolve) => setTimeout(resolve, 20));
    });
  await install();
  version = 2;
  await install();
  await page.reload();
  expect(await page.innerText('body')).toBe('versi 2');
});
