import { bluetooth } from '@/platform/bluetooth';
import { answerWithin } from './answer-within';

const SPP_SETTLE_MS = 300;
const SPP_RECONNECT_PAUSE_MS = 500;
/** Whoever refuses at once may accept a moment later; whoever lets one wait won't. */
const SPP_QUICK_FAIL_MS = 1500;
const SPP_REUSE_WINDOW_MS = 20_000;
const SPP_CONNECT_TIMEOUT_MS = 6000;
const SPP_PLUGIN_RETRY_PAUSE_MS = 400;
const SPP_WRITE_TIMEOUT_MS = 30_000;
const SPP_ANSWER_TIMEOUT_MS = 5000;

export interface SppPort {
  terhubung: () => Promise<boolean>;
  sambung: (address: string) => Promise<void>;
  putus: () => Promise<void>;
  tulis: (bytes: Uint8Array<ArrayBuffer>) => Promise<void>;
}

export interface SppClock {
  kini: () => number;
  tunggu: (ms: number) => Promise<void>;
}

export type SppConnection = ReturnType<typeof createSppConnectionManager>;

/** The link broke while the printer was still taking data. */
export class SambunganPutus extends Error {
  override readonly name = 'SambunganPutus';
  constructor() {
    super('Sambungan ke printer terputus saat mencetak. Periksa printer lalu cetak ulang.');
  }
}

const systemClock: SppClock = {
  kini: () => Date.now(),
  tunggu: (ms) => new Promise((resolve) => setTimeout(resolve, ms)),
};

/**
 * Keeps the one serial link from job to job, since connecting takes seconds. Its callers take turns in the
 * print queue.
 */
export function createSppConnectionManager(port: SppPort, clock: SppClock = systemClock) {
  let current: string | null = null;
  /** Until then the printer is still taking what was written; dropping the link would cut it off. */
  let busyUntil = 0;
  let lastUse = 0;

  const isUp = () => port.terhubung().catch(() => false);
  const drop = () => port.putus().catch(() => undefined);
  const lupakan = () => {
    current = null;
    busyUntil = 0;
    lastUse = 0;
  };

  async function sambung(address: string): Promise<void> {
    const isFresh = clock.kini() - lastUse <= SPP_REUSE_WINDOW_MS;
    if (address === current && isFresh && (await isUp())) return;
    const rest = busyUntil - clock.kini();
    if (current && rest > 0) await clock.tunggu(rest);
    if (current || (await isUp())) {
      await drop();
      await clock.tunggu(SPP_RECONNECT_PAUSE_MS);
    }
    current = null;
    busyUntil = 0;
    const start = clock.kini();
    try {
      await port.sambung(address);
    } catch (error) {
      if (clock.kini() - start > SPP_QUICK_FAIL_MS) throw error;
      await drop();
      await clock.tunggu(SPP_RECONNECT_PAUSE_MS);
      await port.sambung(address);
    }
    await clock.tunggu(SPP_SETTLE_MS);
    current = address;
    lastUse = clock.kini();
  }

  async function tulis(address: string, bytes: Uint8Array<ArrayBuffer>): Promise<void> {
    await sambung(address);
    await port.tulis(bytes);
    lastUse = clock.kini();
    busyUntil = Math.max(busyUntil, lastUse) + sppWriteBusyMs(bytes.length);
    if (await isUp()) return;
    current = null;
    busyUntil = 0;
    throw new SambunganPutus();
  }

  /** Leaves the link alone when it belongs to another printer. */
  async function lepas(address: string): Promise<void> {
    if (address !== current) return;
    await drop();
    lupakan();
  }

  return { sambung, tulis, lepas, lupakan };
}

/** How long a printer goes on printing after it was sent so many bytes. */
export function sppWriteBusyMs(bytes: number): number {
  return Math.min(20_000, 600 + Math.ceil(bytes > 0 && Number.isFinite(bytes) ? bytes : 0));
}

let sppManager: SppConnection | undefined;

export function sppConnection(): SppConnection {
  sppManager ??= createSppConnectionManager(devicePort);
  return sppManager;
}

const devicePort: SppPort = {
  terhubung: () => answerWithin(SPP_ANSWER_TIMEOUT_MS, bluetooth.classic.isConnected()),
  async sambung(address) {
    const { classic } = bluetooth;
    const isOn = await answerWithin(SPP_ANSWER_TIMEOUT_MS, classic.isOn()).catch(() => false);
    // Asks the person, who may take their time.
    if (!isOn) await answerWithin(SPP_WRITE_TIMEOUT_MS, classic.switchOn());
    const start = Date.now();
    try {
      await connectSppWithTimeout(address, false);
    } catch (error) {
      if (Date.now() - start > SPP_QUICK_FAIL_MS) throw error;
      await dropQuietly();
      await systemClock.tunggu(SPP_PLUGIN_RETRY_PAUSE_MS);
      await connectSppWithTimeout(address, true);
    }
  },
  putus: dropQuietly,
  tulis: (bytes) => answerWithin(SPP_WRITE_TIMEOUT_MS, bluetooth.classic.write(bytes), dropQuietly),
};

async function connectSppWithTimeout(address: string, secure: boolean): Promise<void> {
  try {
    await answerWithin(SPP_CONNECT_TIMEOUT_MS, bluetooth.classic.connect(address, secure));
  } catch (error) {
    await dropQuietly();
    throw error;
  }
}

async function dropQuietly(): Promise<void> {
  await answerWithin(SPP_ANSWER_TIMEOUT_MS, bluetooth.classic.disconnect()).catch(() => undefined);
}
