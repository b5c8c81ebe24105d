/*
 * Runs the hire of the hall's units on the test server: games by package or by the minute, the
 * waiting list, and choices that guests make by phone. The hall holds the units, games and
 * choices, while rent is billed as orders among the synced records. A package is billed when begin
 * starts the game, time by the minute when the game is finished. Starting, moving and accepting a
 * choice first ask isBusy, which counts a unit as taken until the rent of its finished game is
 * settled. mapOf puts all this together for tablets.
 */
import type { ArenaMap, ArenaSession, ArenaUnit, QrStartEntry } from '@/lib/arena/records';
import { textOf } from '@/lib/parse-object';
import { wibDate } from '@/lib/time';
import type { Business, ServerDevice } from '#test/central-server/business';
import type { Call, Reply, Routes } from '#test/central-server/server';
import { isSettledHere } from '#test/central-server/sync/new-bill';
import { outletIdOf } from '#test/central-server/sync/outlets';
import { asTablet } from '#test/central-server/tablets';
import type { Game, HallUnit, SelfStart } from './hall';
import { rentOf, shownStart, tariffAt, timeUntil } from './rent';
import { billRent, RENT_ITEM_ID } from './rent-bills';
import { once } from './repeats';

const PATH = '/api/v1/mobile/sync/arena/meja';
const MINUTE_MS = 60_000;
/**
 * Counts from when the game was entered, not from its start, which may lie earlier.
 */
const CANCEL_MS = 5 * MINUTE_MS;

