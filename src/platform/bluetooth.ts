import { browserBluetooth } from './bluetooth-browser';

/** A Bluetooth LE device in reach, or the one that a person has chosen in the browser's own list. */
export interface LeDevice {
  id: string;
  name: string | null;
  /** In dBm, null where the platform doesn't tell. */
  rssi: number | null;
  uuids: readonly string[];
}

export interface LeCharacteristic {
  uuid: string;
  /** Whether the device can confirm what was written to it. */
  confirms: boolean;
}

export interface LeService {
  uuid: string;
  characteristics: readonly LeCharacteristic[];
}

export interface BluetoothLe {
  tersedia: boolean;
  /** Reports each device as often as it is heard. Of a device's services only the given one may be used later. */
  scan: (service: string, durationMs: number, onHeard: (device: LeDevice) => void) => Promise<void>;
  /** Whether the device can be connected without a person's help. */
  isKnown: (id: string) => Promise<boolean>;
  /**
   * Lets a person show again what was chosen before. Gives the id that it has by now, null when nothing was chosen;
   * both ids are known then. Null where devices stay known.
   */
  chooseAgain: ((device: Pick<LeDevice, 'id' | 'name'>, service: string) => Promise<string | null>) | null;
  /** Takes that back: it was another device. */
  forget: (id: string) => void;
  /** Does nothing when the device is connected already. */
  connect: (id: string) => Promise<void>;
  disconnect: (id: string) => Promise<void>;
  services: (id: string) => Promise<LeService[]>;
  /** How many bytes one write carries on this link, null where the platform doesn't tell. */
  writeSize: (id: string) => Promise<number | null>;
  write: (to: LeTarget, data: Uint8Array<ArrayBuffer>, confirmed: boolean) => Promise<void>;
}

export interface LeTarget {
  id: string;
  service: string;
  characteristic: string;
}

/** A device that was paired in the settings of the tablet or computer. */
export interface PairedDevice {
  id: string;
  name: string | null;
  /** The Bluetooth class of device, null where the platform doesn't tell. */
  deviceClass: number | null;
}

/** Serial links over classic Bluetooth. There is one at a time. */
export interface BluetoothClassic {
  tersedia: boolean;
  /** Lets a person choose what `paired` lists from then on, false when nothing was; null where it lists all. */
  choose: (() => Promise<boolean>) | null;
  isOn: () => Promise<boolean>;
  switchOn: () => Promise<void>;
  paired: () => Promise<PairedDevice[]>;
  connect: (id: string, secure: boolean) => Promise<void>;
  isConnected: () => Promise<boolean>;
  write: (data: Uint8Array<ArrayBuffer>) => Promise<void>;
  disconnect: () => Promise<void>;
}

export interface Bluetooth {
  /** A browser shows lists of its own, right after a tap, and tells only what a person has chosen there. */
  inBrowser: boolean;
  le: BluetoothLe;
  classic: BluetoothClassic;
}

export let bluetooth: Bluetooth = browserBluetooth;

/** The native shell brings its own devices; so do the tests. */
export function setBluetooth(devices: Bluetooth): void {
  bluetooth = devices;
}
