import type { Page } from 'playwright-core';
import { readPaper, type Paper } from '#test/printer/paper';

const ADDRESS = '09:09:09:09:09:09';
const SERVICE = '0000ffe0-0000-1000-8000-00805f9b34fb';
const CHARACTERISTIC = '0000ffe1-0000-1000-8000-00805f9b34fb';

/** A Bluetooth printer that the browser itself plays. */
export interface SimulatedPrinter {
  /** What has come out. */
  paper: () => Paper;
  writes: { size: number; type: string | undefined }[];
  /** A page that is loaded anew finds no printer until it is switched on again. */
  switchOn: () => Promise<void>;
}

export async function simulatePrinter(page: Page, name: string): Promise<SimulatedPrinter> {
  const received: number[] = [];
  const writes: SimulatedPrinter['writes'] = [];
  const radio = await page.context().browser()!.newBrowserCDPSession();
  radio.on('BluetoothEmulation.gattOperationReceived', ({ address, type }) => {
    void radio.send('BluetoothEmulation.simulateGATTOperationResponse', { address, type, code: 0 });
  });
  radio.on(
    'BluetoothEmulation.characteristicOperationReceived',
    ({ characteristicId, type, data, writeType }) => {
      const bytes = Buffer.from(data ?? '', 'base64');
      received.push(...bytes);
      writes.push({ size: bytes.length, type: writeType });
      void radio.send('BluetoothEmulation.simulateCharacteristicOperationResponse', {
        characteristicId,
        type,
        code: 0,
      });
    },
  );
  const switchOn = async () => {
    await radio.send('BluetoothEmulation.enable', { state: 'powered-on', leSupported: true });
    await radio.send('BluetoothEmulation.simulatePreconnectedPeripheral', {
      address: ADDRESS,
      name,
      manufacturerData: [],
      knownServiceUuids: [],
    });
    const { serviceId } = await radio.send('BluetoothEmulation.addService', {
      address: ADDRESS,
      serviceUuid: SERVICE,
    });
    await radio.send('BluetoothEmulation.addCharacteristic', {
      serviceId,
      characteristicUuid: CHARACTERISTIC,
      properties: { write: true, writeWithoutResponse: true },
    });
  };
  await switchOn();

  // The person who picks the printer from the browser's list.
  const chooser = await page.context().newCDPSession(page);
  await chooser.send('DeviceAccess.enable');
  let answered = '';
  chooser.on('DeviceAccess.deviceRequestPrompted', ({ id, devices }) => {
    const [device] = devices;
    // The list is told again while it grows. A second answer ends the browser.
    if (!device || answered === id) return;
    answered = id;
    void chooser.send('DeviceAccess.selectPrompt', { id, deviceId: device.id });
  });
  return {
    paper: () => readPaper(received),
    writes,
    async switchOn() {
      await radio.send('BluetoothEmulation.disable');
      await switchOn();
    },
  };
}
