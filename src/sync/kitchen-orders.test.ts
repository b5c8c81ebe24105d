/*
 * Runs a connected tablet with a fake kitchen printer against a test server and reads what comes
 * out on paper. A test puts orders and lines into the server's records with guestOrders and
 * addLine, lets syncNow fetch them, and waits for the print, the database or a notice to show the
 * outcome. The server and the printer are shared variables, made anew before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { readOutlet } from '@/db/current-outlet';
import { query, runBatch } from '@/db/database';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import { updateRow } from '@/db/statements';
import { portionId } from '@/lib/order/portion-id';
import { printedDishId } from '@/lib/order/printed-dish';
import { newId } from '@/lib/uuid';
import { savePrinterConfig } from '@/printing/printer-configs';
import { adoptOrderForKitchen } from '@/services/kitchen/adoption';
import { markItemsMade } from '@/services/kitchen/kitchen-marks';
import { newDrawerId } from '@/services/kitchen/older-version';
import {
  KOT_SWITCH_PUSAT_KEY,
  KOT_SWITCH_TABLET_KEY,
  PESAN_PENCETAK_DAPUR_DIGANTI,
  setOutsideOrderSwitch,
} from '@/services/kitchen/printer-role';
import { useKitchenPrintStore } from '@/stores/kitchen-print.store';
import { OUTLET_ID } from '#test/accounts';
import { openConnectedTablet } from '#test/central-server/connected';
import type { CentralServer } from '#test/central-server/server';
import { heldRefusals, settleByHand } from '#test/central-server/sync/reconciliation';
import { FakePrinter, plugInPrinters } from '#test/printer/fake-bluetooth';
import { textsOf } from '#test/printer/paper';
import { sinkronSedangBerjalan, syncNow } from './sync.service';

/**
 * The bill that most helpers fall back on: open, takeaway and from the server. Tests lay their own
 * fields over it.
 */
const ORDER = { id: 'pesanan-tamu', status: 'open', asal_pusat: 1, order_type: 'takeaway' };
let server: CentralServer;
let dapur: FakePrinter;

// The tablet comes first, as the printer's settings are saved in its database. Their device_id has
// to be the name under which the printer is plugged in. The store outlives a test, so it is
// emptied by hand.
beforeEach(async () => {
  server = await openConnectedTablet();
  dapur = new FakePrinter();
  plugInPrinters({ dapur });
  await savePrinterConfig({ type: 'dapur', device_id: 'dapur', chunk_send: 0 });
  useKitchenPrintStore.setState({ gagal: [], mencetak: {} });
});
// A sync may still be running when a test ends. Waiting for it keeps it out of the next test's
// database.
afterEach(async () => {
  await server.close();
  await expect.poll(sinkronSedangBerjalan).toBe(false);
});

test('a guest orders from a phone: the tablet that is named by then prints it, and each later change once', async () => {
  const { records } = server.business.sync;
  // Made before this tablet is named, while guestOrders dates its orders a second ahead: the Mie
  // must not appear among the tickets at the end.
  const before = { id: 'lama', local_order_number: 'P-000000', created_at: records.now() };
  records.store('orders', { ...ORDER, ...before, outlet_id: OUTLET_ID });
  records.store('order_items', {
    id: 'mie',
    order_id: 'lama',
    name: 'Mie',
    quantity: 1,
    unit_price: 1,
    subtotal: 1,
  });
  expect(await setOutsideOrderSwitch(KOT_SWITCH_PUSAT_KEY, true)).toEqual({ ok: true, pesan: '' });
  guestOrders();
  addLine('nasi', 'Nasi Goreng', 2);
  await syncNow(true);
  // syncNow may return before the paper is out, so each change waits for the ticket of the one
  // before.
  await until(() => ticketLines().length === 1);
  addLine('teh', 'Es Teh', 1);
  await syncNow(true);
  await until(() => ticketLines().length === 2);
  records.change('orders', ORDER.id, { status: 'cancelled' });
  await syncNow(true);
  // Two lines were printed, and the cancelled bill adds one BATAL line for each: 2 + 2 = 4.
  await until(() => ticketLines().length === 4);
  // Nothing has changed since, so this run must add no ticket.
  await syncNow(true);
  expect(ticketLines()).toEqual(['2x NASI GORENG', '1x ES TEH', 'BATAL 2x NASI GORENG', 'BATAL 1x ES TEH']);
});

