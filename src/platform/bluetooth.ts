import { GalatTidakTersedia } from './availability';

export interface BluetoothDeviceInfo {
  id: string;
  name: string;
}

export interface BluetoothConnection {
  write: (data: Uint8Array<ArrayBuffer>) => Promise<void>;
  close: () => Promise<void>;
}

export interface BluetoothTransport {
  tersedia: boolean;
  /** Devices to choose from; the browser asks the person itself and gives the chosen one. */
  find: (service: string) => Promise<BluetoothDeviceInfo[]>;
  connect: (id: string, service: string, characteristic: string) => Promise<BluetoothConnection>;
}

interface WebDevice extends BluetoothDeviceInfo {
  gatt: {
    connect: () => Promise<{
      getPrimaryService: (service: string) => Promise<{
        getCharacteristic: (id: string) => Promise<{
          writeValueWithoutResponse: (data: Uint8Array<ArrayBuffer>) => Promise<void>;
        }>;
      }>;
    }>;
    disconnect: () => void;
  };
}

const found = new Map<string, WebDevice>();
const web = (
  globalThis.navigator as { bluetooth?: { requestDevice: (options: object) => Promise<WebDevice> } }
)?.bluetooth;

/** Bluetooth LE, which some browsers have too. */
export const bluetoothLe: BluetoothTransport = {
  tersedia: Boolean(web),
  async find(service) {
    if (!web) throw missing();
    const device = await web.requestDevice({ filters: [{ services: [service] }] });
    found.set(device.id, device);
    return [{ id: device.id, name: device.name }];
  },
  async connect(id, service, characteristic) {
    if (!web) throw missing();
    const device = found.get(id);
    // The browser forgets what the person allowed when the page is loaded anew.
    if (!device) throw new Error('Pilih lagi perangkat Bluetooth-nya.');
    const server = await device.gatt.connect();
    const channel = await (await server.getPrimaryService(service)).getCharacteristic(characteristic);
    return {
      write: (data) => channel.writeValueWithoutResponse(data),
      close: async () => device.gatt.disconnect(),
    };
  },
};

/** Paired serial printers: only the native shell reaches them. */
export const bluetoothClassic: BluetoothTransport = {
  tersedia: false,
  find: () => Promise.reject(missing()),
  connect: () => Promise.reject(missing()),
};

function missing(): Error {
  return new GalatTidakTersedia('Bluetooth tidak bisa dipakai di perangkat ini.');
}
