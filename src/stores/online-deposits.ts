import {
  decidedText,
  DEFAULT_REJECT_REASON,
  type DepositHold,
  type OnlineReservationSettings,
} from '@/lib/floor/online-deposit';
import { notifyIncomingChange } from '@/lib/incoming-change';
import { messageOf } from '@/lib/message-of';
import { picuSinkronSegera } from '@/lib/sync-request';
import { useAppStore } from './app.store';
import { currentUserId } from './auth.store';
import { useReservasiOnlineStore } from './online-deposits.store';

const CHECK_GAP_MS = 4000;

const loadService = () => import('@/services/floor/online-deposits');

let isChecking = false;
let lastCheckAt = 0;
/** Known since the app started. Until the first list has come, nothing is news. */
let seen: Set<string> | null = null;
/** Decided here since the server was last asked for its list, which may still name them. */
const decided = new Set<string>();

/** Forgets what was seen and when, as a start of the app does. */
export function __ulangReservasiOnline(): void {
  isChecking = false;
  lastCheckAt = 0;
  seen = null;
  decided.clear();
}

/** Looks for deposits that wait for somebody at the outlet. Never fails. */
export async function periksaReservasiOnline(): Promise<void> {
  const { device_kind: kind } = useAppStore.getState().settings;
  const isTill = !kind || kind === 'kasir';
  // Also after the tablet's clock was put back.
  if (isChecking || Math.abs(Date.now() - lastCheckAt) < CHECK_GAP_MS || !isTill) return;
  isChecking = true;
  lastCheckAt = Date.now();
  try {
    await check();
  } catch {
    // The server wasn't reached: what was known stays.
    await muatSetelanTersimpan();
  } finally {
    isChecking = false;
  }
}

/** The rules of online bookings as the tablet has kept them, for screens that open before the first check. */
export async function muatSetelanTersimpan(): Promise<OnlineReservationSettings> {
  const { readKeptSettings } = await loadService();
  const settings = await readKeptSettings();
  useReservasiOnlineStore.getState().setSetelan(settings);
  return settings;
}

/** The money is there: the booking comes as a reservation with the next sync. Tells whether the server knows. */
export function terimaDpReservasi(hold: DepositHold): Promise<boolean> {
  return decide(hold, 'terima');
}

/** The money came too late, and the guest gets it back. */
export function uangAdaDpReservasi(hold: DepositHold): Promise<boolean> {
  return decide(hold, 'uang-ada');
}

export function tolakDpReservasi(hold: DepositHold, reason: string): Promise<boolean> {
  return decide(hold, 'tolak', reason.trim() || DEFAULT_REJECT_REASON);
}

async function check(): Promise<void> {
  decided.clear();
  const { loadOnlineDeposits } = await loadService();
  const found = await loadOnlineDeposits();
  if (!found) return;
  const [waiting, today] = [found.menunggu, found.tahananHariIni].map((holds) =>
    holds.filter(({ id }) => !decided.has(id)),
  );
  const { setSetelan, setData } = useReservasiOnlineStore.getState();
  setSetelan(found.setelan);
  setData(waiting!, today!);
  const known = seen;
  const ids = waiting!.map(({ id }) => id);
  seen = new Set([...(known ?? []), ...ids]);
  if (known && ids.some((id) => !known.has(id))) notifyIncomingChange();
}

/** One decision at a time on a deposit. */
async function decide(
  hold: DepositHold,
  decision: 'terima' | 'uang-ada' | 'tolak',
  reason?: string,
): Promise<boolean> {
  const { id } = hold;
  const { keadaan, ubah } = useReservasiOnlineStore.getState();
  if (keadaan[id]?.sibuk) return false;
  ubah(id, { sibuk: true, alasan: undefined });
  try {
    const { decideDepositHold } = await loadService();
    const userId = currentUserId();
    const answer = await decideDepositHold(id, decision, userId, reason);
    decided.add(id);
    const { menunggu, tahananHariIni, setData, setKabar } = useReservasiOnlineStore.getState();
    const isOther = (other: DepositHold) => other.id !== id;
    setData(menunggu.filter(isOther), tahananHariIni.filter(isOther));
    setKabar(decidedText(hold, decision, answer));
    picuSinkronSegera();
    return true;
  } catch (error) {
    ubah(id, { sibuk: false, alasan: messageOf(error) });
    return false;
  }
}
