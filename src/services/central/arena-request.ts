import { readSettings } from '@/db/settings';
import { textOf } from '@/lib/parse-object';
import { askServer, type Refused, type ServerQuestion } from './ask-server';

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

const NOT_LINKED = -1;
const LIMIT_MS = 15_000;

/** Games, their guests and the balances of members are the server's alone: asks it and gives its `data`. */
export async function arenaRequest<Data>(
  path: string,
  options: Pick<ServerQuestion, 'method' | 'body' | 'headers'> = {},
  context = 'Layar Meja',
): Promise<Data> {
  const { device_token: token, server_url: server } = await readSettings(['device_token', 'server_url']);
  if (!token) throw new GalatMeja('Tablet belum terdaftar ke pusat.', NOT_LINKED);
  if (!server) {
    throw new GalatMeja('Tablet belum tersambung ke pusat. Atur di Koneksi Sync lebih dulu.', NOT_LINKED);
  }
  const lane = ['arena', ...path.split('?')[0]!.split('/').slice(1, 3)].join('/');
  const answer = await askServer({
    path: `/api/v1/mobile/sync/arena${path}`,
    ...options,
    as: 'registered',
    limitMs: LIMIT_MS,
    lane,
  });
  if (answer.kind === 'done') return answer.data as Data;
  if (answer.kind === 'refused') throw new GalatMeja(refusalText(answer), answer.status);
  throw new GalatMeja(`${context} butuh internet. Periksa koneksi lalu coba lagi.`, 0);
}

function refusalText({ status, message: error, reply }: Refused): string {
  // The one sentence of the server that isn't meant for people.
  const right = error === 'insufficient permissions' ? '' : error;
  const said = status === 403 ? right : textOf(reply.message) || error;
  return said || `Pusat menolak (kode ${status}).`;
}
