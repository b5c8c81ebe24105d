import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { addAccount, connectTablet } from '#test/accounts';
import { reachCentralServer } from '#test/central-server/reach';
import type { CentralServer, Trouble } from '#test/central-server/server';
import { openTestDatabase } from '#test/database';
import { keepFilesInMemory } from '#test/files';
import { run, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { ALAMAT_SERVER_BAWAAN as SERVER } from '@/lib/web/alamat-server';
import { setInAppBrowser, type BrowserEvents } from '@/platform/in-app-browser';
import { setShareSheet } from '@/platform/share-sheet';
import { dashboardOpenerRoute, validDashboardPath } from './dashboard-address';
import {
  hasDashboardToReopen,
  onDashboardActivity,
  openDashboard,
  rememberDashboardOnLock,
  reopenDashboardAfterUnlock,
  resetDashboardBrowser,
} from './dashboard-browser';
import { parseDashboardDownload } from './dashboard-downloads';
import {
  dengarTokenLaporan,
  hapusTokenLaporan,
  lupakanPenolakanPin,
  mintaTokenLaporan,
  mintaTokenLaporanDiam,
  tokenLaporanSah,
  type TokenOutcome,
} from './token-laporan.service';

const PIN = '270915';
const TOKEN = '/api/v1/mobile/sync/laporan/token';
const owner = { id: 'ibu', role: 'owner' } as const;
let server: CentralServer;

beforeEach(async () => {
  await openTestDatabase();
  await connectTablet(SERVER);
  await addAccount({ ...owner, pin: '739152', dikenal_pusat: 1, pin_versi: 1 });
  server = await reachCentralServer();
  server.business.accounts[0]!.pin = PIN;
  hapusTokenLaporan();
  lupakanPenolakanPin('ibu');
});
afterEach(() => server.close());

describe('a report token', () => {
  test('is held for its user until a minute before its end', async () => {
    expect(await mintaTokenLaporan('ibu', PIN)).toBe('ok');
    const end = Date.now() + 30 * 60_000;
    expect(tokenLaporanSah('ibu', end - 62_000)).toBe('laporan-ibu-1');
    expect([tokenLaporanSah('ibu', end - 59_000), tokenLaporanSah('lain')]).toEqual([null, null]);
  });

  test.each<[TokenOutcome, string, Trouble | null, string]>([
    ['pin_salah', '111222', null, ''],
    ['pin_beda_pusat', '739152', null, ''],
    ['akun_tak_dikenal', '739152', null, 'UPDATE users SET dikenal_pusat = 0'],
    ['pin_belum_pusat', PIN, null, 'UPDATE users SET pin_versi = 0'],
    ['perangkat_ditolak', PIN, null, "UPDATE app_settings SET value = 'x' WHERE key = 'device_token'"],
    ['tidak_tersambung', PIN, null, "UPDATE app_settings SET value = 'offline' WHERE key = 'mode'"],
    ['rem', PIN, { status: 429, body: { message: 'rem_pin' } }, ''],
    ['galat', PIN, { status: 429 }, ''],
    ['bukan_atasan', PIN, { status: 403, body: { message: 'bukan_atasan' } }, ''],
    ['galat', PIN, { body: { data: { token: 'x', kedaluwarsa: 'besok' } } }, ''],
    ['galat', PIN, 'cut off', ''],
  ])('%s', async (outcome, pin, trouble, change) => {
    if (change) await run(change);
    if (trouble) void server.disturb(TOKEN, trouble);
    expect(await mintaTokenLaporan('ibu', pin)).toBe(outcome);
    expect(tokenLaporanSah('ibu')).toBeNull();
  });

  test('that comes after a lock is not kept, and an old one takes no newer along', async () => {
    const asked = mintaTokenLaporan('ibu', PIN);
    hapusTokenLaporan();
    expect(await asked).toBe('galat');
    await mintaTokenLaporan('ibu', PIN);
    const heard = vi.fn<() => void>();
    const stop = dengarTokenLaporan(heard);
    hapusTokenLaporan('laporan-ibu-1');
    expect([tokenLaporanSah('ibu'), heard.mock.calls.length]).toEqual(['laporan-ibu-2', 0]);
    hapusTokenLaporan('laporan-ibu-2');
    stop();
    expect([tokenLaporanSah('ibu'), heard.mock.calls.length]).toEqual([null, 1]);
  });

  test('is asked for in silence until the server refuses the PIN, then no more', async () => {
    expect(await mintaTokenLaporanDiam({ id: 'kasir', role: 'cashier' }, PIN)).toBe(false);
    expect(server.calls).toHaveLength(0);
    for (const pin of ['111222', PIN]) expect(await mintaTokenLaporanDiam(owner, pin)).toBe(false);
    expect(server.calls).toHaveLength(1);
    lupakanPenolakanPin('ibu');
    expect(await mintaTokenLaporanDiam(owner, PIN)).toBe(true);
  });
});

describe('the dashboard', () => {
  let opened: { url: string; events: BrowserEvents }[];
  const [closed, ran, outside] = [vi.fn(), vi.fn(async (_script: string) => undefined), vi.fn()];

  beforeEach(async () => {
    resetDashboardBrowser();
    opened = [];
    for (const spy of [closed, ran, outside]) spy.mockClear();
    setInAppBrowser({
      tersedia: true,
      open: async (url, _label, events) => {
        opened.push({ url, events });
        return { close: async () => closed(), run: ran };
      },
      openOutside: async (url) => outside(url),
    });
  });

  const openIt = async (path?: string) => {
    await mintaTokenLaporan('ibu', PIN);
    return openDashboard('ibu', path);
  };

  test('opens with a ticket that no server sees in an address, or says why not', async () => {
    expect(await openDashboard('ibu')).toBe('perlu_pin');
    expect(await openIt('/app/arena')).toBe('terbuka');
    expect(opened[0]!.url).toBe(`${SERVER}/login#tiket=${'a1'.repeat(32)}&ke=%2Fapp%2Farena`);
    server.business.reportTokens = [];
    expect([await openDashboard('ibu'), tokenLaporanSah('ibu')]).toEqual(['perlu_pin', null]);
    await mintaTokenLaporan('ibu', PIN);
    expect(await openDashboard('ibu', '/app', () => false)).toBe('galat');
    void server.disturb('/api/v1/mobile/sync/dasbor/tiket', { body: { data: { tiket: 'javascript:' } } });
    expect(await openDashboard('ibu')).toBe('galat');
    await runBatch([settingUpsertStatement('mode', 'offline')]);
    expect(await openDashboard('ibu')).toBe('terbuka');
    await server.close();
    expect(await openDashboard('ibu')).toBe('offline');
    await run("DELETE FROM app_settings WHERE key = 'sync_server_ready'");
    expect(await openDashboard('ibu')).toBe('tidak_tersambung');
  });

  test('closes with the lock, and comes back once to whoever had it open, at his page', async () => {
    await openIt();
    const { events } = opened[0]!;
    events.onLoaded(`${SERVER}/app/menu?cari=kopi`);
    rememberDashboardOnLock('ibu');
    expect([closed.mock.calls.length, hasDashboardToReopen('ibu')]).toEqual([1, true]);
    const reopened = vi.fn(async () => 'terbuka' as const);
    const reopen = (user: Parameters<typeof reopenDashboardAfterUnlock>[0]) =>
      reopenDashboardAfterUnlock(user, Promise.resolve(true), () => true, reopened);
    await reopen(owner);
    await reopen(owner);
    expect(reopened.mock.calls).toEqual([['ibu', '/app/menu?cari=kopi', expect.any(Function)]]);

    for (const [time, user] of [
      [Date.now() - 13 * 3_600_000, owner],
      [Date.now() + 60_000, owner],
      [Date.now(), { id: 'lain', role: 'owner' } as const],
    ] as const) {
      await openIt();
      rememberDashboardOnLock('ibu', time);
      await reopen(user);
    }
    expect(reopened).toHaveBeenCalledOnce();
  });

  test('is heard only while its own page shows, and saves the files it hands over', async () => {
    const device = keepFilesInMemory();
    const shared = vi.fn(async () => undefined);
    setShareSheet({ tersedia: true, open: shared });
    const active = vi.fn<() => void>();
    const stop = onDashboardActivity(active);
    await openIt();
    const { events } = opened[0]!;
    const download = { jenis: 'unduh', id: 'abcd', nama: 'laporan.PDF', isi: btoa('isi') };

    events.onLoaded('https://orang-lain.example/app');
    events.onMessage({ tipe: 'sorvena-aktif', v: 1 });
    events.onMessage(download);
    expect([active.mock.calls.length, device.kept.size]).toEqual([0, 0]);

    events.onLoaded(`${SERVER}/app`);
    events.onMessage({ tipe: 'sorvena-aktif', v: 1, jalur: '/app/staf' });
    events.onMessage(download);
    await expect.poll(() => shared.mock.calls.length).toBe(1);
    expect(active).toHaveBeenCalledOnce();
    expect(ran).toHaveBeenCalledExactlyOnceWith(
      'window.__sorvenaUnduh && window.__sorvenaUnduh("abcd", true, "Tersimpan di HP: Documents/Sorvena/laporan.PDF")',
    );
    device.broken.add('laporan');
    events.onMessage(download);
    await expect
      .poll(() => ran.mock.lastCall?.[0])
      .toContain('"abcd", false, "Berkas belum bisa disimpan di HP');

    events.onOtherScheme('whatsapp://send?text=halo');
    events.onOtherScheme('intent://jahat');
    expect(outside.mock.calls).toEqual([['whatsapp://send?text=halo']]);
    await openIt();
    events.onMessage({ tipe: 'sorvena-aktif', v: 1 });
    expect(active).toHaveBeenCalledOnce();
    stop();
    setShareSheet({ tersedia: false, open: shared });
  });
});

test.each([
  ['/app', true],
  ['/app/arena/skor?hari=1', true],
  ['/apps', false],
  ['/app/../x', false],
  ['/app/./x', false],
  ['/app//x', false],
  ['/app/%2e%2E/x', false],
  ['/app/%2Fx', false],
  ['/app/a%5cb', false],
  ['/app#x', false],
  ['/app/a b', false],
  [`/app/${'a'.repeat(300)}`, false],
  [null, false],
])('the path %s leads into the dashboard: %s', (path, valid) => {
  expect(validDashboardPath(path)).toBe(valid);
});

test('the app’s own address takes plain pages only', () => {
  expect([dashboardOpenerRoute('/app/arena'), dashboardOpenerRoute('/app/Arena?x=1')]).toEqual([
    '/kelola-usaha?ke=%2Fapp%2Farena',
    '/kelola-usaha?ke=%2Fapp',
  ]);
});

describe('a file of the dashboard', () => {
  const good = { jenis: 'unduh', id: 'abcd', nama: 'a.pdf', isi: 'QUJD' };

  test.each<[object, boolean]>([
    [{}, true],
    [{ nama: '.a.pdf' }, false],
    [{ nama: 'a..pdf' }, false],
    [{ nama: '../a.pdf' }, false],
    [{ nama: 'a.pdf ' }, false],
    [{ nama: 'a.apk' }, false],
    [{ id: 'ab' }, false],
    [{ id: 'a"); alert(1' }, false],
    [{ isi: 'QUJ' }, false],
    [{ isi: '====' }, false],
  ])('%o', (changes, accepted) => {
    expect(parseDashboardDownload({ ...good, ...changes }) !== null).toBe(accepted);
  });

  test('has 15 MB at most', () => {
    const longest = 'A'.repeat(((15 * 1024 * 1024) / 3) * 4);
    const accepted = [longest, `${longest}QQ==`].map(
      (isi) => parseDashboardDownload({ ...good, isi }) !== null,
    );
    expect(accepted).toEqual([true, false]);
  });
});
