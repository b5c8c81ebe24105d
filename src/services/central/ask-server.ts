import type { Query } from '@/db/database';
import { readSettings } from '@/db/settings';
import { recordOf, textOf } from '@/lib/parse-object';
import { ALAMAT_SERVER_BAWAAN, alamatServerDiizinkan } from '@/lib/web/alamat-server';
import { messageOf } from '@/lib/message-of';
import { ambilBerbatas, bacaIsiBerbatas, gabungPotongan, potonganIsi } from '@/lib/web/ambil-berbatas';
import { headerVersiAplikasi } from '@/lib/web/app-version';
import { headerKosongKe } from './server-connection';

/**
 * As whom to ask:
 * - `connected` (the usual): this tablet, unless its people have switched it to offline
 * - `linked`: this tablet, also while they have
 * - `registered`: this tablet as soon as it has a device token, linked to its outlet or not
 * - an address, with a person's own token or none
 */
export type Asker = 'connected' | 'linked' | 'registered' | { base: string; token?: string };

export interface ServerQuestion {
  /** From the origin on: "/api/v1/…", with its query. */
  path: string;
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  /** Plain objects and lists go as JSON, forms and bytes as they are. */
  body?: object | string;
  headers?: Record<string, string>;
  as?: Asker;
  /** Tells how often the outlet's data was emptied here: the server refuses what is older than its own count. */
  withEmptiedCount?: boolean;
  /** How long the answer may take to begin. */
  limitMs: number;
  /** How long its body may take then, and each piece of it: a pull of many MB needs more than the default. */
  bodyMs?: { total: number; piece: number };
  /** Recorded while the request is under way; who must not ask twice looks with `masihDiJalan` first. */
  lane?: string;
  /** What a message about a late body calls it: "tarikan". */
  label?: string;
  /**
   * How to read who asks and where: the sync's way is the background's, else each of its requests would pass for
   * somebody at the counter and hold up its own work.
   */
  read?: Query;
  /** The answer has begun; its body follows. */
  onBegun?: () => void;
  signal?: AbortSignal;
}

export type ServerAnswer<Data = unknown> = Done<Data> | Refused | Unreachable;

interface Done<Data> {
  kind: 'done';
  status: number;
  /** The `data` of the reply. */
  data: Data;
  /** Everything that the server has said; undefined when that was no JSON. */
  reply: unknown;
  isEmpty: boolean;
}

export interface Refused {
  kind: 'refused';
  status: number;
  /** The server's own sentence for people (`error`), empty when it has given none. */
  message: string;
  reply: Record<string, unknown>;
  /** The reply as it came; where it never came whole, the reason for that. */
  text: string;
}

export interface Unreachable {
  kind: 'unreachable';
  error: Error;
  /** Set when an answer began and broke off: the server may have done what it was asked. */
  status?: number;
}

/** The tablet has no server that it could ask. */
export class GalatBelumTersambung extends Error {
  override readonly name = 'GalatBelumTersambung';
  constructor() {
    super('Tablet ini belum tersambung ke pusat.');
  }
}

const REFUSAL_MS = 15_000;
const LONGEST_REFUSAL = 300;

let answers = 0;
/** So many answers have begun since the app started, whatever they said: whoever answers isn't silent. */
export const countAnswers = () => answers;

let unanswered: number | undefined;
/** Whether the last question came to nothing. There may be Wi-Fi all the same, but no internet behind it. */
export const isServerOutOfReach = () => unanswered === answers;

/** The one way to ask the central server. Fails only when the tablet's own database does. */
export async function askServer(question: ServerQuestion): Promise<ServerAnswer> {
  const answer = await downloadFromServer(question);
  if (answer.kind !== 'done') return answer;
  const reply = parse(new TextDecoder().decode(answer.data));
  return { ...answer, data: recordOf(reply).data, reply };
}

/** For photos and files: the answer's bytes as they came. */
export function downloadFromServer(question: ServerQuestion): Promise<ServerAnswer<Uint8Array<ArrayBuffer>>> {
  return takeFromServer(question, gabungPotongan);
}

/** The server has said yes, if without a word. A page for people, as public networks send it, isn't its answer. */
export function isYes(answer: ServerAnswer): answer is Done<unknown> {
  return answer.kind === 'done' && (answer.isEmpty || answer.reply !== undefined);
}

