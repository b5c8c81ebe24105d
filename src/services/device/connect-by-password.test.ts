import { afterEach, beforeEach, expect, test } from 'vitest';
import { addAccount, approvalBy, OUTLET_ID } from '#test/accounts';
import { reachCentralServer } from '#test/central-server/reach';
import type { CentralServer } from '#test/central-server/server';
import { openTestDatabase } from '#test/database';
import '#test/local-storage';
import { forgetLoginToken, PESAN_USAHA_TANPA_OUTLET } from '@/services/accounts/masuk-server.service';
import { recordDeviceBusiness } from '@/services/central/device-business';
import { registerTablet, signInToDashboard } from './connect-by-password';
import { getStatusPerangkat } from './perangkat.service';

const BRANCH = { id: 'c3d1d3a0-0000-4000-8000-000000000002', name: 'Cabang' };
const NOBODY = { userId: () => null, alihkanSesi: async () => undefined };
let server: CentralServer;

beforeEach(async () => {
  await openTestDatabase({ sample: true });
  server = await reachCentralServer();
  forgetLoginToken();
});
afterEach(() => server.close());

const signIn = () => signInToDashboard('ibu@warung.id', ' sandi dasbor ', NOBODY);
const choice = (changes = {}) => ({
  outletId: OUTLET_ID,
  tabletName: 'Kasir Depan',
  consent: {},
  ...changes,
});

test('whoever signs in at the dashboard registers the tablet for the outlet of his choice, once', async () => {
  server.business.outlets!.push(BRANCH);
  const found = await signIn();
  expect(found).toMatchObject({ businessName: 'Warung Ibu', outletId: '', conflict: null });
  const joined = await registerTablet(found, choice({ outletId: BRANCH.id }));
  expect(joined).toMatchObject({ deviceCode: 'K2', outletId: BRANCH.id, sudahAda: false });
  expect(joined.cleanup?.dihapus).toMatchObject({ menu_items: expect.any(Number) });
  expect(await getStatusPerangkat()).toMatchObject({ terdaftar: true, syncAktif: true });
  await expect(registerTablet(found, choice())).rejects.toThrow('Masuk dengan akun owner atau manajer dulu');
  expect(await signIn()).toMatchObject({ outletId: BRANCH.id, isOutletFixed: true });
});

test.each([
  ['a wrong password', () => signInToDashboard('ibu@warung.id', 'x', NOBODY), 'Email atau sandi salah.'],
  ['nobody signed in', () => registerTablet(null, choice()), 'Masuk dengan akun owner atau manajer dulu'],
  ['no outlet', async () => registerTablet(await signIn(), choice({ outletId: '' })), 'outlet sudah dipilih'],
  ['no name', async () => registerTablet(await signIn(), choice({ tabletName: ' ' })), 'Beri nama perangkat'],
  [
    'a business without outlets',
    async () => {
      server.business.outlets = [];
      return registerTablet(await signIn(), choice());
    },
    PESAN_USAHA_TANPA_OUTLET,
  ],
])('%s registers nothing, and says what to do', async (_case, attempt, text) => {
  await expect(attempt()).rejects.toThrow(text);
  expect((await getStatusPerangkat()).terdaftar).toBe(false);
});

test('a manager can’t take a café with an owner of its own to another business', async () => {
  await addAccount({ id: 'budi', role: 'manager' });
  await addAccount({ id: 'sari', role: 'owner', pin: '270915' });
  const found = await signIn();
  const consent = { signedInId: 'budi', approval: null };
  await expect(registerTablet(found, choice({ consent }))).rejects.toThrow('Masukkan PIN owner dulu');
  await registerTablet(found, choice({ consent: { ...consent, approval: approvalBy('sari') } }));

  await recordDeviceBusiness('0b1c7a52-6f0e-4d53-9a53-3c7b1f0f6a99', 'Kopi Lain');
  expect((await signIn()).conflict).toMatchObject({ nama: 'Kopi Lain' });
});
