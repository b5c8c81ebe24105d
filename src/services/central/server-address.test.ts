import { beforeEach, describe, expect, test } from 'vitest';
import { ALAMAT_SERVER_BAWAAN as SERVER, wajibAlamatServerDiizinkan } from '@/lib/web/alamat-server';
import { openTestDatabase } from '#test/database';
import { alamatServerSah, rapikanAlamatServerTersimpan, resolveServerBaseUrl } from './server-address';
import { query, runBatch } from '@/db/database';
import { readSetting, settingUpsertStatement } from '@/db/settings';

beforeEach(() => openTestDatabase());

const HOST = new URL(SERVER).host;

describe('a stored server address', () => {
  test.each([` ${SERVER}/ `, SERVER.replace(HOST, HOST.toUpperCase())])(
    'written as "%s" is the allowed one',
    async (address) => {
      await runBatch([settingUpsertStatement('server_url', address)]);
      expect(await alamatServerSah()).toBe(SERVER);
      expect(await rapikanAlamatServerTersimpan()).toBe(false);
      expect(await readSetting('server_url')).toBe(SERVER);
      expect(await query('SELECT 1 FROM audit_log')).toEqual([]);
    },
  );

  test.each([
    [`http://${HOST}`, `http://${HOST}`],
    [`${SERVER}:8443`, `${SERVER}:8443`],
    ['https://lain.example/', 'https://lain.example'],
    [`${SERVER}/api`, 'tidak sah'],
    [`https://orang:sandi@${HOST}`, 'tidak sah'],
    [`${SERVER}?ke=lain`, 'tidak sah'],
    [`${SERVER}#`, 'tidak sah'],
    ['javascript:alert(1)', 'tidak sah'],
  ])('%s is never used, and is put back with a trace', async (address, traced) => {
    expect(() => wajibAlamatServerDiizinkan(address)).toThrow(`Alamat server harus ${SERVER}.`);
    await runBatch([settingUpsertStatement('server_url', address)]);
    expect(await alamatServerSah()).toBeNull();
    expect(await rapikanAlamatServerTersimpan()).toBe(true);
    expect(await readSetting('server_url')).toBe(SERVER);
    expect(await query('SELECT action, detail, is_dirty FROM audit_log')).toEqual([
      { action: 'server_url_reset', detail: JSON.stringify({ sebelumnya: traced }), is_dirty: 1 },
    ]);
  });

  test('that is missing leaves the tablet unconnected', async () => {
    expect(await rapikanAlamatServerTersimpan()).toBe(false);
    expect([await alamatServerSah(), await resolveServerBaseUrl()]).toEqual([null, SERVER]);
  });
});
