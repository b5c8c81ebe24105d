import { expect, test } from 'vitest';
import { bluetooth, type LeDevice } from '@/platform/bluetooth';
import { FakePrinter, plugInPrinters } from '#test/printer/fake-bluetooth';
import { scanPrinters } from './find-printers';

const heard = (id: string, name: string | null, rssi: number, uuids: string[] = []): LeDevice => ({
  id,
  name,
  rssi,
  uuids,
});

test('printers come first, each once, and nameless things only when they can print', async () => {
  plugInPrinters({
    'spp:AA': Object.assign(new FakePrinter(), { name: ' RPP02 ' }),
    'spp:BB': Object.assign(new FakePrinter(), { name: 'Thermal' }),
  });
  bluetooth.le.scan = async (_service, _ms, onHeard) => {
    onHeard(heard('1', 'Headset', -30));
    onHeard(heard('2', null, -80));
    onHeard(heard('3', 'Device 7', -20));
    onHeard(heard('4', null, -90, ['FFE0']));
    onHeard(heard('2', 'XP-58', -60, ['18F0']));
    onHeard(heard('2', 'lain', -70));
  };
  const printers = await scanPrinters();
  expect(printers.map(({ deviceId, name, rssi }) => [deviceId, name, rssi])).toEqual([
    ['2', 'XP-58', -60],
    ['4', null, -90],
    ['1', 'Headset', -30],
    ['spp:BB', 'Thermal', null],
    ['spp:AA', 'RPP02', null],
  ]);
});

test.each([
  ['BLUETOOTH_SCAN permission missing', 'Izin Bluetooth belum diberikan. Buka Pengaturan → Izin Aplikasi.'],
  ['radio busy', 'Scan gagal: radio busy'],
])('a scan that fails with "%s" says "%s"', async (failure, message) => {
  plugInPrinters({});
  bluetooth.le.scan = () => Promise.reject(new Error(failure));
  await expect(scanPrinters()).rejects.toThrow(message);
});
