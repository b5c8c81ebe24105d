import type { Business } from '#test/central-server/business';
import { ORDER_CHILDREN } from './orders';
import { TRANSACTION_TABLES } from './pull';

/** Customers stay, and goods given to another outlet are that one's too. */
const KEPT: readonly string[] = ['customers', 'stock_transfers', 'stock_transfer_items'];

/** What has happened at the outlet goes, for all its tablets; what it sells, and to whom, stays. */
export function emptyOutlet(business: Business): void {
  const { sync, resetCounters, outlets } = business;
  const { records } = sync;
  for (const table of [...ORDER_CHILDREN, ...TRANSACTION_TABLES]) {
    if (KEPT.includes(table)) continue;
    for (const [id, { data }] of records.table(table)) {
      if (!data.outlet_id || records.find('outlets', data.outlet_id)) records.remove(table, id);
    }
  }
  const id = outlets?.[0]?.id ?? '';
  resetCounters[id] = (resetCounters[id] ?? 0) + 1;
  business.guestPayments = [];
}
