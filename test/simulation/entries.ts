import type { Business } from '#test/central-server/business';
import type { Cashier } from './cashier';
import type { Counters } from './counters';

/** Of people and bookings that all tablets know, each tablet fills in a column that no other one touches. */
const OWN_COLUMNS = {
  customers: { K1: 'notes', K2: 'address', K3: 'phone' },
  dining_reservations: { K1: 'notes', K2: 'party_size', K3: 'customer_phone' },
} as const;
type Device = keyof (typeof OWN_COLUMNS)['customers'];

interface Entry {
  table: keyof typeof OWN_COLUMNS;
  id: string;
  column: string;
  value: string | number;
}

/** What was filled in at one tablet, and must stand there in the end, whatever the others did with the rest. */
export class Entries {
  readonly #last = new Map<string, Entry>();

  async fillIn(cashier: Cashier): Promise<string> {
    const { tablet, world, counter, device } = cashier;
    const { app } = tablet;
    const code = device.code as Device;
    const table = world.random(2) ? 'customers' : 'dining_reservations';
    const column = OWN_COLUMNS[table][code];
    // The first one is known everywhere.
    const row = await app.getFirst<{ id: string }>(
      `SELECT id FROM ${table} WHERE synced_at <> '' ORDER BY created_at, id`,
    );
    if (!column || !row) return 'nothing to fill in';
    const value = column === 'party_size' ? 1 + world.random(99) : `08${world.random(1e9)}`;
    const entry = { table, id: row.id, column, value } as const;
    const key = `${table} ${row.id}`;
    // Should the battery die meanwhile, nobody can say whether it was stored.
    this.#last.delete(key);
    const changes = { [CHANGED_AS[column]]: value };
    const { owner: userId, outlet } = counter;
    if (table === 'customers')
      await app.saveCustomer({ id: row.id, outletId: outlet.id, userId, ...changes });
    else await app.updateTableReservation(row.id, changes, userId);
    this.#last.set(key, entry);
    return `${column} of ${row.id} is ${value}`;
  }

  faults({ sync }: Business): string[] {
    return [...this.#last.values()].flatMap(({ table, id, column, value }) => {
      const stored = sync.records.find(table, id)?.data;
      return !stored || stored[column] === value
        ? []
        : [`${column} of ${id} is ${String(stored[column])}, and ${value} was filled in`];
    });
  }
}

const CHANGED_AS = {
  notes: 'notes',
  address: 'address',
  phone: 'phone',
  party_size: 'partySize',
  customer_phone: 'customerPhone',
} as const;

export function lostEntries(business: Business, counters: readonly Counters[]): string[] {
  if (counters.some(({ tablet, cashier }) => tablet.timesEmptied() > 0 || cashier.hasRestored)) return [];
  return counters.flatMap(({ cashier }) => cashier.entries.faults(business));
}
