import { openCarWash } from '#test/central-server/arena/car-wash';
import { mapOf } from '#test/central-server/arena/games';
import type { Business } from '#test/central-server/business';
import { isSettledHere } from '#test/central-server/sync/new-bill';
import type { CarWashActor } from '@/arena/car-wash';
import { freeUnits } from '@/lib/arena/unit-state';
import { textOf } from '@/lib/parse-object';
import type { Cashier } from './cashier';
import type { Counters } from './counters';
import { anyDishes } from './dishes';

/** The business has tables to play at, a car wash and a raffle. */
export function openHall(business: Business): void {
  openCarWash(business);
  const rule = { syarat_penonton: 'bebas', aturan_penonton: 'barang', urutan_terakhir: 0 };
  Object.assign(business.raffles, {
    isActive: true,
    draws: ['mei', 'juni'].map((id) => ({ id, ...rule })),
  });
}

/** Guests play, order something, and stop. Their bills are paid like all others. */
export async function serveHall(cashier: Cashier): Promise<string> {
  const { tablet, counter, world } = cashier;
  const { app } = tablet;
  const answer = await app.fetchArenaMap();
  const session = cashier.one(answer.peta.unit.flatMap(({ sesi }) => sesi ?? []));
  if (!session || world.random(3) === 0) {
    const free = cashier.one(freeUnits(answer));
    const chosen = world.random(2) ? cashier.one(answer.peta.paket) : undefined;
    if (!free) return 'no free table';
    const { id } = await app.startArenaSession({
      unit_id: free.unit.id,
      cara: chosen ? 'paket' : 'menit',
      paket_id: chosen?.id ?? '',
      tamu_nama: `Tamu ${world.random(1000)}`,
      tamu_hp: '081234567890',
      antrean_id: '',
      user_id: counter.owner,
    });
    return `a game begins on ${free.unit.nama} (${id})`;
  }
  if (world.random(2)) {
    const { unit } = answer.peta.unit.find(({ sesi }) => sesi === session)!;
    await app.finishArenaSession(session.id, counter.owner, unit.id);
    return `the game on ${session.unit_nama} is over`;
  }
  const { payment: _, ...bill } = app.cashSale(counter, await anyDishes(cashier));
  const arena = { sesiId: session.id, meja: session.unit_nama };
  const { orderId } = await app.saveOrderOpen({ ...bill, deliveryPartnerId: null, arena });
  return `${session.unit_nama} ordered ${orderId}`;
}

/** A vehicle comes in, or the next step is done with one that is here. */
export async function washVehicles(cashier: Cashier): Promise<string> {
  const { tablet, counter, world } = cashier;
  const { app } = tablet;
  const actor: CarWashActor = { id: counter.owner, role: 'owner', hak: () => true };
  const vehicle = cashier.one(
    (await app.fetchCarWashBoard(actor)).filter(({ status }) => status !== 'diambil'),
  );
  if (!vehicle || world.random(3) === 0) {
    const { layanan } = await app.fetchCarWashConfig();
    const service = cashier.one(layanan);
    if (!service) return 'no car wash here';
    const form = { jenis: 'mobil', nama: 'Ratna', hp: '', catatan: '', bayarNanti: true } as const;
    const plat = `B ${world.random(10_000)} X`;
    const keys = new app.IdempotencyKeys();
    const { unit } = await app.registerVehicle({ ...form, plat, layanan: [service.id] }, actor, keys);
    return `${unit.plat} is to be washed (${unit.order_id})`;
  }
  const next = { antre: 'mulai', dicuci: 'selesai' } as const;
  const step = next[vehicle.status as keyof typeof next] ?? 'diambil';
  await app.carWashAction(vehicle.id, step, actor);
  return `${vehicle.plat}: ${step}`;
}

/** Each coupon is known to the server once its sale is, as the one that the tablet has given out. */
export function couponFaults({ raffles, sync }: Business, { tablet: { database } }: Counters): string[] {
  const coupons = database.selectObjects(
    `SELECT nomor, status, order_id, (SELECT is_dirty FROM orders WHERE id = order_id) AS waits
     FROM arena_kupon_lokal`,
  );
  return coupons.flatMap(({ nomor, status, order_id, waits }) => {
    const known = raffles.coupons.get(textOf(nomor));
    const isRight = known
      ? known.orderId === order_id
      : waits === 1 || !sync.records.find('orders', order_id);
    return isRight
      ? []
      : [`coupon ${textOf(nomor)} is ${textOf(status)}, and the server has ${String(known?.orderId)}`];
  });
}

/** What is paid here keeps no table and no vehicle waiting. */
export function unpaidFaults(business: Business, { tablet: { database } }: Counters): string[] {
  const tables = mapOf(business).unit.flatMap(({ menunggu_bayar }) => menunggu_bayar?.order_id ?? []);
  const vehicles = business.carWash.vehicles.map(({ order_id }) => order_id);
  const unpaid = [...tables, ...vehicles.filter((id) => !isSettledHere(business, id))];
  const paid = "SELECT 1 FROM orders WHERE id = ? AND status NOT IN ('open', 'ready') AND is_dirty = 0";
  return unpaid
    .filter((id) => database.selectValue(paid, [id]) === 1)
    .map((id) => `${id} is paid here, and still waited for`);
}
