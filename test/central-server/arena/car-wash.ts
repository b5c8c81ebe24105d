/*
 * Runs the car wash on the test server, from a vehicle's arrival through washing to its pickup.
 * Vehicles live in the business's carWash, their bills among the synced records, and order_id ties
 * the two together. Whether a vehicle is paid and what its owner ordered besides is worked out
 * from those records at each reading. Routes pass through asWasher for the user's rights, and
 * withVehicle adds the rule that a step starts from one given status: antre, dicuci, selesai, then
 * diambil.
 */
import { formatPlate, type CarWashVehicle } from '@/lib/arena/car-wash';
import { recordOf, textOf } from '@/lib/parse-object';
import { wibDate } from '@/lib/time';
import type { Business, ServerDevice } from '#test/central-server/business';
import type { Call, Reply, Routes } from '#test/central-server/server';
import { guestBillOf } from '#test/central-server/sync/guest-bills';
import { addLine, isSettledHere, newBill } from '#test/central-server/sync/new-bill';
import { outletIdOf } from '#test/central-server/sync/outlets';
import type { Row } from '#test/central-server/sync/records';
import { asTablet } from '#test/central-server/tablets';
import { once } from './repeats';

/** Tests change it as the dashboard would. */
export interface CarWash {
  /**
   * While false, new vehicles are refused, but those already here can still go through their
   * steps.
   */
  isActive: boolean;
  /** The vehicles that are here may be finished, but no more come in. */
  onlyFinishes: boolean;
  /**
   * Only told to tablets; no route here acts on it.
   */
  hasCafe: boolean;
  washers: { id: string; nama: string }[];
  /** Of the menu. */
  serviceIds: string[];
  /**
   * In order of arrival, on which the search for a plate's latest visit relies.
   */
  vehicles: ServerVehicle[];
}

/**
 * The omitted fields are worked out by shown, so they can't fall behind the records. The time of
 * pickup stays on the server.
 */
type ServerVehicle = Omit<CarWashVehicle, 'lunas' | 'kafe_menu' | 'tagihan_kode' | 'pencuci_nama'> & {
  diambil_pada?: string;
};

const PATH = '/api/v1/mobile/sync/cuci';
/**
 * How long a vehicle stays on the board after pickup: one taken at 08:00 is gone from 20:00.
 */
const SHOWN_MS = 12 * 60 * 60_000;

/**
 * Builds new lists on each call, so that two businesses never share vehicles or washers.
 */
export function newCarWash(): CarWash {
  return {
    isActive: false,
    onlyFinishes: false,
    hasCafe: true,
    washers: [
      { id: 'pencuci-1', nama: 'Agus' },
      { id: 'pencuci-2', nama: 'Dedi' },
    ],
    serviceIds: [],
    vehicles: [],
  };
}

/** The owner switches it on, with the services that it offers. */
export function openCarWash({ carWash, sync: { records } }: Business): void {
  records.store('menu_categories', { id: 'cuci', name: 'Cuci', sort_order: 90, is_active: 1 });
  const prices = { 'Cuci Mobil': 45_000, 'Cuci Motor': 20_000, 'Salon Interior': 150_000 };
  for (const [name, base_price] of Object.entries(prices)) {
    // "Cuci Mobil" becomes "cuci-mobil". Only the first space is replaced, which is enough for
    // names of two words.
    const id = name.toLowerCase().replace(' ', '-');
    records.store('menu_items', {
      id,
      category_id: 'cuci',
      name,
      base_price,
      is_active: 1,
      is_available: 1,
      is_taxable: 0,
      is_service_charged: 0,
      is_bundle: 0,
      hpp_mode: 'manual',
      jenis_item: 'jasa',
    });
    // This list, not the category, decides what counts as a service when a vehicle comes in and
    // when café orders are counted.
    carWash.serviceIds.push(id);
  }
  carWash.isActive = true;
}

