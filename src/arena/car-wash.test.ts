import { afterEach, beforeEach, expect, test } from 'vitest';
import { OUTLET_ID } from '#test/accounts';
import { openCarWash } from '#test/central-server/arena/car-wash';
import { openConnectedTablet } from '#test/central-server/connected';
import type { CentralServer, Trouble } from '#test/central-server/server';
import { guestBillOf } from '#test/central-server/sync/guest-bills';
import { newBill } from '#test/central-server/sync/new-bill';
import { leaveSyncIdle } from '#test/sync-engine';
import { FakePrinter, plugInPrinters } from '#test/printer/fake-bluetooth';
import { readCode } from '#test/printer/read-code';
import { getFirst } from '@/db/database';
import {
  formatPlate,
  formatWaitMinutes,
  normalisePlate,
  statusPageLink,
  vehicleWaitInfo,
  type CarWashVehicle,
  type VehicleForm,
} from '@/lib/arena/car-wash';
import { recordedBeforeText } from '@/lib/arena/vehicle-entry';
import { savePrinterConfig } from '@/printing/printer-configs';
import { satukanTagihan } from '@/services/bills/bill-orders';
import { awaitCentralBill } from '@/services/bills/central-bill';
import { startSyncEngine, syncNow } from '@/sync/sync.service';
import {
  carWashAction,
  fetchCarWashBoard,
  fetchCarWashConfig,
  lookupPlate,
  PESAN_HAK_CUCI,
  registerVehicle,
  type CarWashActor,
} from './car-wash';
import { printCarWashTicket } from './print-car-wash-ticket';
import { IdempotencyKeys } from './request-keys';

const PATH = '/api/v1/mobile/sync/cuci';
const OFFLINE = 'Car Wash butuh internet. Periksa koneksi lalu coba lagi.';
const OWNER: CarWashActor = { id: 'ibu', role: 'owner', hak: () => true };
const FORM: VehicleForm = {
  plat: 'b 1234-kjt',
  jenis: 'mobil',
  nama: 'Ratna',
  hp: '081234567890',
  catatan: 'Baret di pintu kiri',
  bayarNanti: true,
  layanan: ['cuci-mobil'],
};

let server: CentralServer;

beforeEach(async () => {
  server = await openConnectedTablet();
  openCarWash(server.business);
});

afterEach(leaveSyncIdle);

const plates = () => server.business.carWash.vehicles.map(({ plat }) => plat);

test('a vehicle leaves in order: washed, paid, picked up', async () => {
  const { unit } = await registerVehicle(FORM, OWNER, new IdempotencyKeys());
  expect(server.calls.find(({ path }) => path === `${PATH}/masuk`)!.body).toEqual({
    user_id: 'ibu',
    plat: 'B1234KJT',
    jenis: 'mobil',
    nama: 'Ratna',
    hp: '081234567890',
    catatan: 'Baret di pintu kiri',
    bayar_nanti: true,
    layanan: [{ menu_item_id: 'cuci-mobil', jumlah: 1 }],
  });
  expect(unit).toMatchObject({ nomor: 1, plat: 'B1234KJT', status: 'antre', lunas: false, kafe_menu: 0 });
  expect(await carWashAction(unit.id, 'mulai', OWNER, 'pencuci-2')).toMatchObject({ pencuci_nama: 'Dedi' });
  await carWashAction(unit.id, 'selesai', OWNER);
  await expect(carWashAction(unit.id, 'diambil', OWNER)).rejects.toThrow('belum dibayar');

  await syncNow(true);
  const bill = await getFirst('SELECT total, tagihan_kode FROM orders WHERE id = ?', [unit.order_id]);
  expect(bill).toEqual({ total: 45_000, tagihan_kode: expect.any(String) });
  server.business.sync.records.change('orders', unit.order_id, { status: 'paid' });
  expect(await carWashAction(unit.id, 'diambil', OWNER)).toMatchObject({ status: 'diambil' });
  expect(await fetchCarWashBoard(OWNER)).toMatchObject([{ id: unit.id, lunas: true }]);
  expect(await lookupPlate('B1234KJT', OWNER)).toMatchObject({ nama: 'Ratna', layanan: ['Cuci Mobil'] });
  const waiter: CarWashActor = { id: 'x', role: 'waiter', hak: () => false };
  await expect(fetchCarWashBoard(waiter)).rejects.toThrow(PESAN_HAK_CUCI);
});

test('who has paid for the wash beforehand still pays for the coffee that came after', async () => {
  const { business } = server;
  const { unit } = await registerVehicle({ ...FORM, bayarNanti: false }, OWNER, new IdempotencyKeys());
  business.sync.records.change('orders', unit.order_id, { status: 'paid' });
  const { tagihan_tamu_id, tagihan_kode } = guestBillOf(business.sync.records, unit.order_id);
  const coffee = newBill(business, { outlet_id: OUTLET_ID, tagihan_tamu_id, tagihan_kode });
  expect(await fetchCarWashBoard(OWNER)).toMatchObject([{ lunas: false }]);
  await syncNow(true);
  // The counter opens the vehicle's bill, and finds what is left of it.
  expect(await satukanTagihan(unit.order_id, 'ibu')).toBe(coffee.id);
});

