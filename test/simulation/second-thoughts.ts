/*
 * Makes one change on a tablet, either to an open bill that has been sent already or to something
 * in a table that still has unsent rows. changeAgain first asks the tablet's database which tables
 * of CHANGES have such rows and offers only their changes, so newestUnsent finds a row when its
 * callers here ask for one.
 */
import { textOf } from '@/lib/parse-object';
import { changeMember, changePrice, clock } from './back-room';
import { changeBill, cook } from './bills';
import type { Cashier, Happening } from './cashier';
import { changeShift, paySupplier, takeBackExpense } from './drawer';

/** While the tablet syncs, people change what is just on its way, and bills of which the server's copy comes back. */
export function changeAgain(cashier: Cashier): Promise<string> {
  const { database } = cashier.tablet;
  const isUnsent = (table: string) =>
    database.selectValue(`SELECT 1 FROM ${table} WHERE is_dirty = 1 LIMIT 1`) === 1;
  const unsent = CHANGES.filter(([table]) => isUnsent(table)).map(([, change]) => change);
  // The sent bill stands in the list three times to weigh more: with two unsent tables it has
  // three entries of five. It also keeps the list from being empty.
  return cashier.one([changeSentBill, changeSentBill, changeSentBill, ...unsent])!(cashier);
}

const changeSentBill: Happening = (cashier) => {
  const sent = `SELECT id FROM orders WHERE is_dirty = 0 AND status IN ('open', 'ready') ORDER BY synced_at DESC`;
  // changeBill is given only the cashier, so the bill is handed over as lastBill. Where no sent
  // bill is open, the earlier lastBill stays.
  cashier.lastBill = textOf(cashier.tablet.database.selectValue(sent)) || cashier.lastBill;
  return changeBill(cashier);
};

const changeCustomer: Happening = async (cashier) => {
  const { tablet, world, counter } = cashier;
  const id = newestUnsent(cashier, 'customers');
  const name = `Bu Ani ${world.random(100)}`;
  await tablet.app.saveCustomer({ id, name, outletId: counter.outlet.id, userId: counter.owner });
  return `customer ${id} is called ${name}`;
};

const changeReservation: Happening = async (cashier) => {
  const id = newestUnsent(cashier, 'dining_reservations');
  const customerName = `Tamu ${cashier.world.random(100)}`;
  await cashier.tablet.app.updateTableReservation(id, { customerName }, cashier.counter.owner);
  return `${id} is for ${customerName}`;
};

const CHANGES: readonly (readonly [table: string, change: Happening])[] = [
  ['expenses', takeBackExpense],
  ['shifts', changeShift],
  ['purchase_orders', paySupplier],
  ['attendances', clock],
  ['loyalty_members', changeMember],
  ['customers', changeCustomer],
  ['dining_reservations', changeReservation],
  ['menu_items', changePrice],
  ['order_items', cook],
];

function newestUnsent({ tablet: { database } }: Cashier, table: string): string {
  // Goes by rowid, the order of insertion, as an id needn't tell which row is newer.
  return textOf(database.selectValue(`SELECT id FROM ${table} WHERE is_dirty = 1 ORDER BY rowid DESC`));
}
