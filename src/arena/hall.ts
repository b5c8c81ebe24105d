import type { ArenaAnswer, ArenaMap, ArenaSession } from '@/lib/arena/records';
import { messageOf } from '@/lib/message-of';
import { arenaRequest, GalatMeja } from '@/services/central/arena-request';
import { isDefiniteRefusal } from './request-keys';

/** Where no answer tells whether the server has done what it was asked, the hall does. */

const GONE = 404;
const TAKEN = 409;
const UNSEEN = 'nobody could look';

export async function fetchArenaMap(): Promise<ArenaAnswer> {
  const { peta, qr } = await arenaRequest<{ peta: ArenaMap; qr?: ArenaAnswer['qr'] | null }>('/meja/peta', {
    needsData: true,
  });
  const { unit, paket, antrean } = peta;
  // An empty list may come as none.
  return { peta: { ...peta, unit: unit ?? [], paket: paket ?? [], antrean: antrean ?? [] }, qr: qr ?? [] };
}

export function sessionIn({ unit }: ArenaMap, sessionId: string): ArenaSession | undefined {
  return unit.find(({ sesi }) => sesi?.id === sessionId)?.sesi ?? undefined;
}

/** Finds what a command was to bring about. The server may have answered that things aren't as they were. */
type Find<Found> = (hall: ArenaMap, isAnswered: boolean) => Found | null | undefined;

/**
 * Asks the server for one thing. Where its answer leaves open whether that is done, the hall tells: none came, or it
 * refuses what an earlier try may have done.
 */
export async function askOrFind<Answer extends object>(
  ask: () => Promise<Answer>,
  find: Find<Answer>,
  /** What may be so where a unit is taken, and nobody can look by whom. */
  ifTaken?: string,
): Promise<Answer> {
  try {
    return await ask();
  } catch (error) {
    const status = arenaErrorStatus(error);
    const isAnswered = status === GONE || status === TAKEN;
    if (isDefiniteRefusal(status) && !isAnswered) throw error;
    const seen = await lookInHall((hall) => find(hall, isAnswered));
    if (seen === UNSEEN && status === TAKEN && ifTaken) {
      throw new GalatMeja(`${messageOf(error)} ${ifTaken}`, TAKEN);
    }
    if (!seen || seen === UNSEEN) throw error;
    return seen;
  }
}

const DONE = {};

/** The same for commands whose answer says nothing. */
export async function tellOrFind(
  path: string,
  request: { method?: 'DELETE'; body?: object },
  isDone: (hall: ArenaMap, isAnswered: boolean) => boolean,
  ifTaken?: string,
): Promise<void> {
  const tell = () => arenaRequest(path, { method: 'POST', ...request }).then(() => DONE);
  await askOrFind(tell, (...hall) => (isDone(...hall) ? DONE : undefined), ifTaken);
}

/** What it shows, nothing, or that nobody could look. */
export async function lookInHall<Found extends object>(
  find: (hall: ArenaMap) => Found | null | undefined,
): Promise<Found | null | undefined | typeof UNSEEN> {
  const answer = await fetchArenaMap().catch(() => null);
  return answer ? find(answer.peta) : UNSEEN;
}

/** Of the server's answer; 0 when there was none. */
export function arenaErrorStatus(error: unknown): number {
  return error instanceof GalatMeja ? error.status : 0;
}
