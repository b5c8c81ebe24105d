import { query, run } from '@/db/database';
import { UNPAID_STATUS_SQL } from '@/db/order-status';
import type {
  ArenaMap,
  ArenaQueueEntry,
  ArenaRentBreakdown,
  ArenaSession,
  QrStartEntry,
} from '@/lib/arena/records';
import { committed } from '@/lib/committed';
import { arenaRequest, GalatMeja } from '@/services/central/arena-request';
import { arenaErrorStatus, askOrFind, lookInHall, sessionIn, tellOrFind } from './hall';
import { IdempotencyKeys } from './request-keys';

/** The server keeps the games. Each of these tells it one thing, and fails with a GalatMeja to show. */

export const ARENA_ADD_TIME_UNCERTAIN_MESSAGE =
  'Belum pasti tercatat. Tekan paket yang sama lagi untuk mencoba. Waktu tidak akan bertambah dua kali.';
export const ARENA_TIME_KNOWN_MESSAGE =
  'Waktu tadi sudah tercatat. Mau tambah lagi? Tekan paketnya sekali lagi.';
export const ARENA_MAYBE_THEIRS_MESSAGE = 'Mungkin tamu ini sudah main di situ. Tekan lagi untuk memeriksa.';
const ANSWERED = 200;
const LONGEST_GAME_MS = 24 * 60 * 60_000;

export interface SessionStart {
  unit_id: string;
  cara: 'menit' | 'paket';
  /** Empty for free time. */
  paket_id: string;
  tamu_nama: string;
  tamu_hp: string;
  /** Of the guest's place in the queue, if they had one. */
  antrean_id: string;
  user_id: string;
  /** Of the café bill that joins the game's. */
  tagihan_tamu_id?: string;
  /** For guests who play already. */
  mulai_sejak?: string;
}

export interface QueueEntry {
  nama: string;
  hp: string;
  jumlah_orang: number;
  /** Empty: any will do. */
  unit_id: string;
}

const addTimeKeys = new IdempotencyKeys();

/** The order is the package's bill. */
export interface StartedSession {
  id: string;
  order_id?: string | null;
}

export async function startArenaSession(typed: SessionStart): Promise<StartedSession> {
  const start = { ...typed, tamu_nama: typed.tamu_nama.trim() };
  const isTheirs = ({ tamu_nama, cara }: ArenaSession) =>
    tamu_nama === start.tamu_nama && cara === start.cara;
  return askOrFind(
    () => arenaRequest<StartedSession>('/meja/sesi', { method: 'POST', body: start, needsData: true }),
    // The guest plays already; a second try finds the table taken by themselves.
    ({ unit }) => unit.find(({ unit: { id }, sesi }) => id === start.unit_id && sesi && isTheirs(sesi))?.sesi,
    ARENA_MAYBE_THEIRS_MESSAGE,
  );
}

/**
 * However often it is pressed until the server's answer has come, the time is added once. The session is the one
 * that the cashier sees.
 */
export async function addArenaSessionTime(
  { id: sessionId, paket_menit: seenMinutes }: Pick<ArenaSession, 'id' | 'paket_menit'>,
  packageId: string,
  userId: string,
): Promise<{ order_id?: string | null }> {
  const name = `${sessionId}:${packageId}`;
  const isRepeat = addTimeKeys.isOpen(name);
  const call = async (key: string) => {
    try {
      const answer = await arenaRequest<{ order_id?: string | null } | undefined>(
        sessionPath(sessionId, 'tambah'),
        {
          method: 'POST',
          body: { paket_id: packageId, user_id: userId },
          headers: { 'Idempotency-Key': key },
        },
      );
      return answer ?? {};
    } catch (error) {
      if (arenaErrorStatus(error) !== 0) throw error;
      throw new GalatMeja(ARENA_ADD_TIME_UNCERTAIN_MESSAGE, 0);
    }
  };
  const added = await addTimeKeys.jalankan(name, call, arenaErrorStatus);
  if (!isRepeat) return added;
  // The earlier press had counted after all, and the cashier has seen so: this one was meant to add more.
  const now = await lookInHall((hall) => sessionIn(hall, sessionId));
  if (typeof now === 'object' && now?.paket_menit === seenMinutes) {
    throw new GalatMeja(ARENA_TIME_KNOWN_MESSAGE, ANSWERED);
  }
  return added;
}

