/*
 * Runs print jobs from printDocuments down to fake printers and checks which bytes arrive, in what
 * pieces, when, and what a failure says. The clock is fake, so time passes only where a test or
 * `settled` moves it, and durations can be compared to the millisecond. Ids that start with "spp:"
 * take the classic link, the others BLE. Each test plugs in its own printers before it prints.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { concatBytes, encodeText, INIT } from '@/lib/escpos';
import { FakePrinter, plugInPrinters } from '#test/printer/fake-bluetooth';
import { sppConnection } from './classic-link';
import { enqueuePrint } from './print-queue';
import { disconnectPrinter, printDocuments } from './transport';

/**
 * 60 lines of 41 bytes and the INIT bytes make 2462, which is four chunks of 512 and one of 414.
 */
const long = concatBytes(INIT, encodeText(`${'x'.repeat(40)}\n`.repeat(60)));
const short = concatBytes(INIT, encodeText('Struk\n'));

beforeEach(() => {
  vi.useFakeTimers();
  sppConnection().lupakan();
});
afterEach(() => vi.useRealTimers());

// Each chunk of 512 is cut up by itself, so a link that carries 182 gets 182, 182 and 148 before
// the next chunk begins. Without a known size, a printer that confirms gets whole chunks and one
// that can't gets 20 bytes.
test.each([
  { carries: 512, tellsSize: true, confirms: false, sizes: [512, 512, 512, 512, 414] },
  { carries: 182, tellsSize: true, confirms: true, sizes: [182, 182, 148] },
  { carries: 512, tellsSize: false, confirms: true, sizes: [512, 512, 512, 512, 414] },
  { carries: 20, tellsSize: false, confirms: false, sizes: [20, 20, 20] },
])('a link that carries $carries bytes a write loses none', async ({ sizes, ...faults }) => {
  const printer = Object.assign(new FakePrinter(), faults);
  plugInPrinters({ kasir: printer });
  await settled(print('kasir', long));
  expect(printer.received).toEqual([...long]);
  // Compares only the first writes, as many as the case lists; the line above has already checked
  // the complete content.
  expect(printer.writes.slice(0, sizes.length).map(({ size }) => size)).toEqual(sizes);
  expect(printer.writes[0]!.confirmed).toBe(!faults.tellsSize && faults.confirms);
});

test('the printer gets time to breathe between its chunks, unless it needs none', async () => {
  const printer = new FakePrinter();
  plugInPrinters({ kasir: printer });
  await settled(print('kasir', long));
  // splice empties the record, so the second print below is measured alone.
  const times = printer.writes.splice(0).map(({ at }) => at);
  expect(times.map((at) => at - times[0]!)).toEqual([0, 20, 40, 60, 80]);
  await settled(print('kasir', long, 0));
  expect(new Set(printer.writes.map(({ at }) => at)).size).toBe(1);
});

test.each([
  ['off', { isOff: true }, 'Gagal menghubungkan printer: device unreachable'],
  ['silent', { isSilent: true }, 'Gagal menghubungkan printer: Koneksi ke printer timeout. '],
  ['no printer', { hasService: false }, 'Gagal menghubungkan printer: Perangkat terhubung, tapi channel BLE'],
  [
    'another kind',
    { hasCharacteristic: false },
    'Gagal menghubungkan printer: Perangkat terhubung, tapi channel',
  ],
  ['breaking off', { breaksAfter: 600 }, 'Gagal kirim data ke printer: link lost'],
])('a printer that is %s says so and lets the next one print', async (_state, faults, message) => {
  const [broken, fine] = [Object.assign(new FakePrinter(), faults), new FakePrinter()];
  plugInPrinters({ broken, fine });
  // The error is caught at once and kept as a value, because the promise may fail while the other
  // printer is still being awaited.
  const failure = settled(print('broken', long).catch((error: Error) => error));
  const start = Date.now();
  await settled(print('fine', short));
  // Printers have separate queues: even the silent one, which holds its own job until the time
  // limit, must not delay this one.
  expect(Date.now() - start).toBeLessThan(100);
  expect((await failure) as Error).toMatchObject({
    name: 'PrinterError',
    message: expect.stringContaining(message) as string,
  });
});

