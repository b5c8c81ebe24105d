import { groupBy } from '@/lib/group-by';
import { textOf } from '@/lib/parse-object';
import { isSeated } from '@/pages/kasir/reservations/reservation-texts';
import type { Row } from '#test/central-server/sync/records';
import type { Evening } from '#test/simulation/deposit-evening';
import { isDecided, type Party } from './party';
import type { Waiter } from './waiter';

/** What is wrong once all have been in touch again. */
export async function judgeEvening(evening: Evening): Promise<string[]> {
  const faults = [...(await wrongDeposits(evening)), ...(await wrongNotices(evening))];
  for (const waiter of evening.waiters) {
    faults.push(
      ...(await wrongDrawer(waiter)),
      ...differingBills(evening, waiter),
      ...(await wrongPlaces(evening, waiter)),
    );
  }
  return faults;
}

/** Each deposit pays one bill of those who paid it, or somebody is told. Who comes again may have several. */
async function wrongDeposits({ business, parties, bills, waiters }: Evening): Promise<string[]> {
  const { records } = business.sync;
  const faults: string[] = [];
  for (const [name, bookings] of groupBy(
    parties.filter(({ dp }) => dp > 0),
    (party) => party.name,
  )) {
    let [tooMany, voided] = [0, 0];
    for (const { booking } of bookings) {
      const reservation = records.find('dining_reservations', booking)?.data;
      const carriers = records
        .rows('orders')
        .filter((one) => one.reservation_id === booking && Number(one.deposit_amount ?? 0) > 0);
      // Whoever gets the money for a bill back gets the deposit with it.
      const paid = carriers.filter(({ status }) => status === 'paid');
      const isStrangers = ({ id }: Row) =>
        ![...(bills.get(textOf(id))?.eaters ?? [])].some((eater) => eater.name === name);
      if (paid.some(isStrangers)) faults.push(`strangers have paid with the deposit of ${name}`);
      tooMany += Math.max(0, paid.length - (reservation?.dp_nasib ? 0 : 1));
      // One of them may have been voided after that.
      voided += carriers.filter(({ status }) => status === 'voided').length;
    }
    const told = await noticesOf(waiters, `DP ${name} `);
    if (told < tooMany || told > tooMany + voided) {
      faults.push(`${name}'s deposits paid ${tooMany} bills too many, and ${told} notices say so`);
    }
  }
  return faults;
}

/** Whoever has paid the whole price, though with a deposit, gets it back. */
async function wrongNotices({ business, parties, waiters }: Evening): Promise<string[]> {
  const { records } = business.sync;
  const faults: string[] = [];
  for (const [name, bookings] of groupBy(parties, (party) => party.name)) {
    let [forgotten, free] = [0, 0];
    for (const { dp, booking, usedFor } of bookings) {
      const { order_id: orderId, status } = records.find('dining_reservations', booking)?.data ?? {};
      const bill = records.find('orders', orderId)?.data;
      if (dp > 0 && !usedFor && status === 'completed' && bill?.status === 'paid') forgotten += 1;
      // Once their bill is voided, it is theirs again, whoever was told of it before.
      const isFree = records
        .rows('orders')
        .some((one) => (one.reservation_id === booking || one.id === orderId) && one.status === 'voided');
      if (isFree) free += 1;
    }
    const told = await noticesOf(waiters, `${name} sudah membayar DP`);
    // Nobody can know which of their bookings they have used up.
    if (told < forgotten - free || told > forgotten + free + bookings.length - 1) {
      faults.push(`${told} notices say that ${name}'s deposit was forgotten, and it was ${forgotten} times`);
    }
  }
  return faults;
}

async function noticesOf(waiters: readonly Waiter[], beginning: string): Promise<number> {
  let count = 0;
  for (const { app } of waiters) {
    const notices = await app.listKeptNotices();
    count += notices.filter(({ pesan }) => pesan.startsWith(beginning)).length;
  }
  return count;
}

async function wrongDrawer({ app, counter, drawer }: Waiter): Promise<string[]> {
  const expected = await app.readExpectedCash(counter.shiftId);
  return expected === drawer ? [] : [`the drawer holds ${drawer}, and should hold ${expected}`];
}

function differingBills({ business }: Evening, { tablet }: Waiter): string[] {
  return business.sync.records.rows('orders').flatMap((order) => {
    const id = textOf(order.id);
    const here = tablet.database.selectObject('SELECT * FROM orders WHERE id = ?', [id]);
    const [own, there] = [here, order].map(paidText);
    return own === there ? [] : [`${id} is ${own} here, and ${there} at the server`];
  });
}

function paidText(order: Row | undefined): string {
  if (order?.status !== 'paid') return textOf(order?.status);
  return `paid ${Number(order.total)} less ${Number(order.deposit_amount ?? 0)}`;
}

/** The plan and the day's list say who sits where, as people have noted it, and agree with each other. */
async function wrongPlaces(evening: Evening, { app, counter }: Waiter): Promise<string[]> {
  const rooms = await app.listRoomsWithTables(counter.outlet.id);
  const tables = rooms.flatMap(({ meja }) => meja);
  const listed = await app.listTodayTableReservations(counter.outlet.id);
  const faults = evening.parties.flatMap((party) => {
    // They sit where their bill stands, or it isn't known as theirs before it is paid.
    if (evening.billsOf(party).some(({ state }) => state === 'open')) return [];
    const guests = listed.find(({ id }) => id === party.booking);
    if (!guests) return [];
    const isListed = isSeated(guests);
    const shownAt = tables.find(({ reservasi_duduk }) => reservasi_duduk?.id === party.booking)?.id;
    const told = `${party.name} ${isListed ? 'sit' : 'don’t sit'} at ${guests.table_id} by the list, at ${shownAt} by the plan`;
    return placesOf(evening, party).includes(isListed ? guests.table_id : null) ? [] : [told];
  });
  // Whoever has a bill may have joined others with it.
  const seated = listed.filter((guests) => isSeated(guests) && guests.bill === 'none');
  const taken = new Set(seated.map((guests) => guests.table_id));
  for (const { id, status, open_order, reservasi_duduk } of tables) {
    const isTaken = open_order !== null || taken.has(id);
    if ((status === 'occupied') !== isTaken) {
      faults.push(`${id} is ${status}, with ${reservasi_duduk?.customer_name ?? 'nobody'} there`);
    }
  }
  return faults;
}

/** Where staff may take them to sit; null for nowhere. */
function placesOf(evening: Evening, party: Party): readonly (string | null)[] {
  // Two tablets that can't hear of each other may note two tables: one of them stays.
  const seats = party.seatedBy.size > 1 ? party.seats : [party.seatedAt];
  const bills = evening.billsOf(party);
  // Another tablet may have noted that they won't come, or taken their money.
  const isOverElsewhere = isDecided(party) || bills.some(({ state }) => state === 'paid');
  // Nobody has seen those leave who didn't order, or change tables; whoever is served there later tells it.
  const mayBeGone = party.state === 'gone' || party.hasSlipped || isOverElsewhere;
  if (party.seatedAt) return mayBeGone ? [...seats, null] : seats;
  // Nobody had to ask whose that was.
  const isUnclear = bills.some(({ state, isUnheard }) => state === 'undone' && isUnheard);
  // Nor can anybody know which of their bookings they have used up.
  const comeAgain = evening.parties.some((other) => other !== party && other.name === party.name);
  const isLost = party.isAstray || (party.hasSlipped && bills.some(({ isUnheard }) => isUnheard));
  return isUnclear || isLost || comeAgain ? [party.tableId, ...party.seats, null] : [null];
}