/** What its players have ordered is brought to the new unit, of which the kitchen is told. */
export async function moveArenaSession(
  sessionId: string,
  unitId: string,
  userId: string,
  unitName?: string,
): Promise<void> {
  const move = { unit_id: unitId, user_id: userId };
  await tellOrFind(
    sessionPath(sessionId, 'pindah'),
    { body: move },
    ({ unit }) => unit.some(({ unit: { id }, sesi }) => id === unitId && sesi?.id === sessionId),
    ARENA_MAYBE_THEIRS_MESSAGE,
  );
  if (!unitName) return;
  const since = new Date(Date.now() - LONGEST_GAME_MS).toISOString();
  // The server names the bills by itself, so nothing of it is sent.
  await run('UPDATE orders SET arena_meja = ? WHERE created_at >= ? AND arena_sesi_id = ?', [
    unitName,
    since,
    sessionId,
  ]);
  const ordered = await query<{ id: string }>(
    `SELECT id FROM orders WHERE arena_sesi_id = ? AND ${UNPAID_STATUS_SQL}
       AND id IN (SELECT order_id FROM kot_nota)`,
    [sessionId],
  );
  for (const { id: orderId } of ordered) committed({ kind: 'moved', orderId, userId });
}

export async function setArenaSessionPaused(
  sessionId: string,
  paused: boolean,
  userId: string,
): Promise<void> {
  const isSo = (hall: ArenaMap) => {
    const session = sessionIn(hall, sessionId);
    return session !== undefined && (session.dijeda === true) === paused;
  };
  await tellOrFind(sessionPath(sessionId, paused ? 'jeda' : 'lanjut'), { body: { user_id: userId } }, isSo);
}

/** Rent is due when `per_menit` is above 0: the order is its bill. */
export interface FinishedSession {
  order_id?: string | null;
  rincian?: Pick<ArenaRentBreakdown, 'per_menit'> | null;
}

/** The unit is where its cashier sees the game. */
export async function finishArenaSession(
  sessionId: string,
  userId: string,
  unitId: string,
): Promise<FinishedSession> {
  const request = { method: 'POST', body: { user_id: userId } } as const;
  return askOrFind(
    async () =>
      (await arenaRequest<FinishedSession | undefined>(sessionPath(sessionId, 'selesai'), request)) ?? {},
    (hall, isAnswered) => {
      if (sessionIn(hall, sessionId)) return undefined;
      // It is over all the same, and what is due for it waits there.
      const due = hall.unit.find(({ unit }) => unit.id === unitId)?.menunggu_bayar;
      if (due) return { order_id: due.order_id, rincian: { per_menit: due.biaya_sewa } };
      // Somebody else may have called it off.
      return isAnswered ? undefined : {};
    },
  );
}

export async function cancelArenaSession(sessionId: string, reason: string, userId: string): Promise<void> {
  await tellOrFind(
    sessionPath(sessionId, 'batal'),
    { body: { alasan: reason, user_id: userId } },
    // Where the server says that it is over, somebody may have ended it, and its rent is due.
    (hall, isAnswered) => !isAnswered && !sessionIn(hall, sessionId),
  );
}

/** Whoever waited before is somebody else, though they may have the same name. */
export async function addArenaQueueEntry(
  typed: QueueEntry,
  before: readonly ArenaQueueEntry[],
): Promise<void> {
  const entry = { ...typed, nama: typed.nama.trim() };
  await tellOrFind('/meja/antrean', { body: entry }, ({ antrean }) =>
    antrean.some(
      ({ id, nama, jumlah_orang }) =>
        nama === entry.nama && jumlah_orang === entry.jumlah_orang && !before.some((one) => one.id === id),
    ),
  );
}

export async function removeArenaQueueEntry(entryId: string): Promise<void> {
  await tellOrFind(
    `/meja/antrean/${encodeURIComponent(entryId)}`,
    { method: 'DELETE' },
    ({ antrean }) => !antrean.some(({ id }) => id === entryId),
  );
}

/** The guest begins to play, on the unit that they chose or on this one. */
export async function markQrStartOccupied(
  { id: entryId, unit_id: chosen, order_id: billId }: Pick<QrStartEntry, 'id' | 'unit_id' | 'order_id'>,
  userId: string,
  unitId = '',
): Promise<void> {
  const mark = { unit_id: unitId, user_id: userId };
  await tellOrFind(
    `/meja/qr/${encodeURIComponent(entryId)}/tandai`,
    { body: mark },
    ({ unit }) =>
      unit.some(({ unit: { id }, sesi }) => id === (unitId || chosen) && billId && sesi?.order_id === billId),
    ARENA_MAYBE_THEIRS_MESSAGE,
  );
}

function sessionPath(sessionId: string, command: string): string {
  return `/meja/sesi/${encodeURIComponent(sessionId)}/${command}`;
}