test("what a washed vehicle's owner has just ordered is fetched before the bill is opened", async () => {
  const { unit } = await registerVehicle(FORM, OWNER, new IdempotencyKeys());
  await syncNow(true);
  startSyncEngine();
  const { records } = server.business.sync;
  const { tagihan_tamu_id } = records.find('orders', unit.order_id)!.data;
  newBill(server.business, { id: 'kopi', outlet_id: OUTLET_ID, tagihan_tamu_id });
  records.store('order_items', {
    id: 'baris-kopi',
    order_id: 'kopi',
    name: 'Kopi',
    quantity: 1,
    unit_price: 9000,
    subtotal: 9000,
  });
  const [{ kafe_menu } = unit] = await fetchCarWashBoard(OWNER);
  expect(kafe_menu).toBe(1);
  expect(await awaitCentralBill(unit.order_id, () => undefined, kafe_menu)).toBe(true);
  expect(await getFirst("SELECT name FROM order_items WHERE order_id = 'kopi'")).toEqual({ name: 'Kopi' });
});

test.each<[string, Trouble, string]>([
  ['the request was lost', { status: 502 }, 'Pusat menolak (kode 502).'],
  ['the answer was lost', 'answer lost', OFFLINE],
  ['the answer broke off', 'cut off', OFFLINE],
  ['the answer was no answer', { body: 'Masuk ke jaringan Wi-Fi' }, OFFLINE],
])('a vehicle is recorded once when %s, and so is the next one', async (_case, trouble, message) => {
  const keys = new IdempotencyKeys();
  void server.disturb(`${PATH}/masuk`, trouble);
  await expect(registerVehicle(FORM, OWNER, keys)).rejects.toThrow(message);
  const other = await registerVehicle({ ...FORM, plat: 'D 1 A' }, OWNER, keys);
  expect(other.unit.plat).toBe('D1A');
  const { unit } = await registerVehicle(FORM, OWNER, keys);
  expect(unit.plat).toBe('B1234KJT');
  expect(plates().toSorted()).toEqual(['B1234KJT', 'D1A']);
  await registerVehicle(FORM, OWNER, keys);
  expect(plates()).toHaveLength(3);
});

test('a service that is chosen after a lost answer is told to be missing', async () => {
  const keys = new IdempotencyKeys();
  void server.disturb(`${PATH}/masuk`, 'answer lost');
  await expect(registerVehicle(FORM, OWNER, keys)).rejects.toThrow(OFFLINE);
  const { layanan: services } = await fetchCarWashConfig();
  const told = async (layanan: string[]) => {
    const form = { ...FORM, layanan };
    return recordedBeforeText((await registerVehicle(form, OWNER, keys)).unit, form, services);
  };
  expect(await told(['cuci-mobil', 'salon-interior'])).toContain('dengan Cuci Mobil saja');
  expect(await told(['salon-interior', 'cuci-mobil'])).toBeNull();
});

test.each([58, 80] as const)('a phone can read the code on a ticket of %i mm', async (width_mm) => {
  const printer = new FakePrinter();
  plugInPrinters({ kasir: printer });
  const ticket = await registerVehicle(FORM, OWNER, new IdempotencyKeys());
  const link = statusPageLink('https://pusat.example/', ticket.jalur);
  expect(await printCarWashTicket(ticket, 'Kilau', link, true)).toEqual({ status: 'tanpa-printer' });
  await savePrinterConfig({ type: 'kasir', device_id: 'kasir', width_mm });
  expect(await printCarWashTicket(ticket, 'Kilau', link, true)).toEqual({ status: 'tercetak' });
  const [paper] = printer.paper.documents;
  expect(await readCode(paper!.parts.find((part) => part.kind === 'picture')!)).toBe(link);
  const text = printer.takeTexts().join();
  expect(text).toMatch(/B 1234 KJT[^]*Catatan: Baret di pintu kiri[^]*pesan kopi[^]*Kode tagihan T-100/);
});

test.each([
  ['b 123-xyz', 'B123XYZ', 'B 123 XYZ'],
  ['AB12', 'AB12', 'AB 12'],
  ['b123xyzw', 'B123XYZW', 'B123XYZW'],
  ['12345678901234567890', '123456789012', '123456789012'],
])('the plate typed as %s', (typed, plate, shown) => {
  expect([normalisePlate(typed), formatPlate(plate)]).toEqual([plate, shown]);
});

test('waiting times', () => {
  const vehicle = { status: 'antre', masuk_pada: 'rusak' } as CarWashVehicle;
  expect(vehicleWaitInfo(vehicle)).toEqual({ menit: null, ket: 'menunggu' });
  expect([59, 60, 61].map(formatWaitMinutes)).toEqual(['59 mnt', '1 j 0 mnt', '1 j 1 mnt']);
});
