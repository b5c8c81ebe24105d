import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { connectTablet, OUTLET_ID } from '#test/accounts';
import { reachCentralServer } from '#test/central-server/reach';
import type { CentralServer, Trouble } from '#test/central-server/server';
import { openTestDatabase } from '#test/database';
import { runBatch } from '@/db/database';
import { deleteSettingStatement, settingUpsertStatement } from '@/db/settings';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { APP_VERSION } from '@/lib/web/app-version';
import {
  askServer,
  downloadFromServer,
  GalatBelumTersambung,
  serverRefusalText,
  type Asker,
  type Refused,
} from './ask-server';

const PATH = '/api/v1/mobile/sync/coba';
const ask = (as?: Asker) => askServer({ path: PATH, as, limitMs: 5000 });
let server: CentralServer;

beforeEach(async () => {
  await openTestDatabase();
  await connectTablet(ALAMAT_SERVER_BAWAAN);
  server = await reachCentralServer();
});
afterEach(() => server.close());

test('a question carries who asks, the version and the emptied-data count, and brings the data back', async () => {
  await runBatch([settingUpsertStatement(`kosong_ke:${OUTLET_ID}`, '3')]);
  void server.disturb(PATH, { body: { data: [1, 2], pesan: 'ok' } });
  const question = { path: `${PATH}?since=a`, method: 'POST', body: { a: 1 }, limitMs: 5000 } as const;
  expect(await askServer({ ...question, withEmptiedCount: true })).toEqual({
    kind: 'done',
    status: 200,
    data: [1, 2],
    reply: { data: [1, 2], pesan: 'ok' },
    isEmpty: false,
  });
  expect(server.calls[0]).toMatchObject({
    method: 'POST',
    body: { a: 1 },
    headers: {
      authorization: 'Bearer token-perangkat',
      'x-app-version': APP_VERSION.nama,
      'x-app-version-code': String(APP_VERSION.kode),
      'x-kosong-ke': '3',
    },
  });
});

test('photos go and come as bytes', async () => {
  const photo = Buffer.from([255, 216, 0, 10]);
  const form = new FormData();
  form.append('images', new Blob([photo], { type: 'image/jpeg' }), 'foto.jpg');
  await askServer({ path: PATH, method: 'POST', body: form, limitMs: 5000 });
  expect(server.calls[0]!.headers['content-type']).toMatch(/^multipart\/form-data; boundary=/);
  expect(server.calls[0]!.bytes.includes(photo)).toBe(true);

  void server.disturb(PATH, { body: 'bukan JSON' });
  const file = await downloadFromServer({ path: PATH, limitMs: 5000 });
  expect(file.kind === 'done' && new TextDecoder().decode(file.data)).toBe('bukan JSON');
});

describe('a refusal keeps the words of the server', () => {
  test.each<[Trouble, string, string]>([
    [{ status: 409, body: { error: 'Stok  habis.' } }, 'Stok  habis.', 'Server menolak (409): Stok habis.'],
    [{ status: 403, body: { message: 'bukan_kasir' } }, '', 'Server menolak (403): bukan_kasir'],
    [{ status: 502, body: '<html>\n rusak' }, '', 'Server menolak (502): <html> rusak'],
    [{ status: 500 }, '', 'Server returned 500'],
  ])('%o', async (trouble, message, text) => {
    void server.disturb(PATH, trouble);
    const answer = await ask();
    expect(answer).toMatchObject({ kind: 'refused', message });
    expect(serverRefusalText(answer as Refused)).toBe(text);
  });
});

test('an answer that breaks off is none, but tells that the server was reached', async () => {
  void server.disturb(PATH, 'cut off');
  expect(await ask()).toMatchObject({ kind: 'unreachable', status: 200, error: expect.any(Error) });
  void server.disturb(PATH, 'silent');
  const late = await askServer({ path: PATH, limitMs: 40 });
  expect(late).toMatchObject({ kind: 'unreachable', error: { name: 'GalatBatasWaktu' } });
  expect(late.status).toBeUndefined();
});

describe('who may ask', () => {
  const OFFLINE = settingUpsertStatement('mode', 'offline');
  const UNLINKED = deleteSettingStatement('sync_server_ready');
  const UNREGISTERED = deleteSettingStatement('device_token');
  test.each([
    ['connected', []],
    ['linked', [OFFLINE]],
    ['registered', [OFFLINE, UNLINKED]],
  ] as const)('%s', async (as, state) => {
    await runBatch(state);
    expect((await ask(as)).kind).toBe('refused');
    await runBatch([{ connected: OFFLINE, linked: UNLINKED, registered: UNREGISTERED }[as]]);
    expect(await ask(as)).toEqual({ kind: 'unreachable', error: new GalatBelumTersambung() });
    expect(server.calls).toHaveLength(1);
  });
});

test('no other address is ever asked', async () => {
  await runBatch([settingUpsertStatement('server_url', 'https://orang-lain.example')]);
  const strangers = [undefined, { base: `${ALAMAT_SERVER_BAWAAN}@orang-lain.example`, token: 'rahasia' }];
  for (const as of strangers) expect((await ask(as)).kind).toBe('unreachable');
  expect(server.calls).toEqual([]);
});
