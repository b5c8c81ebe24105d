import { runBatch } from '@/db/database';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import {
  depositHoldsOf,
  onlineReservationSettingsFromServer,
  parseOnlineReservationSettings,
  type DepositHold,
  type OnlineReservationSettings,
} from '@/lib/floor/online-deposit';
import { holderOf } from '@/lib/people/hak-akses';
import { recordOf } from '@/lib/parse-object';
import { requireRight } from '@/services/accounts/rights/person';
import { askAboutGuestMoney } from '@/services/central/guest-request';

/** Guests book tables on the outlet's page and pay a deposit by QRIS. The server keeps both until somebody has looked. */

export class GalatPusatReservasi extends Error {
  override readonly name = 'GalatPusatReservasi';

  constructor(
    message: string,
    /** 0 when the server wasn't reached. */
    readonly status: number,
  ) {
    super(message);
  }
}

export const PESAN_TANPA_HAK_DP = 'Minta kasir yang berhak menerima pembayaran.';
const SETTINGS_KEY = 'reservasi_online_setelan';

export interface OnlineDeposits {
  setelan: OnlineReservationSettings;
  /** For somebody at the outlet to decide. */
  menunggu: DepositHold[];
  tahananHariIni: DepositHold[];
}

/** Null where the server has nothing to say of online bookings. */
export async function loadOnlineDeposits(): Promise<OnlineDeposits | null> {
  const answer = await ask('/reservasi-online');
  if (!answer) return null;
  const { menunggu, tahanan_hari_ini: today } = recordOf(answer);
  const setelan = onlineReservationSettingsFromServer(answer);
  await keepSettings(JSON.stringify(setelan)).catch(() => undefined);
  return { setelan, menunggu: depositHoldsOf(menunggu), tahananHariIni: depositHoldsOf(today) };
}

export async function readKeptSettings(): Promise<OnlineReservationSettings> {
  return parseOnlineReservationSettings(await readSetting(SETTINGS_KEY).catch(() => null));
}

/** Tells the server what became of a deposit, and gives what it says to that. */
export async function decideDepositHold(
  id: string,
  decision: 'terima' | 'uang-ada' | 'tolak',
  userId: string,
  alasan?: string,
): Promise<unknown> {
  await requireRight(userId, holderOf('can_settle_payment'), PESAN_TANPA_HAK_DP);
  return ask(`/reservasi-tahan/${encodeURIComponent(id)}/${decision}`, { user_id: userId, alasan });
}

/** Every run of the sync asks again; what hasn't changed needs no write. */
async function keepSettings(text: string): Promise<void> {
  if ((await readSetting(SETTINGS_KEY)) !== text)
    await runBatch([settingUpsertStatement(SETTINGS_KEY, text)]);
}

function ask(path: string, body?: object): Promise<unknown> {
  return askAboutGuestMoney(
    { path: `/api/v1/mobile/sync${path}`, method: body ? 'POST' : 'GET', body },
    'Pusat belum bisa memproses reservasi ini.',
    (message, status) => new GalatPusatReservasi(message, status),
  );
}
