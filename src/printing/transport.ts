import type { Tables } from '@/db/rows';
import { technicalTextOf } from '@/lib/message-of';
import { bluetooth } from '@/platform/bluetooth';
import { NO_BROWSER_BLUETOOTH } from '@/platform/bluetooth-browser';
import { answerWithin } from './answer-within';
import { sppConnection } from './classic-link';
import { enqueuePrint } from './print-queue';
import {
  BLE_PRINTER_CHARACTERISTIC_UUID,
  BLE_PRINTER_SERVICE_UUID,
  expandBleUuid,
  isSppDeviceId,
  sppAddressOf,
} from './printer-device';

const BLE_CHUNK_BYTES = 512;
const BLE_CHUNK_PAUSE_MS = 20;
/** What every link carries. */
const SMALLEST_WRITE_BYTES = 20;
const BLE_CONNECT_TIMEOUT_MS = 10_000;
const BLE_WRITE_TIMEOUT_MS = 5000;

const NO_SPP =
  'Plugin Bluetooth Classic (SPP) belum tersedia di build aplikasi ini. Jalankan sync/build ulang Android.';
const NO_SERVICE =
  'Perangkat terhubung, tapi service printer BLE FFE0 tidak ditemukan. Biasanya ini berarti device menggunakan Bluetooth Classic (SPP), bukan BLE.';
const NO_CHARACTERISTIC = 'Service FFE0 ditemukan, tetapi characteristic FFE1 tidak ada pada perangkat ini.';

type PrinterConfig = Pick<Tables['printer_configs'], 'device_id' | 'chunk_send'>;

/** Why nothing came out of a printer, in the words to show. */
export class PrinterError extends Error {
  override readonly name = 'PrinterError';
}

/** Prints the documents one after another, with nothing between them. */
export function printDocuments(
  printer: PrinterConfig,
  documents: readonly Uint8Array<ArrayBuffer>[],
): Promise<void> {
  return printWhenReady(printer, (write) => write(documents));
}

/** For what is settled only once the printer is there: whoever prints next sees all that the job has done. */
export function printWhenReady<Result>(
  printer: PrinterConfig,
  job: (write: (documents: readonly Uint8Array<ArrayBuffer>[]) => Promise<void>) => Promise<Result>,
): Promise<Result> {
  return enqueuePrint(async () => {
    await connectPrinter(printer.device_id);
    return job(async (documents) => {
      for (const bytes of documents) await writeToPrinter(printer.device_id, bytes, printer);
    });
  }, printer.device_id);
}

/** Makes the printer ready to be written to. Belongs into a job of the print queue, as writing does. */
export async function connectPrinter(deviceId: string): Promise<void> {
  refuseMissing(deviceId);
  if (isSppDeviceId(deviceId)) {
    await sppConnection().sambung(sppAddressOf(deviceId)).catch(failWith('Gagal menghubungkan printer SPP'));
    return;
  }
  try {
    await answerWithin(BLE_CONNECT_TIMEOUT_MS, bluetooth.le.connect(deviceId));
    await findChannel(deviceId);
  } catch (error) {
    await dropBle(deviceId);
    failWith('Gagal menghubungkan printer')(error);
  }
}

export async function writeToPrinter(
  deviceId: string,
  bytes: Uint8Array<ArrayBuffer>,
  config?: Pick<PrinterConfig, 'chunk_send'> | null,
): Promise<void> {
  refuseMissing(deviceId);
  if (isSppDeviceId(deviceId)) {
    await sppConnection()
      .tulis(sppAddressOf(deviceId), bytes)
      .catch(failWith('Gagal kirim data ke printer SPP'));
    return;
  }
  try {
    await writeInChunks(deviceId, bytes, config?.chunk_send !== 0);
  } catch (error) {
    failWith('Gagal kirim data ke printer')(error);
  }
}

/** Lets go of this printer when it has done what it was asked. Never fails. */
export async function disconnectPrinter(deviceId: string): Promise<void> {
  await enqueuePrint(
    () => (isSppDeviceId(deviceId) ? sppConnection().lepas(sppAddressOf(deviceId)) : dropBle(deviceId)),
    deviceId,
  );
}

