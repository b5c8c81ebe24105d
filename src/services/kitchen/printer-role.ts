import { query, runBatch, type Query } from '@/db/database';
import { readOutlet } from '@/db/current-outlet';
import { readSettings, settingUpsertStatement } from '@/db/settings';
import { updateQuietly } from '@/db/statements';
import { KODE_PERANGKAT_TUNGGAL } from '@/lib/order/order-number';
import { serverNowIso } from '@/lib/server-clock';
import { recordOf } from '@/lib/parse-object';
import { askServer, GalatBelumTersambung, serverRefusalText } from '@/services/central/ask-server';

/** Where orders come from that this tablet hasn't taken itself: the server, or other tablets and phones. */
export type OutsideGroup = 'pusat' | 'tablet';

export const KOT_SWITCH_PUSAT_KEY = 'kot_cetak_pesanan_pusat';
export const KOT_SWITCH_TABLET_KEY = 'kot_cetak_pesanan_tablet';
export type KotSwitchKey = typeof KOT_SWITCH_PUSAT_KEY | typeof KOT_SWITCH_TABLET_KEY;

export const PESAN_PENCETAK_DAPUR_DIGANTI =
  'Tablet ini tidak lagi mencetak pesanan dari luar ke dapur karena tablet lain sudah ditunjuk. Bila itu keliru, nyalakan lagi di Pengaturan Printer.';

/** What counts here and now. */
export interface KotPrintSettings {
  dariPusat: boolean;
  dariTablet: boolean;
  /** Orders older than the switch stay where they were printed. */
  sejakPusat: number | null;
  sejakTablet: number | null;
  /** Another tablet is named for other tablets' orders. */
  tabletDiTabletLain: boolean;
}

export interface KotPrintRole {
  nyalaPusat: boolean;
  nyalaTablet: boolean;
  pemegangPusat: string | null;
  pemegangTablet: string | null;
  perangkatIni: string;
  /** What this tablet's order numbers begin with. */
  kodePerangkat: string;
  outletId: string;
  setelan: KotPrintSettings;
}

export type HolderAnswer =
  | { status: 'ok'; pemegangPusat: string | null; pemegangTablet: string | null }
  | { status: 'gagal'; pesan: string };

const SWITCH_KEYS = { pusat: KOT_SWITCH_PUSAT_KEY, tablet: KOT_SWITCH_TABLET_KEY } as const;
const KITCHEN_HOLDER_TIMEOUT_MS = 15_000;
const NOT_LINKED = 'Tablet ini belum terhubung ke pusat.';
const OUT_OF_REACH = 'Tidak bisa menghubungi pusat. Periksa sambungan internet lalu coba lagi.';

/** When the server last told who prints; what a pull read before that is older. */
let lastHolderUpdateAt = 0;

export async function readKotPrintRole(read: Query = query): Promise<KotPrintRole> {
  const stored = await readSettings(
    [
      KOT_SWITCH_PUSAT_KEY,
      KOT_SWITCH_TABLET_KEY,
      `${KOT_SWITCH_PUSAT_KEY}_sejak`,
      `${KOT_SWITCH_TABLET_KEY}_sejak`,
      'device_id',
      'device_code',
      'outlet_id',
    ],
    read,
  );
  const outlet = await readOutlet(stored.outlet_id ?? null, read);
  const [nyalaPusat, nyalaTablet] = [
    stored[KOT_SWITCH_PUSAT_KEY] === '1',
    stored[KOT_SWITCH_TABLET_KEY] === '1',
  ];
  const pemegangPusat = outlet?.kot_pencetak_pusat || null;
  const pemegangTablet = outlet?.kot_pencetak_tablet || null;
  const perangkatIni = stored.device_id ?? '';
  return {
    nyalaPusat,
    nyalaTablet,
    pemegangPusat,
    pemegangTablet,
    perangkatIni,
    kodePerangkat: stored.device_code || KODE_PERANGKAT_TUNGGAL,
    outletId: stored.outlet_id ?? '',
    setelan: {
      dariPusat: kotSwitchEffective(nyalaPusat, pemegangPusat, perangkatIni),
      dariTablet: kotSwitchEffective(nyalaTablet, pemegangTablet, perangkatIni),
      sejakPusat: switchTime(stored[`${KOT_SWITCH_PUSAT_KEY}_sejak`]),
      sejakTablet: switchTime(stored[`${KOT_SWITCH_TABLET_KEY}_sejak`]),
      tabletDiTabletLain: pemegangTablet !== null && pemegangTablet !== perangkatIni,
    },
  };
}