// The two cases mirror each other: the mark is local and the note comes from the server, or the
// other way round. Neither side may wipe what the other has written.
test.each([
  {
    made: 'here',
    happen: async () => {
      await markItemsMade('nasi', 1, true);
      // Dated ahead, so that the server's bill is the later one.
      server.business.sync.records.change('orders', ORDER.id, { notes: 'Tanpa cabai', updated_at: soon() });
    },
  },
  {
    made: 'elsewhere',
    happen: async () => {
      const { records } = server.business.sync;
      await runBatch([updateRow('orders', ORDER.id, { notes: 'Tanpa cabai', updated_at: soon() })]);
      records.change('order_items', 'nasi', { jumlah_dibuat: 1, jumlah_diantar: 1 });
      // No field is given: the order only has to count as changed.
      records.change('orders', ORDER.id, {});
    },
  },
])('a dish that is made $made stays made while another tablet changes its bill', async ({ happen }) => {
  guestOrders();
  addLine('nasi', 'Nasi Goreng', 2);
  await syncNow(true);
  await happen();
  // More than one run, because a value that was wrongly taken over could be sent back in the next.
  // The counts have to hold at both ends.
  for (let run = 0; run < 3; run += 1) await syncNow(true);
  const made = { jumlah_dibuat: 1, jumlah_diantar: 1 };
  const { records } = server.business.sync;
  expect(records.find('orders', ORDER.id)?.data.notes).toBe('Tanpa cabai');
  expect(records.find('order_items', 'nasi')?.data).toMatchObject(made);
  // Besides the counts, nothing may be left waiting to be sent.
  expect(await query('SELECT jumlah_dibuat, jumlah_diantar, is_dirty FROM order_items')).toEqual([
    { ...made, is_dirty: 0 },
  ]);
});

test('guests have paid for a dish on two tablets, and this one prints for both: as many portions as were ordered', async () => {
  await setOutsideOrderSwitch(KOT_SWITCH_TABLET_KEY, true);
  const rice = '0b54ee1c-9f3e-4a53-8d1c-2c7ce5b0a001';
  const paid = { status: 'paid', asal_pusat: 0, owner_device_id: 'perangkat-2' };
  guestOrders({ ...paid, id: 'semua', local_order_number: 'K2-20260307-0001' });
  addLine(rice, 'Nasi Goreng', 2, 'semua');
  guestOrders({ ...paid, id: 'sebagian', local_order_number: 'K3-20260307-0001' });
  // The id is derived from the rice line of the other bill, which ties this portion to that dish.
  // So the 1 here is part of the 2 there, and the paper shows 2 portions, not 3.
  addLine(portionId({ id: rice, quantity: 2 }, [], 'sebagian'), 'Nasi Goreng', 1, 'sebagian');
  await syncNow(true);
  await until(() => ticketLines().length === 1);
  for (const id of ['semua', 'sebagian']) server.business.sync.records.change('orders', id, {});
  // A ticket that must not come can't be waited for. This later order gives the test something to
  // wait for before it looks at the whole paper.
  guestOrders({ ...paid, id: 'berikut', local_order_number: 'K2-20260307-0002' });
  addLine(newId(), 'Es Teh', 1, 'berikut');
  await syncNow(true);
  await until(() => ticketLines().includes('1x ES TEH'));
  expect(ticketLines()).toEqual(['2x NASI GORENG', '1x ES TEH']);
});

test('two tablets take money for a bill: a dish that only the other payment has is printed here once, before and after the owner decides', async () => {
  await setOutsideOrderSwitch(KOT_SWITCH_TABLET_KEY, true);
  const { business } = server;
  // The number is a parameter, as a second bill of the same tablet follows at the end.
  const taken = (local_order_number: string) => ({
    asal_pusat: 0,
    owner_device_id: 'perangkat-2',
    local_order_number,
  });
  guestOrders(taken('K2-20260307-0001'));
  addLine(newId(), 'Nasi Goreng', 2);
  await syncNow(true);
  await until(() => ticketLines().length === 1);
  // Paid here with one receipt code while the server gets another: the two payments of one bill
  // contradict each other.
  await runBatch([updateRow('orders', ORDER.id, { status: 'paid', struk_kode: 'sini', updated_at: soon() })]);
  addLine(newId(), 'Es Teh', 1);
  business.sync.records.change('orders', ORDER.id, { status: 'paid', struk_kode: 'lain' });
  await syncNow(true);
  await until(() => ticketLines().length === 2);
  // The refusal may take more than one run to reach the server's list, and it has to be there
  // before it can be settled.
  while (heldRefusals(business).length === 0) await syncNow(true);
  settleByHand(business, heldRefusals(business)[0]!);
  for (let run = 0; run < 2; run += 1) await syncNow(true);
  // The other payment stands after the decision, so this tablet has replaced its own. That
  // exchange must not print the dishes again.
  expect(await query('SELECT struk_kode FROM orders')).toEqual([{ struk_kode: 'lain' }]);
  guestOrders({ ...taken('K2-20260307-0002'), id: 'berikut' });
  addLine(newId(), 'Kopi', 1, 'berikut');
  await syncNow(true);
  await until(() => ticketLines().includes('1x KOPI'));
  expect(ticketLines()).toEqual(['2x NASI GORENG', '1x ES TEH', '1x KOPI']);
});

