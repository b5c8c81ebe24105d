import { readFile } from 'node:fs/promises';
import { createServer, type ViteDevServer } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { FileStore } from '@/platform/files';
import type { pickFile } from '@/platform/pick';
import type { share } from '@/platform/share';
import type { playChime } from '@/platform/sound';
import type { setShareSheet, SheetRequest } from '@/platform/share-sheet';
import { openApp, type OpenedApp } from './app';

declare const device: {
  files: FileStore;
  pickFile: typeof pickFile;
  playChime: typeof playChime;
  share: typeof share;
  setShareSheet: typeof setShareSheet;
};

let server: ViteDevServer;
let app: OpenedApp;

beforeAll(async () => {
  server = await createServer({
    cacheDir: '.cache/platform-test',
    optimizeDeps: { noDiscovery: true },
    server: { host: '127.0.0.1', port: 0, watch: { ignored: () => true } },
    logLevel: 'error',
  });
  await server.listen();
  // Any page of this address will do, as long as the app doesn't start on it.
  app = await openApp(`${server.resolvedUrls!.local[0]}package.json`);
  await loadServices();
});

afterAll(async () => {
  await app?.close();
  await server?.close();
});

test('files of the app outlive a restart and are replaced whole', async () => {
  await app.page.evaluate(async () => {
    await device.files.write('app', 'bukti/a.txt', 'isi lama yang panjang');
    await device.files.write('app', 'bukti/a.txt', 'isi');
    await device.files.write('app', 'bukti/b.txt', new Blob(['bb']));
  });
  await app.restart();
  await loadServices();
  const found = await app.page.evaluate(async () => {
    const { files } = device;
    const text = await (await files.read('app', 'bukti/a.txt'))?.text();
    await files.remove('app', 'bukti/a.txt');
    await files.remove('app', 'bukti/a.txt');
    const gone = await files.read('app', 'bukti/a.txt');
    const outside = await files.read('app', 'bukti/../../x').catch((error: Error) => error.message);
    return {
      text,
      gone,
      outside,
      left: await files.list('app', 'bukti'),
      none: await files.list('app', 'x'),
    };
  });
  expect(found).toEqual({
    text: 'isi',
    gone: null,
    outside: 'Nama berkas tidak sah: bukti/../../x',
    left: [{ name: 'b.txt', size: 2, changedAt: expect.any(Number) }],
    none: [],
  });
});

test('what comes in pieces takes an older file’s place once it is whole', async () => {
  const found = await app.page.evaluate(async () => {
    const { files } = device;
    async function* pieces(isWhole: boolean) {
      yield new TextEncoder().encode('isi ');
      if (!isWhole) throw new Error('terputus');
      yield new TextEncoder().encode('baru');
    }
    const text = async () => (await files.read('app', 'cadangan'))!.text();
    await files.write('app', 'cadangan', 'isi lama');
    const failure = await files
      .write('app', 'cadangan', pieces(false))
      .catch((error: Error) => error.message);
    const left = await text();
    await files.write('app', 'cadangan', pieces(true));
    return [failure, left, await text()];
  });
  expect(found).toEqual(['terputus', 'isi lama', 'isi baru']);
});

test('a browser that moves no file, as Chrome 119, keeps what comes in pieces', async () => {
  const writer = /file-writer\.worker/;
  await app.page.route(writer, async (route) => {
    const response = await route.fetch();
    const refusal = `FileSystemFileHandle.prototype.move = async () => { throw new DOMException('', 'NotAllowedError') };`;
    await route.fulfill({ response, body: `${refusal}\n${await response.text()}` });
  });
  const found = await app.page.evaluate(async () => {
    const { files } = device;
    async function* pieces(text: string) {
      yield new TextEncoder().encode('isi ');
      yield new TextEncoder().encode(text);
    }
    await files.write('app', 'utuh/cadangan', pieces('lama yang panjang'));
    await files.write('app', 'utuh/cadangan', pieces('baru'));
    const names = (await files.list('app', 'utuh')).map(({ name }) => name);
    return [await (await files.read('app', 'utuh/cadangan'))!.text(), ...names];
  });
  await app.page.unroute(writer);
  expect(found).toEqual(['isi baru', 'cadangan']);
});

test('a disk that fills up is noticed where the browser only answers with a far too large number, as Chrome 138', async () => {
  const writer = /file-writer\.worker/;
  await app.page.route(writer, async (route) => {
    const response = await route.fetch();
    const full = 'FileSystemSyncAccessHandle.prototype.write = () => 2 ** 32 - 8;';
    await route.fulfill({ response, body: `${full}\n${await response.text()}` });
  });
  const failure = await app.page.evaluate(async () => {
    async function* pieces() {
      yield new TextEncoder().encode('isi');
    }
    return device.files.write('app', 'penuh', pieces()).catch((error: Error) => error.name);
  });
  await app.page.unroute(writer);
  expect(failure).toBe('QuotaExceededError');
});

test('a disk counts as no fuller than it is once large files have been replaced', async () => {
  const used = async () => {
    await app.restart();
    await loadServices();
    return app.page.evaluate(async () => (await navigator.storage.estimate()).usage!);
  };
  // From its second start on, the browser keeps count itself.
  await used();
  await app.page.evaluate(async () => {
    const picture = (megabytes: number) => new Blob([new Uint8Array(megabytes * 1024 * 1024)]);
    for (const megabytes of [6, 5, 1]) await device.files.write('app', 'logo', picture(megabytes));
  });
  expect(await used()).toBeLessThan(100 * 1024 * 1024);
});

