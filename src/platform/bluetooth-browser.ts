import { GalatTidakTersedia } from './availability';
import type { Bluetooth, BluetoothClassic, BluetoothLe, LeService } from './bluetooth';

export const NO_BROWSER_BLUETOOTH =
  'Bluetooth tidak tersedia di browser. Pakai Chrome atau Edge di komputer, atau aplikasi Sorvena di tablet.';
const CHOOSE_AGAIN =
  'Browser melupakan printer setiap kali halaman dimuat ulang. Pilih lagi printernya di daftar browser.';
const SWITCHED_OFF = 'Bluetooth di perangkat ini mati. Nyalakan Bluetooth, lalu coba lagi.';
const OUT_OF_REACH =
  'Printer tidak terjangkau. Pastikan printer menyala, dekat, dan tidak dipakai perangkat lain, lalu coba lagi.';
const NEEDS_TAP = 'Daftar printer belum terbuka. Ketuk tombolnya sekali lagi.';
const SERIAL_PORT_ID = 'BROWSER';
/** Whoever prints waits for no printer longer than that. */
const HEARING_MS = 10_000;
/** Over Bluetooth it means nothing, but the browser asks for one. */
const BAUD_RATE = 9600;

interface WebCharacteristic {
  uuid: string;
  properties: { write: boolean };
  writeValueWithResponse: (data: Uint8Array<ArrayBuffer>) => Promise<void>;
  writeValueWithoutResponse: (data: Uint8Array<ArrayBuffer>) => Promise<void>;
}

interface WebService {
  uuid: string;
  getCharacteristics: () => Promise<WebCharacteristic[]>;
}

interface WebDevice extends EventTarget {
  id: string;
  name?: string;
  /** Only in browsers that list devices. */
  watchAdvertisements?: (options: { signal: AbortSignal }) => Promise<void>;
  gatt: {
    connected: boolean;
    connect: () => Promise<unknown>;
    disconnect: () => void;
    getPrimaryServices: () => Promise<WebService[]>;
  };
}

interface WebBluetooth {
  getAvailability: () => Promise<boolean>;
  requestDevice: (options: object) => Promise<WebDevice>;
  /** What people have chosen here before. Most browsers forget it with each page. */
  getDevices?: () => Promise<WebDevice[]>;
}

interface WebPort {
  writable: WritableStream<Uint8Array> | null;
  /** Older browsers don't tell. */
  connected?: boolean;
  open: (options: object) => Promise<void>;
  close: () => Promise<void>;
  forget: () => Promise<void>;
}

interface WebSerial {
  getPorts: () => Promise<WebPort[]>;
  requestPort: () => Promise<WebPort>;
}

const web = globalThis.navigator as { bluetooth?: WebBluetooth; serial?: WebSerial } | undefined;
const chosen = new Map<string, WebDevice>();
/** A device's characteristics hold only as long as its link. */
const characteristics = new Map<string, WebCharacteristic[]>();

const le: BluetoothLe = {
  tersedia: Boolean(web?.bluetooth),
  async scan(service, _durationMs, onHeard) {
    const device = await askForDevice(service);
    if (!device) return;
    chosen.set(device.id, device);
    onHeard({ id: device.id, name: device.name ?? null, rssi: null, uuids: [] });
  },
  async isKnown(id) {
    await recallListed();
    return chosen.has(id);
  },
  async chooseAgain({ id, name }, service) {
    const device = await askForDevice(service, name);
    if (!device) return null;
    // After a restart the browser may call it otherwise.
    chosen.set(id, device).set(device.id, device);
    return device.id;
  },
  forget: (id) => void chosen.delete(id),
  async connect(id) {
    await recallListed();
    const device = deviceOf(id);
    if (device.gatt.connected) return;
    characteristics.delete(id);
    await device.gatt
      .connect()
      .catch((error: unknown) => connectOnceHeard(device, error))
      .catch(inPlainWords);
  },
  async disconnect(id) {
    chosen.get(id)?.gatt.disconnect();
  },
  async services(id) {
    const services = await deviceOf(id).gatt.getPrimaryServices().catch(inPlainWords);
    const found: LeService[] = [];
    const all: WebCharacteristic[] = [];
    for (const service of services) {
      const own = await service.getCharacteristics().catch(inPlainWords);
      all.push(...own);
      found.push({
        uuid: service.uuid,
        characteristics: own.map(({ uuid, properties }) => ({ uuid, confirms: properties.write })),
      });
    }
    characteristics.set(id, all);
    return found;
  },
  writeSize: async () => null,
  async write({ id, characteristic }, data, confirmed) {
    const target = characteristics.get(id)?.find(({ uuid }) => uuid === characteristic);
    if (!target) throw new Error(OUT_OF_REACH);
    const written = confirmed ? target.writeValueWithResponse(data) : target.writeValueWithoutResponse(data);
    await written.catch(inPlainWords);
  },
};