test.each([
  ['another table’s', 'Meja A1'],
  ['a game’s', 'Biliar 2'],
])(
  'a tablet without a printer brings a dish to %s bill: the one that prints for it says so, once',
  async (_, place) => {
    // Read from the place's name, so a new case for a game has to begin with 'Biliar'.
    const isToGame = place.startsWith('Biliar');
    await setOutsideOrderSwitch(KOT_SWITCH_TABLET_KEY, true);
    const { records } = server.business.sync;
    records.store('dining_rooms', { id: 'teras', outlet_id: OUTLET_ID, name: 'Teras' });
    // Seats a bill at a table. The id doubles as the last digit of the number: '7' becomes
    // K2-20260307-0007, which the reasons and notes below refer to. What is given as more wins
    // over the rest.
    const take = (id: string, table: string, more = {}) => {
      records.store('dining_tables', { id: table, room_id: 'teras', table_number: table });
      const own = { asal_pusat: 0, owner_device_id: 'perangkat-2', order_type: 'dine_in', table_id: table };
      guestOrders({ ...own, id, local_order_number: `K2-20260307-000${id}`, ...more });
    };
    const rice = newId();
    take('1', 'A1');
    addLine(newId(), 'Es Teh', 1, '1');
    take('3', 'A3');
    addLine(rice, 'Nasi Goreng', 1, '3');
    await syncNow(true);
    await until(() => ticketLines().length === 2);

    // The dish keeps a trace of its origin: this id comes from the rice line of bill 3 and is
    // meant for bill 7.
    const moved = portionId({ id: rice, quantity: 1 }, [], '7');
    const off = (id: string, cancel_reason: string) =>
      records.change('order_items', id, { cancelled: 1, cancel_reason });
    const reason = 'Digabung ke nota K2-20260307-0001';
    const notes = 'Dipindah dari bill K2-20260307-0003';
    // For a game, bill 7 is the destination itself, without a table. For another table it is only
    // a step between: it is cancelled at once, and its dish goes on to bill 1.
    take(
      '7',
      'A3',
      isToGame
        ? { table_id: '', arena_sesi_id: 'main', arena_meja: place, notes: `${notes} ke bill Arena` }
        : { status: 'cancelled', void_reason: reason, notes },
    );
    addLine(moved, 'Nasi Goreng', 1, '7');
    off(rice, 'Dipisah ke nota K2-20260307-0007');
    if (!isToGame) {
      off(moved, reason);
      // Derived from the moved line, not from the first one, so the chain runs from bill 3 through
      // 7 to 1.
      addLine(portionId({ id: moved, quantity: 1 }, [], '1'), 'Nasi Goreng', 1, '1');
    }
    for (const id of ['1', '3', '7']) records.change('orders', id, { updated_at: soon() });
    const notices = () => textsOf(dapur.paper).filter((text) => /PINDAH|GABUNG/.test(text));
    await syncNow(true);
    await until(() => notices().length > 0);
    // Bill 7 comes once more; the notice must not be repeated.
    records.change('orders', '7', { updated_at: soon() });
    await syncNow(true);
    // The notice names where the dish was and where it ends up. [^] also matches line breaks,
    // which a dot would not.
    expect(notices()).toEqual([expect.stringMatching(new RegExp(`PINDAH PESANAN[^]*A3[^]*ke ${place}`))]);
    // The third line, in mixed case and indented, is the dish as the notice shows it. A second
    // ticket would add another in capitals.
    expect(ticketLines().map((line) => line.trim())).toEqual([
      '1x ES TEH',
      '1x NASI GORENG',
      '1x Nasi Goreng',
    ]);
  },
);

