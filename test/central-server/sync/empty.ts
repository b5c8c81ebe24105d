import type { Business } from '#test/central-server/business';
import { isPaidAt } from '#test/central-server/guest-payments';
import { isForOutlet } from './outlets';
import { TRANSACTION_TABLES } from './pull';
import { ORDER_CHILDREN } from './records';

/** Customers stay, and goods given to another outlet are that one's too. */
const KEPT: readonly string[] = ['customers', 'stock_transfers', 'stock_transfer_items'];

/** What has happened at the outlet goes, for all its tablets; what it sells, and to whom, stays. */
export function emptyOutlet(business: Business, outletId: string): void {
  const { sync, resetCounters } = business;
  const { records } = sync;
  business.guestPayments = business.guestPayments.filter((payment) => !isPaidAt(outletId, payment, business));
  for (const table of [...ORDER_CHILDREN, ...TRANSACTION_TABLES]) {
    if (KEPT.includes(table)) continue;
    for (const [id, { data }] of records.table(table)) {
      if (isForOutlet(records, table, data, outletId)) records.remove(table, id);
    }
  }
  resetCounters[outletId] = (resetCounters[outletId] ?? 0) + 1;
}