/** What a failure of the platform means for the person at the counter. */
export function explainBluetoothError(message: string): string {
  const text = message.toLowerCase();
  return EXPLANATIONS.find(([words]) => words.some((word) => text.includes(word)))?.[1] ?? message;
}

const EXPLANATIONS: readonly [readonly string[], string][] = [
  [
    ['permission', 'bluetooth_scan', 'bluetooth_connect'],
    'Izin Bluetooth belum lengkap. Buka Pengaturan aplikasi lalu izinkan Nearby devices/Bluetooth.',
  ],
  [
    ['133', 'gatt error'],
    'Koneksi Bluetooth gagal (GATT 133). Coba matikan-nyalakan Bluetooth tablet, dekatkan printer, lalu scan ulang.',
  ],
  [
    ['not found', 'service', 'characteristic'],
    'Perangkat terhubung, tapi channel BLE printer tidak ditemukan (FFE0/FFE1). Kemungkinan ini printer Bluetooth Classic (SPP), bukan BLE.',
  ],
  [
    ['timeout'],
    'Koneksi ke printer timeout. Pastikan printer menyala, tidak terhubung ke perangkat lain, lalu coba lagi.',
  ],
];

/**
 * What one write can't carry is lost without a word. Where the platform doesn't tell how much that is, the
 * printer confirms each write, and one that can't gets what every link carries.
 */
async function writeInChunks(id: string, bytes: Uint8Array<ArrayBuffer>, pauses: boolean): Promise<void> {
  const channel = await findChannel(id);
  const size = await answerWithin(BLE_WRITE_TIMEOUT_MS, bluetooth.le.writeSize(id));
  const confirmed = size === null && channel.confirms;
  const step = Math.min(BLE_CHUNK_BYTES, size ?? (confirmed ? BLE_CHUNK_BYTES : SMALLEST_WRITE_BYTES));
  const target = { id, service: channel.service, characteristic: channel.uuid };
  for (let start = 0; start < bytes.length; start += BLE_CHUNK_BYTES) {
    if (start > 0 && pauses) await new Promise((resolve) => setTimeout(resolve, BLE_CHUNK_PAUSE_MS));
    const chunk = bytes.slice(start, start + BLE_CHUNK_BYTES);
    for (let at = 0; at < chunk.length; at += step) {
      const written = bluetooth.le.write(target, chunk.slice(at, at + step), confirmed);
      await answerWithin(BLE_WRITE_TIMEOUT_MS, written, () => dropBle(id));
    }
  }
}

/** Where the printer takes its data, under the names that the platform gave. */
async function findChannel(id: string) {
  const services = await answerWithin(BLE_WRITE_TIMEOUT_MS, bluetooth.le.services(id), () => dropBle(id));
  const service = services.find(({ uuid }) => expandBleUuid(uuid) === BLE_PRINTER_SERVICE_UUID);
  if (!service) throw new Error(NO_SERVICE);
  const channel = service.characteristics.find(
    ({ uuid }) => expandBleUuid(uuid) === BLE_PRINTER_CHARACTERISTIC_UUID,
  );
  if (!channel) throw new Error(NO_CHARACTERISTIC);
  return { ...channel, service: service.uuid };
}

async function dropBle(id: string): Promise<void> {
  await answerWithin(BLE_WRITE_TIMEOUT_MS, bluetooth.le.disconnect(id)).catch(() => undefined);
}

function refuseMissing(deviceId: string): void {
  const { inBrowser, classic, le } = bluetooth;
  if (isSppDeviceId(deviceId) ? classic.tersedia : le.tersedia) return;
  throw new PrinterError(inBrowser ? NO_BROWSER_BLUETOOTH : NO_SPP);
}

function failWith(what: string): (error: unknown) => never {
  return (error) => {
    throw new PrinterError(`${what}: ${explainBluetoothError(technicalTextOf(error))}`, { cause: error });
  };
}
