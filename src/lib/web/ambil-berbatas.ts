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
  if (!response.body) {
    return new Uint8Array(await denganBatasWaktu(response.arrayBuffer(), firstReadMs, apa, onTimeout));
  }
  const chunks = await readStreamWithDeadline(response.body, chunkMs, apa, onTimeout, totalMs);
  return new Uint8Array(await new Blob(chunks).arrayBuffer());
}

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

async function readStreamWithDeadline(
  stream: ReadableStream<Uint8Array<ArrayBuffer>>,
  chunkMs: number,
  apa: string,
  onTimeout: (() => void) | undefined,
  totalMs: number,
): Promise<Uint8Array<ArrayBuffer>[]> {
  const start = jamMonoton();
  const reader = stream.getReader();
  const cancel = () => {
    onTimeout?.();
    reader.cancel().catch(() => undefined);
  };
  const chunks: Uint8Array<ArrayBuffer>[] = [];
  for (;;) {
    const left = totalMs - (jamMonoton() - start);
    if (left <= 0) {
      cancel();
      throw new GalatBatasWaktu(totalMs, apa);
    }
    try {
      const { done, value } = await denganBatasWaktu(reader.read(), Math.min(chunkMs, left), apa, cancel);
      if (done) return chunks;
      if (value.length > 0) chunks.push(value);
    } catch (error) {
      const totalRanOut = error instanceof GalatBatasWaktu && left < chunkMs;
      throw totalRanOut ? new GalatBatasWaktu(totalMs, apa) : error;
    }
  }
}
