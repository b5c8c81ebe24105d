import type { Business } from '#test/central-server/business';
import { ORDER_CHILDREN } from './orders';
import { TRANSACTION_TABLES } from './pull';

/** What has happened at the outlet goes, for all its tablets; what it sells, and to whom, stays. */
export function emptyOutlet(business: Business): void {
  const { sync, resetCounters, outlets } = business;
  for (const table of [...ORDER_CHILDREN, ...TRANSACTION_TABLES]) {
    if (table === 'customers') continue;
    for (const id of sync.records.table(table).keys()) sync.records.remove(table, id);
  }
  const id = outlets?.[0]?.id ?? '';
  resetCounters[id] = (resetCounters[id] ?? 0) + 1;
  business.guestPayments = [];
}