test('a tablet whose pages cannot write files, as before Safari 26, removes photos without a worker for each', async () => {
  const found = await app.page.evaluate(async () => {
    const { files } = device;
    const { Worker: Begun } = globalThis;
    const paths = ['foto/1.jpg', 'foto/2.jpg'];
    for (const path of paths) await files.write('app', path, 'foto');
    const { prototype } = FileSystemFileHandle;
    const write = Object.getOwnPropertyDescriptor(prototype, 'createWritable')!;
    let workers = 0;
    Reflect.deleteProperty(prototype, 'createWritable');
    globalThis.Worker = class extends Begun {
      constructor(...script: ConstructorParameters<typeof Worker>) {
        super(...script);
        workers += 1;
      }
    };
    for (const path of paths) await files.remove('app', path);
    globalThis.Worker = Begun;
    Object.defineProperty(prototype, 'createWritable', write);
    return { workers, left: await files.list('app', 'foto') };
  });
  expect(found).toEqual({ workers: 0, left: [] });
});

test.each([
  { place: 'documents', kept: 1 },
  { place: 'download', kept: 0 },
] as const)('what goes to $place reaches the person', async ({ place, kept }) => {
  const [download] = await Promise.all([
    app.page.waitForEvent('download'),
    app.page.evaluate((to) => device.files.write(to, 'Sorvena/laporan.csv', 'a,b\n'), place),
  ]);
  expect(download.suggestedFilename()).toBe('laporan.csv');
  expect(await readFile(await download.path(), 'utf8')).toBe('a,b\n');
  const list = await app.page.evaluate((from) => device.files.list(from, 'Sorvena'), place);
  expect(list).toHaveLength(kept);
});

test('a chosen file arrives', async () => {
  const opened = app.page.waitForEvent('filechooser');
  const picked = app.page.evaluate(async () => (await device.pickFile('.csv'))?.text());
  const chooser = await opened;
  await chooser.setFiles({ name: 'menu.csv', mimeType: 'text/csv', buffer: Buffer.from('Kopi Susu') });
  expect(await picked).toBe('Kopi Susu');
});

test('staff are called by the app’s own sound, and by plain tones where that can’t be had', async () => {
  const played = await app.page.evaluate(async () => {
    // As after a touch, also on a machine without loudspeakers.
    Object.defineProperty(AudioContext.prototype, 'state', { get: () => 'running' });
    const sounds: string[] = [];
    Object.assign(OscillatorNode.prototype, { start: () => sounds.push('tone'), stop: () => undefined });
    Object.assign(AudioBufferSourceNode.prototype, {
      start(this: AudioBufferSourceNode) {
        sounds.push(`${this.buffer!.duration} s`);
      },
    });
    const load = globalThis.fetch;
    globalThis.fetch = () => Promise.reject(new TypeError('Failed to fetch'));
    await device.playChime();
    globalThis.fetch = load;
    await device.playChime();
    return sounds;
  });
  expect(played).toEqual(['tone', 'tone', '1.2 s']);
});

test('where the web view can’t share, the native shell does', async () => {
  const outcome = await app.page.evaluate(async () => {
    Object.defineProperty(navigator, 'canShare', { value: undefined, configurable: true });
    const asked: SheetRequest[] = [];
    let end = async () => {};
    const open = async (request: SheetRequest) => {
      asked.push(request);
      await end();
    };
    device.setShareSheet({ tersedia: true, open });
    const request = { title: 'Struk T1', text: 'Terima kasih', dialogTitle: 'Bagikan struk' };
    const shareFile = (name: string) => device.share({ ...request, file: new File(['png'], name) });
    const outcomes = [await shareFile('struk-1.png'), await shareFile('struk-2.png')];
    end = () => Promise.reject(new Error('Share canceled'));
    outcomes.push(await device.share(request));
    device.setShareSheet({ tersedia: false, open });
    const kept = await device.files.list('cache', 'struk-dibagikan');
    return { outcomes, asked, kept: kept.map(({ name }) => name) };
  });
  const text = { title: 'Struk T1', text: 'Terima kasih', dialogTitle: 'Bagikan struk' };
  expect(outcome).toEqual({
    outcomes: ['shared', 'shared', 'closed'],
    asked: [{ ...text, url: '' }, { ...text, url: '' }, text],
    kept: ['struk-2.png'],
  });
});

test('without a share sheet, files are downloaded and the text is ready to paste', async () => {
  await app.page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  const [download, pasted] = await Promise.all([
    app.page.waitForEvent('download'),
    app.page.evaluate(async () => {
      Object.defineProperty(navigator, 'canShare', { value: undefined, configurable: true });
      const file = new File(['png'], 'struk.png');
      await device.share({ title: 'Struk', text: 'Struk T1', dialogTitle: 'Bagikan struk', file });
      return navigator.clipboard.readText();
    }),
  ]);
  expect([download.suggestedFilename(), pasted]).toEqual(['struk.png', 'Struk T1']);
});

async function loadServices(): Promise<void> {
  await app.page.addScriptTag({
    type: 'module',
    content: `
      import { files } from '/src/platform/files.ts';
      import { pickFile } from '/src/platform/pick.ts';
      import { share } from '/src/platform/share.ts';
      import { setShareSheet } from '/src/platform/share-sheet.ts';
      import { playChime } from '/src/platform/sound.ts';
      globalThis.device = { files, pickFile, playChime, share, setShareSheet };`,
  });
  await app.page.waitForFunction(() => 'device' in globalThis);
}
