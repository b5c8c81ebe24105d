import { groupBy } from '@/lib/group-by';
import { technicalTextOf } from '@/lib/message-of';
import { bluetooth, type LeDevice } from '@/platform/bluetooth';
import { NO_BROWSER_BLUETOOTH } from '@/platform/bluetooth-browser';
import { BLE_PRINTER_SERVICE_UUID, expandBleUuid, sppDeviceId } from './printer-device';
import { PrinterError } from './transport';

const SCAN_MS = 5000;
const BLE_SERVICE_SHORT_ID = 'ffe0';
const PRINTER_NAME_KEYWORDS =
  'printer pos thermal xprinter xp- tm- epson rongta sunmi 58mm 80mm mpt zj- pt-'.split(' ');
const GENERIC_DEVICE_NAMES = ['unknown', 'n/a', 'na', 'null', 'device'];
const NO_PERMISSION = 'Izin Bluetooth belum diberikan. Buka Pengaturan → Izin Aplikasi.';

export interface ScannedPrinter {
  deviceId: string;
  name: string | null;
  /** The strongest signal heard, in dBm. */
  rssi: number | null;
  uuids: string[];
  isLikelyPrinter: boolean;
  source: 'scan';
  transport: 'ble' | 'spp';
}

/** Whatever could be a printer, the likeliest first. In a browser: the one that was chosen, and the paired. */
export async function scanPrinters(durationMs = SCAN_MS): Promise<ScannedPrinter[]> {
  const heard = await scanLe(durationMs);
  return joined([...heard, ...(await listPairedSppPrinters().catch(() => []))]);
}

/** How this device finds printers: by looking around itself, or by the lists that its browser shows. */
export function printerSearch() {
  const { inBrowser, le, classic } = bluetooth;
  const isMissing = inBrowser && !le.tersedia && !classic.tersedia;
  return {
    inBrowser,
    ble: le.tersedia,
    classic: classic.tersedia,
    /** Why none can be found here, and what to do. */
    refusal: isMissing ? NO_BROWSER_BLUETOOTH : null,
  };
}

/** For browsers: lets a person choose a paired printer. Null when none was chosen. */
export async function choosePairedPrinter(): Promise<ScannedPrinter | null> {
  const isChosen = await bluetooth.classic.choose?.();
  return isChosen ? ((await listPairedSppPrinters())[0] ?? null) : null;
}

/** Printers paired in the settings of the tablet or computer. */
export async function listPairedSppPrinters(): Promise<ScannedPrinter[]> {
  const { classic } = bluetooth;
  if (!classic.tersedia || !(await classic.isOn().catch(() => false))) return [];
  const printers = (await classic.paired())
    .filter(({ id }) => id)
    .map<ScannedPrinter>(({ id, name, deviceClass }) => ({
      deviceId: sppDeviceId(id),
      name: cleanDeviceName(name),
      rssi: null,
      uuids: [],
      // The browser lists a port only after somebody has chosen it for printing.
      isLikelyPrinter: bluetooth.inBrowser || looksLikePrinterName(name) || isImagingDeviceClass(deviceClass),
      source: 'scan',
      transport: 'spp',
    }));
  return printers.toSorted(
    (a, b) =>
      Number(b.isLikelyPrinter) - Number(a.isLikelyPrinter) || (a.name ?? '').localeCompare(b.name ?? ''),
  );
}

async function scanLe(durationMs: number): Promise<ScannedPrinter[]> {
  const { inBrowser, le } = bluetooth;
  if (!le.tersedia) return [];
  const heard: ScannedPrinter[] = [];
  try {
    await le.scan(BLE_PRINTER_SERVICE_UUID, durationMs, (device) => {
      heard.push(candidate(device, inBrowser));
    });
  } catch (error) {
    const text = technicalTextOf(error);
    throw new PrinterError(/permission/i.test(text) ? NO_PERMISSION : `Scan gagal: ${text}`, {
      cause: error,
    });
  }
  return joined(heard)
    .filter(({ name, isLikelyPrinter }) => isLikelyPrinter || !isGenericDeviceName(name))
    .toSorted(
      (a, b) => Number(b.isLikelyPrinter) - Number(a.isLikelyPrinter) || (b.rssi ?? -999) - (a.rssi ?? -999),
    );
}

function candidate({ id, name, rssi, uuids }: LeDevice, isChosen: boolean): ScannedPrinter {
  const services = uuids.map(expandBleUuid);
  return {
    deviceId: id,
    name: cleanDeviceName(name),
    rssi,
    uuids: services,
    isLikelyPrinter: isChosen || isLikelyPrinter(name, services),
    source: 'scan',
    transport: 'ble',
  };
}

/** One entry a device, however often it was heard, in the order of first sight. */
function joined(printers: readonly ScannedPrinter[]): ScannedPrinter[] {
  return [...groupBy(printers, ({ deviceId }) => deviceId).values()].map((same) => {
    const signals = same.flatMap(({ rssi }) => rssi ?? []);
    return {
      ...same.at(-1)!,
      name: same.find(({ name }) => name)?.name ?? null,
      rssi: signals.length > 0 ? Math.max(...signals) : null,
      uuids: [...new Set(same.flatMap(({ uuids }) => uuids))],
      isLikelyPrinter: same.some((printer) => printer.isLikelyPrinter),
    };
  });
}

function isLikelyPrinter(name: string | null, uuids: readonly string[]): boolean {
  return looksLikePrinterName(name) || uuids.some((uuid) => uuid.includes(BLE_SERVICE_SHORT_ID));
}

export function looksLikePrinterName(name: string | null): boolean {
  const lower = name?.toLowerCase() ?? '';
  return PRINTER_NAME_KEYWORDS.some((word) => lower.includes(word));
}

export function isGenericDeviceName(name: string | null): boolean {
  const lower = name?.trim().toLowerCase() ?? '';
  return !lower || GENERIC_DEVICE_NAMES.some((word) => lower === word || lower.startsWith(`${word} `));
}

/** Printers and cameras, by the class that every Bluetooth device tells. */
export function isImagingDeviceClass(deviceClass: number | null): boolean {
  return deviceClass !== null && (deviceClass & 0x1f00) === 0x0600;
}

function cleanDeviceName(name: string | null): string | null {
  return name?.trim() || null;
}