export const gameRoutes: Routes = {
  [`GET ${PATH}/peta`]: asTablet((_call, business) => {
    const qr = business.hall.selfStarts.map((entry) => shownChoice(entry, business));
    return { body: { data: { peta: mapOf(business), qr } } };
  }),

  [`POST ${PATH}/sesi`]: asTablet(({ body }, business, device) => {
    const { hall } = business;
    const unit = hall.units.find(({ id }) => id === body.unit_id);
    if (!unit) return refused(404, 'Unit tidak ditemukan.');
    if (isBusy(unit, business)) return busy(unit);
    // Null means play by the minute, undefined a package that doesn't exist. The check below must
    // therefore stay strict, or games without a package would be refused.
    const chosen = body.cara === 'paket' ? hall.packages.find(({ id }) => id === body.paket_id) : null;
    if (chosen === undefined) return refused(422, 'Paket tidak ditemukan.');
    const { id, orderIds } = begin(business, device, {
      unit,
      chosen,
      start: textOf(body.mulai_sejak),
      guest: {
        name: textOf(body.tamu_nama).trim(),
        phone: textOf(body.tamu_hp),
        billId: textOf(body.tagihan_tamu_id) || undefined,
      },
    });
    // Guests leave the waiting list only once their game has begun, so a refusal above costs them
    // no place.
    hall.queue = hall.queue.filter((waiting) => waiting.id !== body.antrean_id);
    return done({ id, order_id: orderIds[0] });
  }),

  [`POST ${PATH}/sesi/:game/tambah`]: once(
    withGame(({ body }, { game, unit, business }, device) => {
      const more = business.hall.packages.find(({ id }) => id === body.paket_id);
      // A game by the minute has no end to push back, so only one with a package can be extended.
      if (!more || !game.package) return refused(422, 'Paket ini tidak bisa ditambahkan.');
      const { name, minutes, price } = game.package;
      // The game keeps the sum, but only the addition is billed here, as the first package has its
      // own bill. 60 minutes for 50,000 plus 30 for 20,000 makes 90 minutes for 70,000, with a new
      // bill of 20,000.
      game.package = { name, minutes: minutes + more.menit, price: price + more.harga };
      const rent = { label: more.nama, amount: more.harga };
      const orderId = billRent(business, outletIdOf(business, device), game, unit.name, rent);
      game.orderIds.push(orderId);
      return done({ order_id: orderId });
    }),
  ),

  [`POST ${PATH}/sesi/:game/pindah`]: withGame(({ body }, { game, business }) => {
    const target = business.hall.units.find(({ id }) => id === body.unit_id);
    if (!target) return refused(404, 'Unit tidak ditemukan.');
    // Must come before isBusy, which would find this very game on the unit and refuse.
    if (target.id === game.unitId) return done(null);
    if (isBusy(target, business)) return busy(target);
    game.unitId = target.id;
    const names = { notes: `Sewa ${target.name}`, arena_meja: target.name };
    // Settled bills keep the name of the unit on which they were paid; open ones follow the game.
    for (const id of game.orderIds.filter((order) => !isSettledHere(business, order))) {
      business.sync.records.change('orders', id, names);
    }
    return done(null);
  }),

  [`POST ${PATH}/sesi/:game/jeda`]: withGame((_call, { game, business }) => {
    // Pausing twice keeps the first time, so the pause isn't shortened.
    game.pausedAt ??= business.sync.records.now();
    return done(null);
  }),

  [`POST ${PATH}/sesi/:game/lanjut`]: withGame((_call, { game, business }) => {
    resume(game, Date.parse(business.sync.records.now()));
    return done(null);
  }),

  [`POST ${PATH}/sesi/:game/selesai`]: withGame((_call, { game, unit, business }, device) => {
    const now = business.sync.records.now();
    // Closes a pause that is still open before the rent is worked out, or the pause would be left
    // out of the game's list of pauses.
    resume(game, Date.parse(now));
    game.endedAt = now;
    game.status = 'selesai';
    const { breakdown } = rentOf(game, business.hall, Date.parse(now));
    // The package was billed at the start, so what remains is the time charged by the minute. If
    // there is none, no bill is added.
    if (breakdown.per_menit > 0) {
      const label = game.package ? 'Lewat waktu' : 'Per menit';
      const rent = { label, amount: breakdown.per_menit };
      game.orderIds.push(billRent(business, outletIdOf(business, device), game, unit.name, rent));
    }
    // Names the latest bill still to be paid, possibly the package's own, and none if everything
    // is settled.
    return done({ order_id: unpaidRent(game, business), rincian: breakdown });
  }),

  [`POST ${PATH}/sesi/:game/batal`]: withGame(({ body }, { game, business }) => {
    const { records } = business.sync;
    if (!textOf(body.alasan).trim()) return refused(422, 'Isi alasan batal.');
    // Exactly five minutes after entry still passes.
    if (Date.parse(records.now()) - Date.parse(game.enteredAt) > CANCEL_MS) {
      return refused(403, 'Lewat 5 menit, sesi hanya bisa dibatalkan owner atau manajer di dashboard.');
    }
    // Only open bills are cancelled; a paid one stays as it is, though the game ends as cancelled.
    for (const id of game.orderIds.filter((order) => !isSettledHere(business, order))) {
      records.change('orders', id, { status: 'cancelled', updated_at: records.now() });
    }
    game.status = 'batal';
    return done(null);
  }),

  [`POST ${PATH}/antrean`]: asTablet(({ body }, { hall, sync: { records } }) => {
    hall.queue.push({
      id: records.newId(),
      nama: textOf(body.nama),
      hp: textOf(body.hp),
      jumlah_orang: Number(body.jumlah_orang),
      unit_id: textOf(body.unit_id),
      dibuat_pada: records.now(),
    });
    return done(null);
  }),

  [`DELETE ${PATH}/antrean/:entry`]: asTablet(({ params }, { hall }) => {
    // An entry that is already gone gets the same answer, so the call can be repeated.
    hall.queue = hall.queue.filter(({ id }) => id !== params.entry);
    return done(null);
  }),

  [`POST ${PATH}/qr/:entry/tandai`]: asTablet(({ params, body }, business, device) => {
    const { hall } = business;
    const entry = hall.selfStarts.find(({ id }) => id === params.entry);
    if (!entry) return refused(404, 'Pilihan tamu ini sudah tidak ada.');
    // The cashier may send the guest to another unit, for instance when a game now runs on the
    // chosen one. An empty unit_id keeps the guest's choice.
    const unit = hall.units.find(({ id }) => id === (textOf(body.unit_id) || entry.unit_id));
    if (!unit) return refused(404, 'Unit tidak ditemukan.');
    if (!isSettledHere(business, entry.order_id)) return refused(409, 'Pilihan tamu ini belum dibayar.');
    // The guest's own choice doesn't count against the unit, but a running game or somebody else's
    // unpaid choice does.
    if (isBusy(unit, business, entry)) return busy(unit);
    const { id, guest, package: chosen, order_id } = entry;
    // The game takes over the id under which the choice was billed, along with that bill, so begin
    // adds no second one. The empty start makes play count from now rather than from the time of
    // choosing.
    begin(business, device, { id, unit, chosen, guest, start: '', paidOrderId: textOf(order_id) });
    // Comes after begin, so that each refusal above leaves the choice in place for another try.
    hall.selfStarts = hall.selfStarts.filter((other) => other !== entry);
    return done(null);
  }),
};

