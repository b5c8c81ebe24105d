import type { Page } from 'playwright-core';
import type { Game } from '#test/central-server/arena/hall';
import { openCarWash } from '#test/central-server/arena/car-wash';
import { chooseByPhone } from '#test/central-server/arena/games';
import type { CentralServer } from '#test/central-server/server';
import { addLine, newBill } from '#test/central-server/sync/new-bill';
import { openShift } from './business';
import { joinServer, shareMasters } from './linked-tablet';

const MINUTE_MS = 60_000;

/** A Saturday evening: guests eat, play and have their cars washed, others have paid, and some of them came back. */
export async function fillHouse(page: Page, server: CentralServer): Promise<void> {
  await openShift(page, '200000');
  await page.evaluate(async () => {
    const { paySavedBills } = await appDatabase.savedBills();
    await paySavedBills(4);
  });
  await page.evaluate(seatGuests);
  openCarWash(server.business);
  await shareMasters(page, server);
  fillHall(server);
  fillCarWash(server);
  await joinServer(page, server);
}

/** One game of each kind: time that runs, a package with much time left, nearly over, over, paused and not begun. */
function fillHall({ business }: CentralServer): void {
  const { hall } = business;
  hall.units = Array.from({ length: 7 }, (_, at) => ({
    id: `unit-${at + 1}`,
    name: `Meja ${at + 1}`,
    class: at > 4 ? 'VIP' : 'Reguler',
    qr: `qr-${at + 1}`,
  }));
  const game = (place: number, guest: string, minutes: number, changes: Partial<Game> = {}): Game => {
    const start = new Date(Date.now() - minutes * MINUTE_MS).toISOString();
    return {
      id: `main-${place}`,
      unitId: `unit-${place}`,
      status: 'main',
      start,
      pauses: [],
      enteredAt: start,
      pausedAt: null,
      endedAt: null,
      guest: { name: guest, phone: '' },
      package: null,
      accessCode: '4821',
      orderIds: [],
      ...changes,
    };
  };
  const hour = { name: 'Paket 1 jam', minutes: 60, price: 28_000 };
  hall.games = [
    game(1, 'Andi', 61),
    game(2, 'Sari', 20, { package: hour }),
    game(3, 'Budi Santoso', 55, { package: hour }),
    game(4, 'Dewi', 75, { package: hour }),
    game(5, 'Rudi', 30, { pausedAt: new Date(Date.now() - 5 * MINUTE_MS).toISOString() }),
  ];
  chooseByPhone(business, 'unit-6', 'paket-1', 'kasir');
  const since = new Date(Date.now() - 8 * MINUTE_MS).toISOString();
  hall.queue = [{ id: 'tunggu', nama: 'Wati', jumlah_orang: 4, dibuat_pada: since }];
}

function fillCarWash({ business }: CentralServer): void {
  const { carWash, sync } = business;
  const [outlet] = business.outlets!;
  const vehicles = [
    ['B1750TRC', 'antre', 5],
    ['D4412XY', 'antre', 50],
    ['B88KO', 'dicuci', 25],
    ['F2231ABC', 'selesai', 70],
  ] as const;
  for (const [index, [plat, status, minutes]] of vehicles.entries()) {
    const since = new Date(Date.now() - minutes * MINUTE_MS).toISOString();
    const order = newBill(business, { outlet_id: outlet!.id, customer_name: plat });
    addLine(business, order.id, sync.records.find('menu_items', 'cuci-mobil')!.data, 1);
    carWash.vehicles.push({
      id: `mobil-${index}`,
      nomor: index + 1,
      plat,
      jenis: 'mobil',
      layanan: ['Cuci Mobil'],
      nama: 'Pak Hendra',
      status,
      masuk_pada: since,
      mulai_pada: status === 'antre' ? null : since,
      selesai_pada: status === 'selesai' ? since : null,
      pencuci_id: status === 'antre' ? null : 'pencuci-1',
      order_id: String(order.id),
    });
  }
}

/** Runs in the browser. */
async function seatGuests(): Promise<void> {
  const { getFirst, insertRow, query, run, runBatch } = appDatabase;
  await run('UPDATE outlets SET tagih_hanya_dibuat = 0, payment_credit = 1');
  const { id: outlet_id } = (await getFirst<{ id: string }>('SELECT id FROM outlets'))!;
  const { id: shift_id, user_id } = (await getFirst<{ id: string; user_id: string }>(
    "SELECT id, user_id FROM shifts WHERE status = 'open'",
  ))!;
  const tables = await query<{ id: string }>('SELECT id FROM dining_tables ORDER BY table_number LIMIT 3');
  const dishes = await query<{ id: string; name: string; base_price: number }>(
    `SELECT id, name, base_price FROM menu_items WHERE is_active = 1 AND is_bundle = 0
     ORDER BY LENGTH(name) DESC, name LIMIT 3`,
  );
  // All of it is of this day: soon after midnight, its minutes are shorter.
  const sinceMidnight = Date.now() - new Date().setHours(0, 0, 0, 0);
  const minute = Math.min(60_000, sinceMidnight / 100);
  const time = (minutes: number) => new Date(Date.now() - minutes * minute).toISOString();
  const bill = (
    number: number,
    minutes: number,
    changes: Partial<Parameters<typeof insertRow<'orders'>>[1]>,
    made = 0,
  ) => {
    const id = `nota-${number}`;
    const total = dishes.reduce((sum, { base_price }) => sum + 2 * base_price, 0);
    return [
      insertRow('orders', {
        id,
        local_order_number: `K1-20261225-${String(number).padStart(4, '0')}`,
        outlet_id,
        shift_id,
        user_id,
        order_type: 'dine_in',
        status: 'open',
        subtotal: total,
        total,
        created_at: time(minutes),
        ...changes,
      }),
      ...dishes.map((dish, at) =>
        insertRow('order_items', {
          id: `${id}-${at}`,
          order_id: id,
          menu_item_id: dish.id,
          name: dish.name,
          unit_price: dish.base_price,
          quantity: 2,
          subtotal: 2 * dish.base_price,
          status: at < made ? 'ready' : 'pending',
          jumlah_dibuat: at < made ? 2 : 0,
          ready_at: at < made ? time(minutes - 5) : null,
          created_at: time(minutes),
        }),
      ),
    ];
  };
  await runBatch([
    ...bill(501, 95, { table_id: tables[0]!.id, customer_name: 'Keluarga Kusumawardhani' }, 3),
    ...bill(502, 20, { table_id: tables[1]!.id }, 1),
    ...bill(503, 4, { table_id: tables[2]!.id, customer_name: 'Bu Ratna' }),
    ...bill(504, 72, { order_type: 'takeaway', customer_name: 'Pak Slamet' }, 2),
    ...bill(505, 40, { order_type: 'delivery', customer_name: 'Sinta', delivery_fee: 8000 }, 3),
    ...bill(506, 6, { order_type: 'takeaway' }),
    ...bill(
      507,
      60,
      { order_type: 'takeaway', status: 'paid', payment_method: 'credit', customer_name: 'Ratna' },
      3,
    ),
    ...bill(
      508,
      70,
      { order_type: 'takeaway', status: 'paid', payment_method: 'qris', refunded_at: time(50) },
      3,
    ),
    ...bill(509, 80, { order_type: 'takeaway', status: 'voided' }, 3),
    insertRow('receivables', {
      id: 'bon',
      outlet_id,
      order_id: 'nota-507',
      customer_name: 'Ratna',
      amount: 100_000,
      status: 'open',
      created_at: time(60),
    }),
  ]);
}