export const carWashRoutes: Routes = {
  [`GET ${PATH}`]: asTablet((_call, business) => {
    // Guarded by asTablet alone, so a tablet learns whether the car wash is on whatever the rights
    // of its user.
    const { name: usaha, outlets, carWash } = business;
    return done({
      aktif: carWash.isActive,
      selesaikan: carWash.onlyFinishes,
      usaha,
      pengaturan: { outlet_nama: outlets?.[0]?.name, kafe_siap: carWash.hasCafe },
      pencuci: carWash.washers,
      layanan: services(business).map(({ id, name, base_price }) => ({ id, nama: name, harga: base_price })),
    });
  }),

  [`GET ${PATH}/papan`]: asWasher((_call, business) => {
    const since = Date.parse(business.sync.records.now()) - SHOWN_MS;
    // A vehicle that hasn't been picked up stays on the board however old it is.
    const isShown = ({ diambil_pada }: ServerVehicle) => !diambil_pada || Date.parse(diambil_pada) > since;
    return done(business.carWash.vehicles.filter(isShown).map((vehicle) => shown(vehicle, business)));
  }),

  [`GET ${PATH}/plat/:plate`]: asWasher(({ params }, { carWash }) => {
    // The latest visit wins, so a changed phone number or name is offered next time. The plate
    // must match exactly as it was stored.
    const last = carWash.vehicles.findLast(({ plat }) => plat === params.plate);
    if (!last) return done(null);
    const { plat, jenis, nama, hp, layanan } = last;
    return done({ plat, jenis, nama, hp, layanan });
  }),

  [`GET ${PATH}/tv`]: asWasher(() => done({ jalur: '/cuci/tv/ruang-tunggu' })),

  [`POST ${PATH}/masuk`]: once(
    asWasher(({ body }, business, device) => {
      const { carWash, sync } = business;
      if (!carWash.isActive) return refused(409, 'Car Wash belum dinyalakan.');
      const ids = (body.layanan as unknown[]).map((entry) => recordOf(entry).menu_item_id);
      // Filters the services rather than the ids sent, so unknown ids drop out and one sent twice
      // is billed once.
      const chosen = services(business).filter(({ id }) => ids.includes(id));
      // Refuses before newBill runs, so that a rejected vehicle leaves no bill behind.
      if (chosen.length === 0 || !body.plat) return refused(422, 'Isi plat nomor dan pilih layanan.');
      const now = sync.records.now();
      const plat = textOf(body.plat);
      const order = newBill(business, {
        outlet_id: outletIdOf(business, device),
        customer_name: textOf(body.nama) || formatPlate(plat),
        customer_phone: textOf(body.hp),
      });
      for (const service of chosen) addLine(business, order.id, service, 1);
      const bill = guestBillOf(sync.records, order.id);
      // Numbers start again each day in WIB. With two arrivals today the next is number 3, and
      // those already picked up still count.
      const isToday = ({ masuk_pada }: ServerVehicle) => wibDate(masuk_pada) === wibDate(now);
      const vehicle: ServerVehicle = {
        id: sync.records.newId(),
        nomor: carWash.vehicles.filter(isToday).length + 1,
        plat,
        jenis: textOf(body.jenis),
        layanan: chosen.map(({ name }) => textOf(name)),
        nama: textOf(body.nama),
        hp: textOf(body.hp),
        catatan: textOf(body.catatan),
        status: 'antre',
        masuk_pada: now,
        order_id: textOf(order.id),
      };
      carWash.vehicles.push(vehicle);
      const unit = shown(vehicle, business);
      const { tagihan_kode } = unit;
      return done({
        unit,
        jalur: `/cuci/${vehicle.id}`,
        tagihan_kode,
        tagihan_rahasia: bill.tagihan_rahasia,
      });
    }),
  ),

  [`POST ${PATH}/:vehicle/mulai`]: withVehicle('antre', ({ body }, vehicle, now) => {
    // An empty washer is stored as null, and the vehicle is then shown without a washer's name.
    Object.assign(vehicle, {
      status: 'dicuci',
      mulai_pada: now,
      pencuci_id: textOf(body.pencuci_id) || null,
    });
  }),
  [`POST ${PATH}/:vehicle/selesai`]: withVehicle('dicuci', (_call, vehicle, now) => {
    Object.assign(vehicle, { status: 'selesai', selesai_pada: now });
  }),
  [`POST ${PATH}/:vehicle/panggil`]: withVehicle('selesai', () => undefined),
  [`POST ${PATH}/:vehicle/diambil`]: withVehicle('selesai', (_call, vehicle, now, business) => {
    // Café orders on the same guest bill count too, so a paid wash with an unpaid coffee can't
    // leave yet.
    if (!isPaid(business, vehicle)) return refused(409, 'Nota kendaraan ini belum dibayar.');
    Object.assign(vehicle, { status: 'diambil', diambil_pada: now });
    return undefined;
  }),
};