/** A guest scans the code on a unit and chooses a package, to be paid at the counter or paid already. */
export function chooseByPhone(
  business: Business,
  unitId: string,
  packageId: string,
  paid: 'kasir' | 'qris' | 'saldo',
): SelfStart {
  // The unit, the package and an outlet must exist, since nothing here checks for them.
  const { hall, sync, outlets } = business;
  const unit = hall.units.find(({ id }) => id === unitId)!;
  const chosen = hall.packages.find(({ id }) => id === packageId)!;
  const [id, now] = [sync.records.newId(), sync.records.now()];
  const guest = { name: 'Tamu QR', phone: '' };
  const rent = { label: chosen.nama, amount: chosen.harga };
  const order_id = billRent(business, outlets![0]!.id, { id, guest }, unit.name, rent);
  // Left open for "kasir", the order holds the unit until it is paid. Otherwise it is paid at once
  // and the choice is ready to begin.
  if (paid !== 'kasir') sync.records.change('orders', order_id, { status: 'paid', updated_at: now });
  const entry: SelfStart = {
    id,
    jenis: 'mulai',
    unit_id: unitId,
    metode: paid,
    dibuat_pada: now,
    order_id,
    package: chosen,
    guest,
  };
  hall.selfStarts.push(entry);
  return entry;
}

interface Beginning {
  /**
   * Given when a choice by phone becomes a game; otherwise begin makes a new one.
   */
  id?: string;
  unit: HallUnit;
  /**
   * Null for play by the minute.
   */
  chosen: SelfStart['package'];
  guest: Game['guest'];
  /** Empty: now. */
  start: string;
  /** What a guest chose by phone is billed already. */
  paidOrderId?: string;
}

function begin(business: Business, device: ServerDevice, beginning: Beginning): Game {
  const { hall, sync } = business;
  const { unit, chosen, guest, paidOrderId } = beginning;
  const enteredAt = sync.records.now();
  // An empty string must also fall back to the present, which ?? wouldn't do.
  const start = beginning.start || enteredAt;
  // The package is copied into the game, as an extension changes its minutes and price and mustn't
  // touch the hall's offer. Access codes count the games before this one: the first gets 1000, the
  // fourth 1003.
  const game: Game = {
    id: beginning.id ?? sync.records.newId(),
    unitId: unit.id,
    status: 'main',
    start,
    pauses: [],
    enteredAt,
    pausedAt: null,
    endedAt: null,
    guest,
    package: chosen && { name: chosen.nama, minutes: lengthOf(chosen, start), price: chosen.harga },
    accessCode: String(1000 + hall.games.length),
    orderIds: paidOrderId ? [paidOrderId] : [],
  };
  // Skips both play by the minute, billed when it ends, and a package that the guest's phone has
  // billed already.
  if (chosen && !paidOrderId) {
    const rent = { label: chosen.nama, amount: chosen.harga };
    game.orderIds.push(billRent(business, outletIdOf(business, device), game, unit.name, rent));
  }
  hall.games.push(game);
  return game;
}

/** Whoever plays as long as they like must stop when the hours of their package end. */
function lengthOf(
  { menit, sepuasnya, jam_selesai }: NonNullable<SelfStart['package']>,
  start: string,
): number {
  if (!sepuasnya || !jam_selesai) return menit;
  // The shorter of the two counts, in whole minutes: a package of 300 minutes with 179.5 left
  // until its closing hour lasts 179.
  return Math.min(menit, Math.floor(timeUntil(jam_selesai, Date.parse(start)) / MINUTE_MS));
}

