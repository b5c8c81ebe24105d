/** A time limit ran out. The message is shown as it stands. */
export class GalatBatasWaktu extends Error {
  override readonly name = 'GalatBatasWaktu';
  constructor(
    readonly ms: number,
    readonly apa: string,
  ) {
    const seconds = Math.round(ms / 1000);
    super(`Server tidak menjawab dalam ${seconds} detik (${apa}). Periksa koneksi internet lalu coba lagi.`);
  }
}

/** After this long a lost request no longer blocks its lane. */
export const BATAS_TUNGGU_DI_JALAN_MS = 300_000;
const BODY_TOTAL_MS = 600_000;
const JSON_FIRST_READ_MS = 120_000;

/** The requests under way, by the name of their lane. */
const lanes = new Map<string, { sejak: number }>();

export interface BoundedRequest {
  method?: string;
  headers?: Record<string, string>;
  body?: BodyInit;
  signal?: AbortSignal;
}

/** One request whose response must arrive in time. An error status is a response, not a failure. */
export async function ambilBerbatas(
  url: string,
  request: BoundedRequest,
  limitMs: number,
  { jalur }: { jalur?: string } = {},
): Promise<Response> {
  const own = new AbortController();
  const abort = () => own.abort(request.signal?.reason);
  // The listener stays after the response: the caller's abort must also end the reading of the body.
  if (request.signal?.aborted) abort();
  else request.signal?.addEventListener('abort', abort, { once: true });

  const sent = fetch(url, { ...request, signal: own.signal });
  if (jalur !== undefined) occupyLane(jalur, sent);
  const what = `${(request.method ?? 'GET').toUpperCase()} ${pathOf(url)}`;
  return denganBatasWaktu(sent, limitMs, what, () => own.abort());
}

/** Fails when the step takes longer. The step goes on unless the time-out action ends it. */
export function denganBatasWaktu<T>(
  step: Promise<T>,
  limitMs: number,
  apa: string,
  onTimeout?: () => void,
): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      reject(new GalatBatasWaktu(limitMs, apa));
      onTimeout?.();
    }, limitMs);
    step.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}

export async function bacaIsiBerbatas(
  response: Response,
  chunkMs: number,
  apa: string,
  onTimeout?: () => void,
  firstReadMs = chunkMs,
  totalMs = BODY_TOTAL_MS,
): Promise<Uint8Array<ArrayBuffer>> {
  return gabungPotongan(potonganIsi(response, { chunkMs, apa, onTimeout, firstReadMs, totalMs }));
}

export async function gabungPotongan(
  pieces: AsyncIterable<Uint8Array<ArrayBuffer>>,
): Promise<Uint8Array<ArrayBuffer>> {
  const all: Uint8Array<ArrayBuffer>[] = [];
  for await (const piece of pieces) all.push(piece);
  return new Uint8Array(await new Blob(all).arrayBuffer());
}

interface BodyLimits {
  chunkMs: number;
  apa: string;
  onTimeout?: () => void;
  /** For all of it, where it can't be had in pieces. */
  firstReadMs: number;
  totalMs: number;
}

/** A fast line brings megabytes at once, and whoever takes them in one go keeps the counter waiting. */
const PIECE_BYTES = 100_000;

/** Reads into the same place again and again, where the browser can. */
function readerOf(body: ReadableStream<Uint8Array<ArrayBuffer>>) {
  let place = new ArrayBuffer(PIECE_BYTES);
  try {
    const reader = body.getReader({ mode: 'byob' });
    return {
      cancel: () => reader.cancel(),
      async read() {
        const read = await reader.read(new Uint8Array(place));
        if (read.value) place = read.value.buffer;
        return read;
      },
    };
  } catch {
    return body.getReader();
  }
}

/**
 * The body as it arrives, in pieces with memory of their own. What its reader does between two pieces doesn't count
 * against the limits.
 */
export async function* potonganIsi(
  response: Response,
  { chunkMs, apa, onTimeout, firstReadMs, totalMs }: BodyLimits,
): AsyncGenerator<Uint8Array<ArrayBuffer>> {
  if (!response.body) {
    yield new Uint8Array(await denganBatasWaktu(response.arrayBuffer(), firstReadMs, apa, onTimeout));
    return;
  }
  const reader = readerOf(response.body);
  const cancel = () => void reader.cancel().catch(() => undefined);
  const giveUp = () => {
    onTimeout?.();
    cancel();
  };
  let left = totalMs;
  let isDone = false;
  try {
    while (!isDone) {
      const asked = jamMonoton();
      const limit = Math.min(chunkMs, left);
      const read = await denganBatasWaktu(reader.read(), limit, apa, giveUp).catch((error: unknown) => {
        throw error instanceof GalatBatasWaktu && left < chunkMs ? new GalatBatasWaktu(totalMs, apa) : error;
      });
      left = Math.max(0, left - (jamMonoton() - asked));
      isDone = read.done;
      const { value = new Uint8Array() } = read;
      for (let start = 0; start < value.length; start += PIECE_BYTES) {
        yield value.slice(start, start + PIECE_BYTES);
      }
    }
  } finally {
    // Whoever reads may have had enough.
    if (!isDone) cancel();
  }
}

/** The app asks through `askServer`: what a public network answers may be a page. */
export async function bacaJsonBerbatas(
  response: Response,
  chunkMs: number,
  apa: string,
  onTimeout?: () => void,
  firstReadMs = JSON_FIRST_READ_MS,
  totalMs = BODY_TOTAL_MS,
): Promise<unknown> {
  const bytes = await bacaIsiBerbatas(response, chunkMs, apa, onTimeout, firstReadMs, totalMs);
  return JSON.parse(new TextDecoder().decode(bytes));
}

/** Whether a request of this lane is under way. Callers ask first: a lane refuses nothing by itself. */
export function masihDiJalan(jalur: string, kini = jamMonoton()): boolean {
  const lane = lanes.get(jalur);
  if (!lane) return false;
  if (kini - lane.sejak <= BATAS_TUNGGU_DI_JALAN_MS) return true;
  lanes.delete(jalur);
  return false;
}

/** Only tests need it: a lane ends with its answer, or after a while. */
export function lupakanSemuaDiJalan(): void {
  lanes.clear();
}

/** Unlike the wall clock, nobody can set it back. */
export function jamMonoton(): number {
  return globalThis.performance?.now() ?? Date.now();
}

function occupyLane(jalur: string, sent: Promise<Response>): void {
  const lane = { sejak: jamMonoton() };
  lanes.set(jalur, lane);
  // A newer request of the lane keeps its own record.
  const leave = () => {
    if (lanes.get(jalur) === lane) lanes.delete(jalur);
  };
  sent.then(leave, leave);
}

function pathOf(url: string): string {
  return url.replace(/^[a-z]+:\/\/[^/?]*/i, '').split('?')[0]!;
}