/**
 * Returning a reply refuses the step, returning nothing accepts it. A step must refuse before it
 * changes the vehicle, as nothing is undone.
 */
type Step = (call: Call, vehicle: ServerVehicle, now: string, business: Business) => Reply | undefined | void;

function withVehicle(status: CarWashVehicle['status'], step: Step) {
  return asWasher((call, business) => {
    const vehicle = business.carWash.vehicles.find(({ id }) => id === call.params.vehicle);
    if (!vehicle) return refused(404, 'Kendaraan tidak ditemukan.');
    // A second tap, or another tablet that was quicker, ends here: the step has already moved the
    // status on.
    if (vehicle.status !== status) return refused(409, 'Status kendaraan ini sudah berubah.');
    const refusal = step(call, vehicle, business.sync.records.now(), business);
    // Shown after the step, so the tablet gets the new status.
    return refusal ?? done(shown(vehicle, business));
  });
}

/** Whoever neither takes orders nor money has nothing to do here. */
function asWasher(route: (call: Call, business: Business, device: ServerDevice) => Reply) {
  return asTablet((call, business, device) => {
    const { records } = business.sync;
    // Reads carry the user in the query, commands in the body.
    const userId = call.query.get('user_id') ?? call.body.user_id;
    const user = records.find('users', userId)?.data;
    const rights = records.find('user_permissions', userId)?.data;
    // Either right is enough, and the owner needs none of them on record.
    const may = user?.role === 'owner' || rights?.can_take_order === 1 || rights?.can_settle_payment === 1;
    return user && !may
      ? refused(403, 'Anda tidak berhak melayani Car Wash.')
      : route(call, business, device);
  });
}

function services({ carWash, sync: { records } }: Business): Row[] {
  // Keeps the order of serviceIds and leaves out a service whose menu item no longer exists.
  return carWash.serviceIds.flatMap((id): Row[] => {
    const item = records.find('menu_items', id)?.data;
    return item ? [item] : [];
  });
}

/**
 * Pulls the time of pickup out of the vehicle, so that the spread below doesn't send it.
 */
function shown({ diambil_pada: _taken, ...vehicle }: ServerVehicle, business: Business): CarWashVehicle {
  const { carWash, sync } = business;
  const order = sync.records.find('orders', vehicle.order_id)?.data;
  // Gathers the lines of every order on the guest bill, the wash included. Services are taken out
  // again below, so a wash with one line of coffee and one of tea gives a kafe_menu of 2, whatever
  // the quantities.
  const lines = ordersOf(business, vehicle).flatMap(({ id }) => sync.records.under('order_items', id));
  return {
    ...vehicle,
    pencuci_nama: carWash.washers.find(({ id }) => id === vehicle.pencuci_id)?.nama,
    kafe_menu: lines.filter(({ data }) => !carWash.serviceIds.includes(textOf(data.menu_item_id))).length,
    lunas: isPaid(business, vehicle),
    tagihan_kode: order?.tagihan_kode ? `T-${textOf(order.tagihan_kode)}` : null,
  };
}

/** The wash, and what its owner has ordered meanwhile. */
function ordersOf({ sync: { records } }: Business, { order_id }: Pick<ServerVehicle, 'order_id'>): Row[] {
  // Orders belong together when they share a guest bill. The filter also asks that the bill
  // exists, or else orders without one would match a wash without one.
  const billId = records.find('orders', order_id)?.data.tagihan_tamu_id;
  return records
    .rows('orders')
    .filter(({ tagihan_tamu_id }) => tagihan_tamu_id && tagihan_tamu_id === billId);
}

function isPaid(business: Business, vehicle: Pick<ServerVehicle, 'order_id'>): boolean {
  // Names the wash's own order besides the others: without a guest bill ordersOf is empty, and
  // every would call an empty list paid.
  return [{ id: vehicle.order_id }, ...ordersOf(business, vehicle)].every(({ id }) =>
    isSettledHere(business, id),
  );
}

const done = (data: unknown): Reply => ({ body: { data } });
const refused = (status: number, error: string): Reply => ({ status, body: { error } });