/** The time of a pause isn't played. */
function resume(game: Game, now: number): void {
  // Does nothing for a game that isn't paused, so finishing can call it without asking.
  if (!game.pausedAt) return;
  const pausedAt = Date.parse(game.pausedAt);
  // A pause is kept relative to the shown start, in milliseconds. With a shown start of 10:00, a
  // pause from 10:20 to 10:30 is stored as after 1,200,000 and length 600,000.
  game.pauses.push({ after: pausedAt - shownStart(game), length: now - pausedAt });
  game.pausedAt = null;
}

interface Played {
  game: Game;
  unit: HallUnit;
  business: Business;
}

/** A command to a running game. */
function withGame(command: (call: Call, played: Played, device: ServerDevice) => Reply) {
  return asTablet((call, business, device) => {
    const game = business.hall.games.find(({ id }) => id === call.params.game);
    // An unknown game and one that has ended get the same reply. Commands can thus rely on a
    // running game.
    if (game?.status !== 'main') return refused(409, 'Sesi ini sudah tidak berjalan.');
    const unit = business.hall.units.find(({ id }) => id === game.unitId)!;
    return command(call, { game, unit, business }, device);
  });
}

function isBusy(unit: HallUnit, business: Business, own?: SelfStart): boolean {
  const { games, selfStarts } = business.hall;
  // An unpaid choice by phone holds its unit; once paid it no longer does, and another game may
  // begin there first.
  const isHeld = selfStarts.some(
    (entry) => entry !== own && entry.unit_id === unit.id && !isSettledHere(business, entry.order_id),
  );
  // Besides such a choice, a match, a running game or unpaid rent keeps the unit taken.
  return isHeld || Boolean(unit.match ?? runningOn(unit, games)) || awaitedAt(unit, business) !== undefined;
}

function runningOn({ id }: HallUnit, games: readonly Game[]): Game | undefined {
  return games.find(({ unitId, status }) => unitId === id && status === 'main');
}

/** A finished game whose rent nobody has paid yet. */
function awaitedAt({ id }: HallUnit, business: Business): Game | undefined {
  // Cancelled games don't count, so their unit is free again at once.
  return business.hall.games.findLast(
    (game) => game.unitId === id && game.status === 'selesai' && unpaidRent(game, business) !== undefined,
  );
}

function unpaidRent({ orderIds }: Game, business: Business): string | undefined {
  // Searches from the end, because additions and overtime are billed after the package. Undefined
  // means that all is settled.
  return orderIds.findLast((id) => !isSettledHere(business, id));
}

/** What tablets see of the hall. */
export function mapOf(business: Business): ArenaMap {
  const { hall, sync, outlets } = business;
  // Read once, so that the units, the tariff and the day's totals all speak of the same moment.
  const sekarang = sync.records.now();
  const tariff = tariffAt(hall.tariffs, Date.parse(sekarang));
  return {
    unit: hall.units.map((unit) => shownUnit(unit, business, Date.parse(sekarang))),
    jenis: hall.kind,
    sebutan_unit: hall.noun,
    outlet_nama: outlets?.[0]?.name,
    arena_aktif: hall.isActive,
    sewa_aktif: hall.rentsByTime,
    nama_tarif: tariff.name,
    tarif_saat_ini: tariff.perHour,
    satuan_tarif: hall.rateUnit,
    aturan: { minimum_menit: hall.minimumMinutes },
    peringatan_menit: hall.warningMinutes,
    qr_pesan_menu: hall.guestsMayOrder,
    bayar_sewa: hall.paysWhen,
    paket: hall.packages,
    antrean: hall.queue,
    hari: totalsOf(business, sekarang),
    sekarang,
  };
}