// After the title come the id of the other tablet's drawer, the code in the bill's number, the
// device that owns the bill now, and whether this tablet prints. The kind of drawer id stands for
// the other tablet's version.
test.each([
  ['an older version prints what comes to a bill that it has taken over', newId(), 'K2', 'perangkat-1', true],
  [
    'an older version leaves a bill of its own to whoever has taken it over',
    newId(),
    'K1',
    'perangkat-2',
    false,
  ],
  ['the same version leaves a bill to whoever took it', newDrawerId(), 'K2', 'perangkat-1', false],
  ['the same version prints what comes to its own', newDrawerId(), 'K1', 'perangkat-2', true],
])('a tablet beside one with %s', async (_case, drawer, taker, owner_device_id, isPrinted) => {
  // This tablet is K1 and perangkat-1; K2 and perangkat-2 are the other one.
  await runBatch([settingUpsertStatement('device_code', 'K1')]);
  const { business } = server;
  business.devices.push({ id: 'perangkat-2', code: 'K2', token: 'lain', name: 'Kasir Belakang' });
  const opened = { status: 'open', opened_at: new Date().toISOString(), outlet_id: OUTLET_ID };
  const sender = { device: 'perangkat-2', epoch: '', version: 1 };
  // Stored as sent by the other tablet, so that the drawer counts as that one's.
  business.sync.records.store('shifts', { id: drawer, ...opened }, sender);
  guestOrders({ asal_pusat: 0, owner_device_id, local_order_number: `${taker}-20260307-0001` });
  addLine(printedDishId(newId()), 'Nasi Goreng', 1);
  await syncNow(true);
  // Adopted between the two dishes: the first belongs to what was there already, and only the Es
  // Teh is an addition that somebody has to print.
  await adoptOrderForKitchen(ORDER.id);
  addLine(newId(), 'Es Teh', 1);
  await syncNow(true);
  // The dish is noted in either case, with 0 if it is printed here and 1 if it is left to the
  // other tablet. So the test can wait for a row even where no ticket comes.
  const told = () => query("SELECT dari_luar AS isElsewhere FROM kot_tercetak WHERE nama = 'Es Teh'");
  await vi.waitUntil(async () => (await told()).length === 1, { timeout: 60_000 });
  expect(await told()).toEqual([{ isElsewhere: isPrinted ? 0 : 1 }]);
});

test('another tablet is named: this one stops and says so', async () => {
  await setOutsideOrderSwitch(KOT_SWITCH_PUSAT_KEY, true);
  // Makes sure that this tablet was named at all, or the change below would prove nothing.
  expect(await readOutlet(OUTLET_ID)).toMatchObject({ kot_pencetak_pusat: 'perangkat-1' });
  server.business.sync.records.change('outlets', OUTLET_ID, { kot_pencetak_pusat: 'perangkat-2' });
  guestOrders();
  addLine('nasi', 'Nasi Goreng', 2);
  const notices = () => useKitchenPrintStore.getState().gagal.map(({ pesan }) => pesan);
  // A pull that began within the same moment as the switch doesn't count.
  await vi.waitUntil(
    async () => {
      // Repeated until the notice is there, since a single run may not count.
      await syncNow(true);
      return notices().includes(PESAN_PENCETAK_DAPUR_DIGANTI);
    },
    { timeout: 60_000 },
  );
  // The switch here goes off by itself, without a call of setOutsideOrderSwitch.
  expect(await readSetting(KOT_SWITCH_PUSAT_KEY)).toBe('0');
  await syncNow(true);
  // The guest's dish came in meanwhile, and this tablet must leave it alone.
  expect(ticketLines()).toEqual([]);
});

test('without the server no tablet is named, so that no two print the same', async () => {
  await server.close();
  expect(await setOutsideOrderSwitch(KOT_SWITCH_PUSAT_KEY, true)).toEqual({
    ok: false,
    pesan:
      'Tablet ini belum bisa ditunjuk sebagai pencetak. Tidak bisa menghubungi pusat. Periksa sambungan internet lalu coba lagi.',
  });
  // Null, not '0': the failed attempt has written nothing.
  expect(await readSetting(KOT_SWITCH_PUSAT_KEY)).toBeNull();
});

/**
 * Dated a second ahead, so that the order is newer than a switch that was set just before. Fields
 * that are passed replace the usual ones.
 */
function guestOrders(order: Record<string, string | number> = {}): void {
  const { records } = server.business.sync;
  const created_at = new Date(Date.now() + 1000).toISOString();
  const known = { ...ORDER, outlet_id: OUTLET_ID, local_order_number: 'P-000001', created_at };
  records.store('orders', { ...known, ...order });
}

/**
 * The order has to be stored first, because it is changed along with its new line. The subtotal
 * follows the quantity: 2 portions at 10000 give 20000.
 */
function addLine(id: string, name: string, quantity: number, order_id = ORDER.id): void {
  const { records } = server.business.sync;
  const created_at = records.now();
  const price = { unit_price: 10_000, subtotal: 10_000 * quantity };
  const line = { id, order_id, name, quantity, ...price, notes: 'Pedas' };
  records.store('order_items', { ...line, discount_amount: 0, cancelled: 0, status: 'pending', created_at });
  records.change('orders', order_id, { updated_at: created_at });
}

/** However busy the machine is. */
const until = (isSo: () => boolean) => vi.waitUntil(isSo, { timeout: 60_000 });

/**
 * Later than whatever the test has stamped with the present time so far.
 */
const soon = () => new Date(Date.now() + 2000).toISOString();

function ticketLines(): string[] {
  // Takes whole lines that have a digit, an x and a space, such as '2x NASI GORENG' or 'BATAL 2x
  // NASI GORENG'. A note like 'Pedas' doesn't match, and paper without dishes gives nothing.
  return textsOf(dapur.paper).flatMap((text) => text.match(/^.*\dx .+$/gm) ?? []);
}
