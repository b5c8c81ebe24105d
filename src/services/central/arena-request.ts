import { readSettings } from '@/db/settings';
import { textOf } from '@/lib/parse-object';
import { askServer, isYes, type Refused, type ServerQuestion } from './ask-server';

/** The server's answer was no, or none came. The message is shown as it stands. */
export class GalatMeja extends Error {
  override readonly name = 'GalatMeja';
  constructor(
    message: string,
    /** Of the answer. 0: none came, so the server may have done what it was asked; -1: it was never asked. */
    readonly status: number,
  ) {
    super(message);
  }
}

export interface DeskRequest extends Pick<ServerQuestion, 'method' | 'body' | 'headers' | 'read'> {
  /** Nobody can go on without what the answer says: an empty one is none. */
  needsData?: boolean;
}

/** A part of the business that the server runs itself, and how it speaks. */
interface Desk {
  lane: string;
  unreachable: string;
  refusalText: (refused: Refused) => string;
  failure: (message: string, status: number) => Error;
}

const NOT_LINKED = -1;
const LIMIT_MS = 15_000;
const ROOT = '/api/v1/mobile/sync';

/** Games, their guests and the balances of members are the server's alone: asks it and gives its `data`. */
export async function arenaRequest<Data>(
  path: string,
  options: DeskRequest = {},
  context = 'Layar Meja',
): Promise<Data> {
  return askDesk(`/arena${path}`, options, {
    lane: ['arena', ...path.split('?')[0]!.split('/').slice(1, 3)].join('/'),
    unreachable: `${context} butuh internet. Periksa koneksi lalu coba lagi.`,
    refusalText: arenaRefusal,
    failure: (message, status) => new GalatMeja(message, status),
  });
}

/** The server's desks answer as soon as the tablet is registered, whatever mode its people have set. */
export async function askDesk<Data>(path: string, options: DeskRequest, desk: Desk): Promise<Data> {
  const { device_token: token, server_url: server } = await readSettings(
    ['device_token', 'server_url'],
    options.read,
  );
  if (!token) throw desk.failure('Tablet belum terdaftar ke pusat.', NOT_LINKED);
  if (!server) {
    throw desk.failure('Tablet belum tersambung ke pusat. Atur di Koneksi Sync lebih dulu.', NOT_LINKED);
  }
  const { needsData, ...question } = options;
  const answer = await askServer({
    path: `${ROOT}${path}`,
    ...question,
    as: 'registered',
    limitMs: LIMIT_MS,
    lane: desk.lane,
  });
  if (answer.kind === 'refused') {
    throw desk.failure(desk.refusalText(answer) || `Pusat menolak (kode ${answer.status}).`, answer.status);
  }
  if (!isYes(answer) || (needsData && answer.data === undefined)) throw desk.failure(desk.unreachable, 0);
  return answer.data as Data;
}

function arenaRefusal({ status, message: error, reply }: Refused): string {
  // The one sentence of the server that isn't meant for people.
  const right = error === 'insufficient permissions' ? '' : error;
  return status === 403 ? right : textOf(reply.message) || error;
}