function shownUnit(unit: HallUnit, business: Business, now: number): ArenaUnit {
  const { hall } = business;
  const game = runningOn(unit, hall.games);
  // A running game goes before unpaid rent, so a unit never shows both.
  const awaited = game ? undefined : awaitedAt(unit, business);
  const rent = awaited && rentOf(awaited, hall, now);
  return {
    unit: { id: unit.id, nama: unit.name, kelas: unit.class },
    kode_qr: unit.qr,
    kode_akses: game?.accessCode,
    laga: unit.match,
    sesi: game && shownGame(game, unit, business, now),
    menunggu_bayar: awaited && {
      order_id: unpaidRent(awaited, business)!,
      menit_main: rent!.breakdown.menit_main,
      tamu_nama: awaited.guest.name,
      selesai_pada: awaited.endedAt!,
      biaya_sewa: rent!.due,
    },
  };
}

function shownGame(game: Game, unit: HallUnit, { hall }: Business, now: number): ArenaSession {
  const { due, breakdown } = rentOf(game, hall, now);
  // Spreading a null package adds nothing, so a game by the minute has no package fields and no
  // overtime rate.
  return {
    id: game.id,
    status: game.status,
    order_id: game.orderIds[0],
    cara: game.package ? 'paket' : 'menit',
    mulai: new Date(shownStart(game)).toISOString(),
    dijeda: game.pausedAt !== null,
    jeda_mulai: game.pausedAt,
    ...(game.package && {
      paket_nama: game.package.name,
      paket_menit: game.package.minutes,
      paket_harga: game.package.price,
      lewat_per_detik: hall.overtimePerSecond,
    }),
    biaya_sewa: due,
    tamu_nama: game.guest.name,
    unit_nama: unit.name,
    tagihan_tamu_id: game.guest.billId,
    rincian: breakdown,
  };
}

function shownChoice(entry: SelfStart, business: Business): QrStartEntry {
  const { hall, sync } = business;
  const order = sync.records.find('orders', entry.order_id);
  const unit = hall.units.find(({ id }) => id === entry.unit_id)!;
  // Payment decides the status. Unpaid is "menunggu" and holds the unit; paid is "siap", or
  // "bentrok" while a game runs on that unit.
  const isPaid = isSettledHere(business, entry.order_id);
  return {
    id: entry.id,
    jenis: entry.jenis,
    status: isPaid ? (runningOn(unit, hall.games) ? 'bentrok' : 'siap') : 'menunggu',
    menahan_unit: !isPaid,
    unit_id: unit.id,
    unit_nama: unit.name,
    order_id: entry.order_id,
    nota_nomor: textOf(order?.data.local_order_number),
    metode: entry.metode,
    lunas_pada: isPaid ? order?.changedAt : null,
    pilihan_nama: entry.package?.nama ?? 'Bebas waktu',
    total: Number(order?.data.total),
    dibuat_pada: entry.dibuat_pada,
  };
}

function totalsOf({ hall, sync: { records } }: Business, now: string): ArenaMap['hari'] {
  // A record without a time counts as today's. Days are those of WIB.
  const isToday = (time: unknown) => wibDate(textOf(time) || now) === wibDate(now);
  // Sales belong to the day on which the paid order last changed, not the day it was opened.
  const sold = records
    .rows('orders')
    .filter(({ status, updated_at }) => status === 'paid' && isToday(updated_at))
    .flatMap(({ id }) => records.under('order_items', id).map(({ data }) => data));
  // Splits the same lines in two by the menu item used for rent, so both sums together make up the
  // day's sales. Cancelled lines count in neither.
  const worth = (isRent: boolean) =>
    sold
      .filter(({ menu_item_id, cancelled }) => !cancelled && (menu_item_id === RENT_ITEM_ID) === isRent)
      .reduce((sum, { subtotal }) => sum + Number(subtotal), 0);
  // A game belongs to the day of its start, so one begun at 23:30 adds none of its minutes to the
  // next day. Running games count up to now.
  const played = hall.games.filter(({ start, status }) => status !== 'batal' && isToday(start));
  return {
    pendapatan_sewa: worth(true),
    pendapatan_lain: worth(false),
    menit_terpakai: played.reduce(
      (sum, game) => sum + rentOf(game, hall, Date.parse(now)).breakdown.menit_main,
      0,
    ),
  };
}

const done = (data: unknown): Reply => ({ body: { data } });
const refused = (status: number, error: string): Reply => ({ status, body: { error } });
const busy = ({ name }: HallUnit): Reply => refused(409, `${name} sedang dipakai.`);
