/** Marks the printers that are reached over classic Bluetooth; all others are Bluetooth LE. */
export const SPP_ID_PREFIX = 'spp:';
export const BLE_PRINTER_SERVICE_UUID = '0000ffe0-0000-1000-8000-00805f9b34fb';
export const BLE_PRINTER_CHARACTERISTIC_UUID = '0000ffe1-0000-1000-8000-00805f9b34fb';

export function sppDeviceId(address: string): string {
  return SPP_ID_PREFIX + address.toUpperCase();
}

export function isSppDeviceId(deviceId: string): boolean {
  return deviceId.startsWith(SPP_ID_PREFIX);
}

export function sppAddressOf(deviceId: string): string {
  return deviceId.slice(SPP_ID_PREFIX.length);
}

/** Services are named by 16 bits or in full. */
export function expandBleUuid(uuid: string): string {
  const lower = uuid.toLowerCase();
  return lower.length === 4 ? `0000${lower}-0000-1000-8000-00805f9b34fb` : lower;
}