/**
 * Turned on, the server names this tablet first, so that no two print the same; turned off, it stops at once,
 * whatever the server says.
 */
export async function setOutsideOrderSwitch(
  key: KotSwitchKey,
  on: boolean,
): Promise<{ ok: boolean; pesan: string }> {
  const group = key === KOT_SWITCH_PUSAT_KEY ? 'pusat' : 'tablet';
  if (!on) {
    await setKotSwitch(group, false);
    void updateKitchenPrinterHolder({ [group]: false }).catch(() => undefined);
    return { ok: true, pesan: '' };
  }
  const answer = await updateKitchenPrinterHolder({ [group]: true });
  if (answer.status === 'gagal') {
    return { ok: false, pesan: `Tablet ini belum bisa ditunjuk sebagai pencetak. ${answer.pesan}` };
  }
  await setKotSwitch(group, true);
  return { ok: true, pesan: '' };
}

/** Takes roles for this tablet or gives them back. */
export async function updateKitchenPrinterHolder(
  body: Partial<Record<OutsideGroup, boolean>>,
): Promise<HolderAnswer> {
  const { outlet_id: outletId } = await readSettings(['outlet_id']);
  if (!outletId) return { status: 'gagal', pesan: NOT_LINKED };
  const answer = await askServer({
    path: '/api/v1/mobile/sync/pencetak-dapur',
    method: 'PUT',
    body,
    as: 'registered',
    limitMs: KITCHEN_HOLDER_TIMEOUT_MS,
    lane: 'pencetak-dapur',
  });
  if (answer.kind === 'refused') return { status: 'gagal', pesan: serverRefusalText(answer) };
  if (answer.kind === 'unreachable') {
    return {
      status: 'gagal',
      pesan: answer.error instanceof GalatBelumTersambung ? NOT_LINKED : OUT_OF_REACH,
    };
  }
  const holders = recordOf(answer.data);
  const nameOf = (value: unknown) => (typeof value === 'string' && value ? value : null);
  const pemegangPusat = nameOf(holders.kot_pencetak_pusat);
  const pemegangTablet = nameOf(holders.kot_pencetak_tablet);
  // The server has just said it.
  const row = { kot_pencetak_pusat: pemegangPusat, kot_pencetak_tablet: pemegangTablet };
  await runBatch([updateQuietly('outlets', outletId, row)]);
  lastHolderUpdateAt = Date.now();
  return { status: 'ok', pemegangPusat, pemegangTablet };
}

/**
 * After a pull: what the switches here say and whom the server names must agree. True when another tablet has
 * taken over and a switch went off.
 */
export async function reconcileKitchenPrinterHolder(pullStartMs: number): Promise<boolean> {
  if (lastHolderUpdateAt >= pullStartMs) return false;
  const role = await readKotPrintRole();
  const groups = [
    ['pusat', role.nyalaPusat, role.pemegangPusat],
    ['tablet', role.nyalaTablet, role.pemegangTablet],
  ] as const;
  const wanted: Partial<Record<OutsideGroup, boolean>> = {};
  let hasLost = false;
  for (const [group, isOn, holder] of groups) {
    const decision = kotRoleDecision(isOn, holder, role.perangkatIni);
    if (decision === 'ambil') wanted[group] = true;
    if (decision === 'lepas') wanted[group] = false;
    if (decision !== 'matikan') continue;
    await setKotSwitch(group, false);
    hasLost = true;
  }
  if (Object.keys(wanted).length > 0) await updateKitchenPrinterHolder(wanted);
  return hasLost;
}

export function kotRoleDecision(
  isOn: boolean,
  holder: string | null,
  deviceId: string,
): 'diam' | 'ambil' | 'matikan' | 'lepas' {
  if (!deviceId) return 'diam';
  if (isOn && !holder) return 'ambil';
  if (isOn && holder !== deviceId) return 'matikan';
  return !isOn && holder === deviceId ? 'lepas' : 'diam';
}

function kotSwitchEffective(isOn: boolean, holder: string | null, deviceId: string): boolean {
  return isOn && (holder === null || holder === deviceId);
}

function setKotSwitch(group: OutsideGroup, on: boolean): Promise<void> {
  const key = SWITCH_KEYS[group];
  return runBatch([
    settingUpsertStatement(key, on ? '1' : '0'),
    // The orders that it is held against come from tablets whose clocks may be wrong.
    ...(on ? [settingUpsertStatement(`${key}_sejak`, String(Date.parse(serverNowIso())))] : []),
  ]);
}

function switchTime(stored: string | undefined): number | null {
  const time = Number(stored || Number.NaN);
  return Number.isFinite(time) ? time : null;
}