/** "Server menolak (400): …", for messages that name the server's answer whatever it was. */
export function serverRefusalText({ status, reply, text }: Refused): string {
  const said = textOf(reply.error) || textOf(reply.message) || text;
  const tidy = said.replace(/\s+/g, ' ').trim().slice(0, LONGEST_REFUSAL);
  return tidy ? `Server menolak (${status}): ${tidy}` : `Server returned ${status}`;
}

/**
 * For answers that may be too long to be held: the body is taken piece by piece, as it arrives. Where taking fails for
 * another reason than the connection, so does this.
 */
export async function takeFromServer<Data>(
  question: ServerQuestion,
  take: (pieces: AsyncIterable<Uint8Array<ArrayBuffer>>) => Promise<Data>,
): Promise<ServerAnswer<Data>> {
  const { path, method = 'GET', limitMs, lane, label = `${method} ${path.split('?')[0]}`, signal } = question;
  const { base, headers } = await senderOf(question.as ?? 'connected', question.read);
  if (!alamatServerDiizinkan(base)) return { kind: 'unreachable', error: new GalatBelumTersambung() };
  const emptied = question.withEmptiedCount ? await headerKosongKe(question.read) : {};

  let status: number | undefined;
  let isEmpty = true;
  let failure: unknown;
  const noting = async function* (pieces: AsyncIterable<Uint8Array<ArrayBuffer>>) {
    try {
      for await (const piece of pieces) {
        isEmpty &&= piece.length === 0;
        yield piece;
      }
    } catch (error) {
      failure = error;
      throw error;
    }
  };
  try {
    const { body, type } = bodyOf(question.body);
    const request = {
      method,
      headers: { ...type, ...headers, ...emptied, ...question.headers },
      body,
      signal,
    };
    const response = await ambilBerbatas(`${ALAMAT_SERVER_BAWAAN}${path}`, request, limitMs, { jalur: lane });
    status = response.status;
    answers += 1;
    if (!response.ok) return refusal(status, await refusalBody(response, label));
    question.onBegun?.();
    const { total, piece } = question.bodyMs ?? { total: limitMs, piece: limitMs };
    const limits = { chunkMs: piece, apa: `isi ${label}`, firstReadMs: total, totalMs: total };
    const data = await take(noting(potonganIsi(response, limits)));
    return { kind: 'done', status, data, reply: undefined, isEmpty };
  } catch (error) {
    if (status !== undefined && error !== failure) throw error;
    // Who gave up waiting knows nothing of the line.
    if (status === undefined && !signal?.aborted) unanswered = answers;
    return { kind: 'unreachable', error: inPlainWords(error), status };
  }
}

/** A browser names a lost connection in its own language: "Failed to fetch". */
function inPlainWords(error: unknown): Error {
  if (error instanceof Error && !(error instanceof TypeError)) return error;
  return new Error('Tidak bisa menghubungi server. Periksa koneksi internet lalu coba lagi.', {
    cause: error,
  });
}

async function senderOf(
  asker: Asker,
  read?: Query,
): Promise<{ base: string | undefined; headers: Record<string, string> }> {
  if (typeof asker === 'object') {
    return { base: asker.base, headers: asker.token ? { Authorization: `Bearer ${asker.token}` } : {} };
  }
  const stored = await readSettings(['server_url', 'device_token', 'sync_server_ready', 'mode'], read);
  const linked = stored.sync_server_ready === '1';
  const may = { connected: linked && stored.mode !== 'offline', linked, registered: true }[asker];
  return {
    base: may && stored.device_token ? stored.server_url : undefined,
    headers: { Authorization: `Bearer ${stored.device_token}`, ...headerVersiAplikasi() },
  };
}

function bodyOf(body: object | string | undefined): { body?: BodyInit; type?: Record<string, string> } {
  const asIs =
    body === undefined ||
    typeof body === 'string' ||
    body instanceof FormData ||
    body instanceof Blob ||
    ArrayBuffer.isView(body);
  if (asIs) return { body: body as BodyInit | undefined };
  return { body: JSON.stringify(body), type: { 'Content-Type': 'application/json' } };
}

/** A refusal stays one, also when its text breaks off. */
async function refusalBody(response: Response, label: string): Promise<string> {
  const limits = [REFUSAL_MS, `pesan galat ${label}`, undefined, REFUSAL_MS, REFUSAL_MS] as const;
  return bacaIsiBerbatas(response, ...limits).then(
    (bytes) => new TextDecoder().decode(bytes),
    (error: unknown) => messageOf(error),
  );
}

function refusal(status: number, text: string): Refused {
  const reply = recordOf(parse(text));
  return { kind: 'refused', status, message: textOf(reply.error), reply, text };
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
