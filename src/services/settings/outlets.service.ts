/*
 * Lists, creates and switches outlets, and offers the lists and the main outlet as queries for the
 * screens. The main outlet isn't marked anywhere: it is found by its creation date each time it is
 * needed. Creation copies prices and payment rules from it, and switching off is refused for it.
 * Both kinds of change write their rows first and then leave an audit entry without waiting for
 * it. Nothing here refreshes the cached queries after a change.
 */
import { queryOptions } from '@tanstack/react-query';
import { logAction } from '@/db/audit';
import { writeChecked } from '@/db/checked-change';
import { query, runBatch, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow, updateQuietly } from '@/db/statements';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { readBoundServerOutletId } from '@/services/central/bound-outlet';
import { readServerConnection } from '@/services/central/server-connection';

/** The branches of a business. Each has a stock of its own; the oldest is the main one. */

export const PESAN_OUTLET_BARU_DI_DASHBOARD =
  'Tablet ini terhubung ke pusat untuk satu outlet. Outlet baru dibuat dari dashboard di menu Pengaturan, tab Outlet, lalu tablet lain didaftarkan ke outlet itu.';

type Outlet = Tables['outlets'];

export interface OutletRow extends Pick<
  Outlet,
  'id' | 'name' | 'address' | 'phone' | 'is_active' | 'created_at'
> {
  /** How many materials it has some of, or owes. */
  material_count: number;
}

/**
 * Texts may come as typed: outer spaces are removed, a blank address or phone is stored as null,
 * and a blank name is refused.
 */
export interface NewOutlet {
  name: string;
  address?: string | null;
  phone?: string | null;
  userId: string;
}

/** What a new outlet takes over from the main one, so that the same dish doesn't cost something else there. */
const INHERITED = {
  tax_type: 'pb1',
  tax_rate: 10,
  service_charge_rate: 0,
  price_mode: 'exclude',
  rounding_mode: 'off',
  rounding_to: 0,
  payment_cash: 1,
  payment_qris: 0,
  payment_edc: 0,
  payment_transfer: 0,
} as const satisfies Partial<Outlet>;

/**
 * The id settles a tie between equal dates, so the answer stays the same from one call to the
 * next.
 */
const MAIN_OUTLET_SQL = 'SELECT * FROM outlets ORDER BY created_at, id LIMIT 1';

export const activeOutletsQuery = queryOptions({
  queryKey: ['outlets-active'],
  // Called through a function of its own, because the query library passes a context object that
  // would otherwise count as withInactive.
  queryFn: () => listOutlets(),
});

/** All outlets, those that are switched off too. */
export const allOutletsQuery = queryOptions({
  queryKey: ['outlets-all'],
  queryFn: () => listOutlets(true),
});

export const mainOutletQuery = queryOptions({
  queryKey: ['outlet-primary'],
  queryFn: getMainOutletId,
});

/** The one outlet that the central server lets this tablet work in; null where there is none. */
export const boundOutletQuery = queryOptions({
  queryKey: ['tablet-outlet-pusat'],
  queryFn: readBoundServerOutletId,
});

export function listOutlets(withInactive = false): Promise<OutletRow[]> {
  // Negative quantities are counted as well as positive ones. The inserted condition is fixed
  // text, never input.
  return query(
    `SELECT id, name, address, phone, is_active, created_at,
       (SELECT COUNT(*) FROM outlet_stocks WHERE outlet_id = outlets.id AND quantity <> 0) AS material_count
     FROM outlets ${withInactive ? '' : 'WHERE is_active = 1'} ORDER BY created_at, name`,
  );
}

/**
 * Null as long as there is no outlet at all.
 */
export async function getMainOutletId(): Promise<string | null> {
  return (await readMainOutlet())?.id ?? null;
}

export async function createOutlet({ userId, ...input }: NewOutlet): Promise<string> {
  // Checked before anything else, so a linked tablet gets this message even for a blank name.
  if ((await readServerConnection()).tersambung) throw new Error(PESAN_OUTLET_BARU_DI_DASHBOARD);
  const name = input.name.trim();
  if (!name) throw new Error('Nama outlet wajib diisi.');
  // Used twice: to read whether the name is taken, and as the obstacle that goes along with the
  // insert. NOCASE makes "CABANG" equal to "Cabang".
  const isTaken = 'EXISTS (SELECT 1 FROM outlets WHERE name = ? COLLATE NOCASE)';
  // The first function gathers the facts, the second turns them into statements or throws. The id
  // made there comes back as the result.
  const id = await writeChecked(
    async (read) => {
      const [taken] = await read<{ taken: number }>(`SELECT ${isTaken} AS taken`, [name]);
      // The main outlet is read with the same reader as the name check, not with a query of its
      // own.
      return { main: await readMainOutlet(read), isTaken: taken?.taken === 1 };
    },
    (facts) => {
      if (facts.isTaken) throw new Error(`Outlet "${name}" sudah ada.`);
      const outletId = newId();
      return {
        obstacles: [{ condition: isTaken, values: [name] }],
        statements: [
          insertRow('outlets', {
            id: outletId,
            name,
            address: input.address?.trim() || null,
            phone: input.phone?.trim() || null,
            ...inheritedFrom(facts.main),
            is_active: 1,
            created_at: nowIso(),
          }),
        ],
        result: outletId,
      };
    },
  );
  // Not awaited: the caller gets the id without waiting for the log.
  void logAction({ category: 'setting', action: 'outlet_create', userId, targetId: id, detail: { name } });
  return id;
}

/** Switched off, an outlet can't be worked in or sent goods; its stock and its history stay. */
export async function setOutletActive(id: string, active: boolean, userId: string): Promise<void> {
  // Only switching off is checked; switching on is open to any outlet.
  if (!active && id === (await getMainOutletId())) {
    throw new Error('Outlet utama tidak bisa dinonaktifkan — seluruh data lama menempel padanya.');
  }
  await runBatch([updateQuietly('outlets', id, { is_active: active ? 1 : 0, is_dirty: 1 })]);
  void logAction({
    category: 'setting',
    action: active ? 'outlet_enable' : 'outlet_disable',
    userId,
    targetId: id,
  });
}

/**
 * Uses the reader it is given, or the plain query without one.
 */
async function readMainOutlet(read: Query = query): Promise<Outlet | null> {
  return (await read<Outlet>(MAIN_OUTLET_SQL))[0] ?? null;
}

/**
 * Only null or missing values give way to the usual ones: a main outlet with payment_cash 0 passes
 * on 0, one with tax_type null passes on pb1. Without a main outlet, the usual values apply
 * throughout.
 */
function inheritedFrom(main: Outlet | null): Partial<Outlet> {
  return Object.fromEntries(
    Object.entries(INHERITED).map(([column, usual]) => [column, main?.[column as keyof Outlet] ?? usual]),
  );
}
