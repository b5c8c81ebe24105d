import { beforeEach, expect, test } from 'vitest';
import { accessToken } from '#test/central-server/tokens';
import { openTestDatabase } from '#test/database';
import { runBatch } from '@/db/database';
import {
  assertSameDeviceBusiness,
  findOtherDeviceBusiness,
  readDeviceBusiness,
  recordDeviceBusiness,
  rememberDeviceBusinessAtStart,
  tenantIdFromToken,
} from './device-business';
import { deleteSettingStatement, settingUpsertStatement } from '@/db/settings';

const OURS = '5d0f5a3e-41c6-4f0e-8a75-6f2f3a9d1c02';
const THEIRS = '0b1c7a52-6f0e-4d53-9a53-3c7b1f0f6a01';

beforeEach(() => openTestDatabase());

test('a tablet stays with its business when its token is gone, and admits no other', async () => {
  await expect(assertSameDeviceBusiness(THEIRS)).resolves.toBeUndefined();

  await runBatch([
    settingUpsertStatement('device_token', accessToken(OURS.toUpperCase())),
    settingUpsertStatement('usaha_perangkat', '{rusak'),
  ]);
  expect(await readDeviceBusiness()).toEqual({ tenantId: OURS, nama: '', sumber: 'token' });
  await rememberDeviceBusinessAtStart();
  await runBatch([deleteSettingStatement('device_token')]);
  expect(await readDeviceBusiness()).toEqual({ tenantId: OURS, nama: '', sumber: 'catatan' });

  expect(await findOtherDeviceBusiness(OURS.toUpperCase())).toBeNull();
  await expect(assertSameDeviceBusiness(THEIRS)).rejects.toThrow(/terikat ke usaha lain\./);
  await recordDeviceBusiness(OURS, ' Warung Ibu ');
  await expect(assertSameDeviceBusiness(null)).rejects.toThrow(/terikat ke usaha Warung Ibu\./);
});

test.each([null, '', 'a.b', 'a.b.c', accessToken('bukan-uuid'), `a.${btoa('null')}.c`])(
  'the token %s names no business',
  (token) => {
    expect(tenantIdFromToken(token)).toBeNull();
  },
);
