/*
 * Drives checkLatestVersion against a fresh test database and test server for each test, putting a
 * prepared answer on one path and comparing the whole verdict. Since the check reports trouble as
 * a result and not as an exception, refusals, odd bodies and a dead connection are all told apart
 * by their reason text.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { APP_VERSION } from '@/lib/web/app-version';
import { reachCentralServer } from '#test/central-server/reach';
import type { CentralServer, Trouble } from '#test/central-server/server';
import { openTestDatabase } from '#test/database';
import { checkLatestVersion } from './update.service';

const PATH = '/api/v1/mobile/versi-terbaru';
/**
 * Counted from the running version's code, so it stays exactly one ahead whatever that code is.
 * Cases that need a full answer spread it and change single fields.
 */
const NEXT = {
  version_code: APP_VERSION.kode + 1,
  version_name: '2.0.0',
  download_url: 'https://unduh.test/sorvena.apk',
  wajib: false,
};
let server: CentralServer;

beforeEach(async () => {
  await openTestDatabase();
  server = await reachCentralServer();
});
afterEach(() => server.close());

test('a newer version is told with all that the notice shows', async () => {
  void server.disturb(PATH, { body: { ...NEXT, catatan: 'Struk lebih rapi' } });
  expect(await checkLatestVersion()).toEqual({
    newer: true,
    latest: { ...NEXT, catatan: 'Struk lebih rapi' },
  });
});

// An equal version code belongs here too, since only a greater one is news.
test.each<[string, Trouble, string]>([
  ['the installed version', { body: { ...NEXT, version_code: APP_VERSION.kode } }, 'sudah versi terbaru'],
  ['no address', { body: { ...NEXT, download_url: '' } }, 'jawaban tidak lengkap'],
  [
    'an address that would run in the app',
    { body: { ...NEXT, download_url: 'javascript:alert(1)' } },
    'jawaban tidak lengkap',
  ],
  ['nothing', { body: null }, 'jawaban tidak lengkap'],
  ['an error', { status: 503 }, 'server menjawab 503'],
  ['half an answer', 'cut off', 'jawaban tidak dikenal'],
])('%s is no newer version', async (_, answer, reason) => {
  void server.disturb(PATH, answer);
  expect(await checkLatestVersion()).toEqual({ newer: false, reason });
});

test('without a connection the check says so instead of failing', async () => {
  // afterEach closes the server once more after this, so closing has to bear being done twice.
  await server.close();
  expect(await checkLatestVersion()).toEqual({ newer: false, reason: 'luring' });
});