let link: { port: WebPort; writer: WritableStreamDefaultWriter<Uint8Array> } | undefined;

/**
 * Printers that the computer has paired, as serial ports. The browser tells neither their names nor their
 * addresses, so it can keep one at a time.
 */
const classic: BluetoothClassic = {
  tersedia: Boolean(web?.serial),
  async choose() {
    if (!web?.serial) throw missing();
    const before = await web.serial.getPorts();
    const picked = await web.serial.requestPort().catch(unlessClosed);
    if (!picked) return false;
    await Promise.all(before.filter((port) => port !== picked).map((port) => port.forget()));
    return true;
  },
  isOn: async () => true,
  switchOn: async () => undefined,
  async paired() {
    const ports = (await web?.serial?.getPorts()) ?? [];
    return ports.slice(0, 1).map(() => ({ id: SERIAL_PORT_ID, name: 'Printer serial', deviceClass: null }));
  },
  async connect() {
    const [port] = (await web?.serial?.getPorts()) ?? [];
    if (!port) throw new Error(CHOOSE_AGAIN);
    await port.open({ baudRate: BAUD_RATE }).catch(inPlainWords);
    link = { port, writer: port.writable!.getWriter() };
  },
  isConnected: async () => Boolean(link?.port.writable) && link?.port.connected !== false,
  async write(data) {
    if (!link) throw new Error(OUT_OF_REACH);
    await link.writer.write(data).catch(inPlainWords);
  },
  async disconnect() {
    const closing = link;
    link = undefined;
    // What a silent printer never took would keep the port from closing.
    await closing?.writer.abort().catch(() => undefined);
    closing?.writer.releaseLock();
    await closing?.port.close();
  },
};

export const browserBluetooth: Bluetooth = { inBrowser: true, le, classic };

async function askForDevice(service: string, name?: string | null): Promise<WebDevice | undefined> {
  if (!web?.bluetooth) throw missing();
  // A filter by service would hide the printers that don't advertise it.
  const which = name ? { filters: [{ name }] } : { acceptAllDevices: true };
  try {
    return await web.bluetooth.requestDevice({ ...which, optionalServices: [service] });
  } catch (error) {
    if (!(await web.bluetooth.getAvailability())) throw new Error(SWITCHED_OFF, { cause: error });
    return unlessClosed(error);
  }
}

let listed: Promise<void> | undefined;

function recallListed(): Promise<void> {
  listed ??= (async () => {
    const devices = (await web?.bluetooth?.getDevices?.().catch(() => [])) ?? [];
    for (const device of devices) chosen.set(device.id, chosen.get(device.id) ?? device);
  })();
  return listed;
}

/** A browser that was started anew lists devices that it can't connect before it has heard them. */
async function connectOnceHeard(device: WebDevice, error: unknown): Promise<void> {
  if (!device.watchAdvertisements) throw error;
  const signal = AbortSignal.timeout(HEARING_MS);
  const heard = new Promise((resolve) => {
    device.addEventListener('advertisementreceived', resolve, { once: true, signal });
  });
  await device.watchAdvertisements({ signal });
  await heard;
  await device.gatt.connect();
}

function deviceOf(id: string): WebDevice {
  if (!web?.bluetooth) throw missing();
  const device = chosen.get(id);
  if (!device) throw new Error(CHOOSE_AGAIN);
  return device;
}

/** Whoever closes the browser's list has chosen nothing, which is no failure. */
function unlessClosed(error: unknown): undefined {
  if (!isNamed(error, 'NotFoundError')) inPlainWords(error);
}

/** The browser's own words are English, and some would be taken for a printer of another kind. */
function inPlainWords(error: unknown): never {
  if (isNamed(error, 'SecurityError', 'NotAllowedError')) throw new Error(NEEDS_TAP, { cause: error });
  if (isNamed(error, 'NetworkError', 'InvalidStateError', 'NotSupportedError', 'UnknownError')) {
    throw new Error(OUT_OF_REACH, { cause: error });
  }
  throw error;
}

function isNamed(error: unknown, ...names: string[]): boolean {
  return error instanceof DOMException && names.includes(error.name);
}

function missing(): Error {
  return new GalatTidakTersedia(NO_BROWSER_BLUETOOTH);
}