test('one printer prints one document after the other, also after a failure', async () => {
  const printer = new FakePrinter();
  plugInPrinters({ kasir: printer });
  printer.breaksAfter = 600;
  const first = print('kasir', long).catch(() => 'gagal');
  const second = print('kasir', short).catch(() => 'gagal');
  expect(await settled(Promise.all([first, second]))).toEqual(['gagal', 'gagal']);
  printer.isOff = false;
  // Drops what arrived before the break, so that the last check sees only the two new documents,
  // whole and in order.
  printer.received.length = 0;
  await settled(Promise.all([print('kasir', long), print('kasir', short)]));
  expect(printer.received).toEqual([...long, ...short]);
});

test('a job that names no printer has all of them to itself', async () => {
  const order: string[] = [];
  const job = (name: string, ms: number) => async () => {
    await new Promise((resolve) => setTimeout(resolve, ms));
    order.push(name);
  };
  await settled(
    Promise.all([
      enqueuePrint(job('slow', 100), 'a'),
      enqueuePrint(job('quick', 10), 'b'),
      enqueuePrint(job('all', 50)),
      enqueuePrint(job('next', 0), 'b'),
    ]),
  );
  // "b" is free after 10 ms, yet "next" waits: "all" was queued before it and can start only when
  // "slow" ends at 100 ms.
  expect(order).toEqual(['quick', 'slow', 'all', 'next']);
});

test('classic printers keep their link while it is in use, and wait for each other', async () => {
  const [kasir, bar] = [new FakePrinter(), new FakePrinter()];
  plugInPrinters({ 'spp:AA': kasir, 'spp:BB': bar });
  await settled(print('spp:AA', short));
  vi.advanceTimersByTime(10_000);
  await settled(print('spp:AA', long));
  expect(kasir.links).toEqual(['connected']);

  // The link is dropped only when the printer has had time for all that it was sent.
  const sent = Date.now();
  await settled(print('spp:BB', short));
  expect(kasir.links).toEqual(['connected', 'disconnected']);
  // At least 600 ms and one more for each byte sent, here 3062 ms, must lie between the two
  // printers.
  expect(bar.writes[0]!.at - sent).toBeGreaterThanOrEqual(600 + long.length);

  // The link belongs to the second printer by now, so letting go of the first must leave it alone.
  await settled(disconnectPrinter('spp:AA'));
  expect(bar.links).toEqual(['connected']);
  await settled(disconnectPrinter('spp:BB'));
  expect(bar.links).toEqual(['connected', 'disconnected']);
});

test('a classic printer that never answers ends after its limit', async () => {
  const printer = Object.assign(new FakePrinter(), { isSilent: true });
  plugInPrinters({ 'spp:AA': printer });
  const start = Date.now();
  const message = await settled(print('spp:AA', short).catch((error: Error) => error.message));
  expect(message).toBe(
    'Gagal menghubungkan printer SPP: Koneksi ke printer timeout. Pastikan printer menyala, tidak terhubung ke perangkat lain, lalu coba lagi.',
  );
  expect(Date.now() - start).toBe(6000);
});

/**
 * A `chunk_send` of 0 leaves out the pauses between chunks.
 */
function print(deviceId: string, bytes: Uint8Array<ArrayBuffer>, chunk_send = 1): Promise<void> {
  return printDocuments({ device_id: deviceId, chunk_send }, [bytes]);
}

/** Lets the clock run until the work is done. */
async function settled<T>(work: Promise<T>): Promise<T> {
  let isDone = false;
  const end = () => (isDone = true);
  // Both outcomes end the loop; a failure reaches the caller through the returned promise.
  work.then(end, end);
  // Steps of 1 ms let promise callbacks run in between, so new timers are set at the right moment.
  while (!isDone) await vi.advanceTimersByTimeAsync(1);
  return work;
}
