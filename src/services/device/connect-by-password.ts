import { PerluPersetujuan } from '@/lib/people/approval';
import type { SessionPort } from '@/services/accounts/rapikan-akun-bawaan';
import { rapikanAkunBawaan } from '@/services/accounts/rapikan-akun-bawaan';
import { simpanCalonPemilik } from '@/services/accounts/akun-bawaan.service';
import {
  PESAN_USAHA_TANPA_OUTLET,
  readLoginToken,
  rememberLoginToken,
  requestServerLogin,
} from '@/services/accounts/masuk-server.service';
import { readOutletOfData } from '@/services/central/bound-outlet';
import { findOtherDeviceBusiness, type DeviceBusiness } from '@/services/central/device-business';
import { resolveServerBaseUrl } from '@/services/central/server-address';
import { consentRefusal, OWNER_CONSENT, type OwnerConsent } from './connect-tablet';
import { joinOutlet, type Joined } from './join-outlet';

/** What the dashboard's sign-in says of the business that a tablet may join. */
export interface DashboardSignIn {
  businessName: string;
  outlets: { id: string; name: string }[];
  /** Otherwise the outlet's id must be typed. */
  hasReadOutlets: boolean;
  /** The one that the tablet joins, as far as that is settled. */
  outletId: string;
  /** The tablet belongs to it already. */
  isOutletFixed: boolean;
  /** The other business that the tablet still belongs to. */
  conflict: DeviceBusiness | null;
  /** The tablet's built-in owner has given way to the dashboard's, or does so once its drawer is closed. */
  takeover: 'diambil-alih' | 'laci-terbuka' | null;
}

/** Signs an owner or manager in at the central server. The session lasts until the tablet is registered. */
export async function signInToDashboard(
  email: string,
  password: string,
  session: SessionPort,
): Promise<DashboardSignIn> {
  const login = await requestServerLogin(await resolveServerBaseUrl(), email, password);
  if (!login.ok) throw new Error(login.alasan);
  const { token, namaUsaha, outlets, outletTerbaca, peran, pengguna, tenantId } = login;
  rememberLoginToken(token);
  const conflict = await findOtherDeviceBusiness(tenantId);
  let takeover: DashboardSignIn['takeover'] = null;
  if (!conflict && peran === 'owner' && pengguna) {
    await simpanCalonPemilik(pengguna, password);
    const outcome = await rapikanAkunBawaan(session).catch(() => null);
    if (outcome === 'diambil-alih' || outcome === 'laci-terbuka') takeover = outcome;
  }
  const bound = await readOutletOfData();
  const only = outlets.length === 1 ? outlets[0]!.id : '';
  return {
    businessName: namaUsaha,
    outlets,
    hasReadOutlets: outletTerbaca,
    outletId: bound ?? only,
    isOutletFixed: bound !== null,
    conflict,
    takeover,
  };
}

interface Registration {
  outletId: string;
  tabletName: string;
  consent: OwnerConsent;
}

/** Registers the tablet in the name of whoever has signed in at the central server. */
export async function registerTablet(signIn: DashboardSignIn | null, wanted: Registration): Promise<Joined> {
  const { businessName, outlets, token } = assertMayRegister(signIn, wanted);
  const { outletId, tabletName, consent } = wanted;
  const refusal = await consentRefusal(consent);
  if (refusal) throw new PerluPersetujuan(refusal, OWNER_CONSENT);
  return joinOutlet({
    serverUrl: await resolveServerBaseUrl(),
    token,
    outletId: outletId.trim(),
    tabletName,
    businessName,
    outlets,
    keepsSold: consent.keepsSold,
  });
}

/** Before anybody is asked anything. */
export function assertMayRegister(
  signIn: DashboardSignIn | null,
  { outletId, tabletName }: Pick<Registration, 'outletId' | 'tabletName'>,
): DashboardSignIn & { token: string } {
  const token = readLoginToken();
  if (!signIn || !token) throw new Error('Masuk dengan akun owner atau manajer dulu di bagian atas.');
  if (signIn.hasReadOutlets && signIn.outlets.length === 0) throw new Error(PESAN_USAHA_TANPA_OUTLET);
  if (!outletId.trim()) throw new Error('Isi alamat server dan pastikan outlet sudah dipilih.');
  if (!tabletName.trim()) throw new Error('Beri nama perangkat ini dulu, misalnya "Kasir Depan".');
  return { ...signIn, token };
}
