/*
 * Tries the bounded requests and body readers against a central test server shared by the whole
 * file, and against responses built here. It covers time limits, callers that give up, lanes that
 * stay busy while a request is under way, and bodies that stall, break off or arrive in one go.
 * Where a limit is not the subject, AMPLE_MS keeps it from interfering.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { startCentralServer, type CentralServer } from '#test/central-server/server';
import {
  ambilBerbatas,
  bacaIsiBerbatas,
  bacaJsonBerbatas,
  BATAS_TUNGGU_DI_JALAN_MS,
  GalatBatasWaktu,
  jamMonoton,
  masihDiJalan,
  potonganIsi,
} from './ambil-berbatas';

const VERSION = '/api/v1/mobile/versi-terbaru';
/** More than any machine needs. */
const AMPLE_MS = 60_000;

let server: CentralServer;
beforeAll(async () => {
  server = await startCentralServer();
});
afterAll(() => server.close());

describe('a request', () => {
  test('gives the response, also a refusal, and its body', async () => {
    const found = await ambilBerbatas(server.url + VERSION, {}, AMPLE_MS);
    expect(await bacaJsonBerbatas(found, AMPLE_MS, 'versi')).toEqual(server.business.latestVersion);
    expect((await ambilBerbatas(`${server.url}/tidak-ada`, {}, AMPLE_MS)).status).toBe(404);
  });

  test('to a silent server ends at its limit, and frees its lane', async () => {
    void server.disturb('/diam', 'silent');
    // The message counts in whole seconds, so 60 ms reads as 0, and it names the path without its
    // query.
    const asked = ambilBerbatas(`${server.url}/diam?rahasia=1`, {}, 60, { jalur: 'versi' });
    expect(masihDiJalan('versi')).toBe(true);
    await expect(asked).rejects.toThrow(
      'Server tidak menjawab dalam 0 detik (GET /diam). Periksa koneksi internet lalu coba lagi.',
    );
    // Polled, since the lane may be freed a moment after the rejection arrives.
    await expect.poll(() => masihDiJalan('versi')).toBe(false);
  });

  test('ends when its caller gives up, before or after the response', async () => {
    await expect(
      ambilBerbatas(server.url + VERSION, { signal: AbortSignal.abort() }, AMPLE_MS),
    ).rejects.toThrow(/abort/i);
    const caller = new AbortController();
    // The caller's signal still counts once the response is there: aborting now makes the reading
    // of the body fail.
    const response = await ambilBerbatas(server.url + VERSION, { signal: caller.signal }, AMPLE_MS);
    caller.abort();
    await expect(bacaJsonBerbatas(response, AMPLE_MS, 'versi')).rejects.toThrow(/abort/i);
  });

  test('of a lane is not forgotten when an older one ends, but is after five minutes', async () => {
    const ask = (path: string, caller: AbortController) => {
      void server.disturb(path, 'silent');
      const request = { signal: caller.signal };
      // The rejection is swallowed so that awaiting an aborted request merely waits for its end.
      return ambilBerbatas(server.url + path, request, AMPLE_MS, { jalur: 'dua' }).catch(() => undefined);
    };
    const callers = [new AbortController(), new AbortController()] as const;
    const older = ask('/lama', callers[0]);
    const newer = ask('/baru', callers[1]);
    callers[0].abort();
    await older;
    expect(masihDiJalan('dua')).toBe(true);
    // The second argument serves as the present time, so five minutes pass without waiting. The
    // newer request is still open here; only its age makes the lane free.
    expect(masihDiJalan('dua', jamMonoton() + BATAS_TUNGGU_DI_JALAN_MS + 1)).toBe(false);
    callers[1].abort();
    await newer;
  });
});

// The last column is the limit that the error must name. Bytes 1000 ms apart break the chunk limit
// of 40; bytes every 20 ms satisfy a chunk limit of 100 but run into the total of 130; a total of
// 50 ends the wait before a chunk limit of 200 can.
test.each([
  ['stalls', 1000, { chunk: 40, total: 500 }, 40],
  ['drips on for too long', 20, { chunk: 100, total: 130 }, 130],
  ['is cut in a last window shorter than a chunk may take', 1000, { chunk: 200, total: 50 }, 50],
])('a body that %s is cut off', async (_case, everyMs, limits, named) => {
  const onTimeout = vi.fn<() => void>();
  const read = bacaIsiBerbatas(drip(everyMs), limits.chunk, 'isi tarikan', onTimeout, 100, limits.total);
  await expect(read).rejects.toMatchObject({ name: GalatBatasWaktu.name, ms: named, apa: 'isi tarikan' });
  expect(onTimeout).toHaveBeenCalledOnce();
});

test('a body that breaks off is a failure, never half an answer', async () => {
  void server.disturb(VERSION, 'cut off');
  const response = await ambilBerbatas(server.url + VERSION, {}, AMPLE_MS);
  await expect(bacaJsonBerbatas(response, AMPLE_MS, 'versi')).rejects.toThrow();
});

test.each([undefined, 'bytes'] as const)(
  'a body that comes in one go is given out in small pieces that can be handed over (%s)',
  async (type) => {
    // The pattern repeats every 251 bytes, out of step with round piece sizes, so a swapped or
    // repeated piece would show in the comparison.
    const body = Uint8Array.from({ length: 250_000 }, (_, at) => at % 251);
    const source = {
      start(stream: ReadableStreamDefaultController | ReadableByteStreamController) {
        // Enqueuing on a byte stream takes the buffer away from its owner; the copy keeps body
        // intact for the comparison.
        stream.enqueue(body.slice());
        stream.close();
      },
    };
    const response = new Response(new ReadableStream({ ...source, type } as UnderlyingDefaultSource));
    const limits = { chunkMs: AMPLE_MS, apa: 'isi', firstReadMs: AMPLE_MS, totalMs: AMPLE_MS };
    const pieces: Uint8Array[] = [];
    for await (const piece of potonganIsi(response, limits)) pieces.push(piece);
    expect(Buffer.concat(pieces).equals(body)).toBe(true);
    // Measures the buffer behind each piece, not the piece: a small view would still drag all
    // 250,000 bytes along when handed over.
    expect(Math.max(...pieces.map(({ buffer }) => buffer.byteLength))).toBeLessThanOrEqual(100_000);
  },
);

/** A response whose body sends a byte at every interval and never ends. */
function drip(everyMs: number): Response {
  let timer: ReturnType<typeof setInterval>;
  return new Response(
    new ReadableStream<Uint8Array>({
      start: (stream) => {
        timer = setInterval(() => stream.enqueue(new Uint8Array(1)), everyMs);
      },
      // Without this the interval would go on after the reader has given up, enqueuing into a
      // closed stream.
      cancel: () => clearInterval(timer),
    }),
  );
}
