/*
 * Decides whether cash for an expense, a receivable or a payable may be entered with the given
 * shift, or without any. readCashShift gathers the facts, assertCashShift judges them without
 * reading more, and whoseCashEntry words the refusal for somebody who has no shift while a drawer
 * in the outlet is open. drawerHoldersQuery offers the same list of holders as a cached query,
 * from which whoseCashEntry can give its answer without an attempt to pay.
 */
import { queryOptions } from '@tanstack/react-query';
import { query, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { canPaySupplier } from '@/lib/people/hak-akses';
import { may, readPeople } from '@/services/accounts/rights/person';
import { readExpectedCash } from './drawer-cash';

/** Somebody whose drawer is open. */
interface DrawerHolder {
  name: string;
  paysSuppliers: boolean;
}

/** What cash goes into or out of a drawer for, beside sales. */
const ENTRIES = {
  expense: {
    cash: 'Biaya tunai',
    moved: 'Biaya tunai',
    ask: (who: string) => `Minta ${who} mencatatnya di Mutasi Kas.`,
  },
  receivable: {
    cash: 'Pembayaran tunai',
    moved: 'Mutasi tunai',
    ask: (who: string) => `Minta ${who} menerimanya.`,
  },
  payable: {
    cash: 'Pembayaran tunai',
    moved: 'Mutasi tunai',
    ask: (who: string) => `Minta ${who} membayarnya.`,
  },
} as const;
export type CashEntry = keyof typeof ENTRIES;

export const drawerHoldersQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['pemegang-laci', outletId],
    queryFn: () => readDrawerHolders(query, outletId),
  });

export type CashShiftFacts = Awaited<ReturnType<typeof readCashShift>>;

/**
 * The holders are read only when there is no shift, so an empty list beside a shift id doesn't
 * mean that no drawer is open. Without a shift id `shift` is undefined and `expected` is 0.
 */
export async function readCashShift(read: Query, shiftId: string | null, outletId: string) {
  const [[shift], holders, expected] = await Promise.all([
    read<Tables['shifts']>('SELECT * FROM shifts WHERE id = ?', [shiftId]),
    shiftId ? [] : readDrawerHolders(read, outletId),
    readExpectedCash(shiftId, read),
  ]);
  return { shift, holders, expected };
}

/** Cash goes through the own drawer of whoever enters it, while there is any open. */
export function assertCashShift(
  { shift, holders }: Pick<CashShiftFacts, 'shift' | 'holders'>,
  shiftId: string | null,
  outletId: string,
  entry: CashEntry,
): void {
  // With a shift id the holders play no part: that shift has to exist, be open and belong to this
  // outlet. Without one the entry passes only if whoseCashEntry has nothing to object.
  if (!shiftId) {
    const refusal = whoseCashEntry(holders, entry);
    if (refusal) throw new Error(refusal);
  } else if (shift?.status !== 'open' || shift.outlet_id !== outletId) {
    throw new Error(`${ENTRIES[entry].moved} hanya dapat dicatat ke shift aktif pada outlet yang sama.`);
  }
}

/** Why somebody without a drawer can't enter it, and who can; null while no drawer is open. */
export function whoseCashEntry(holders: readonly DrawerHolder[], entry: CashEntry): string | null {
  if (holders.length === 0) return null;
  const { cash, ask } = ENTRIES[entry];
  // Paying a supplier takes a right of its own, so for a payable only the holders who have it are
  // named. The other entries name every holder.
  const able = holders.filter(({ paysSuppliers }) => entry !== 'payable' || paysSuppliers);
  // Joins the names in Indonesian, two of them with 'atau'. If no holder is able, the text is
  // empty, and the sentence advises opening a shift instead.
  const who = new Intl.ListFormat('id', { type: 'disjunction' }).format(able.map(({ name }) => name));
  return `Ada shift aktif. ${cash} wajib dicatat ke shift tersebut agar kas laci cocok. ${
    who ? ask(who) : 'Untuk membayarnya dari laci Anda sendiri, buka shift dulu.'
  }`;
}

/**
 * The left join keeps an open shift whose user has no row here, under the name 'pemegang laci'.
 * DISTINCT lists somebody with several open shifts once.
 */
async function readDrawerHolders(read: Query, outletId: string): Promise<DrawerHolder[]> {
  const holders = await read<{ id: string; name: string }>(
    `SELECT DISTINCT user_id AS id, COALESCE(users.name, 'pemegang laci') AS name
     FROM shifts LEFT JOIN users ON users.id = user_id WHERE shifts.outlet_id = ? AND status = 'open'
     ORDER BY name`,
    [outletId],
  );
  if (holders.length === 0) return [];
  const person = await readPeople(
    read,
    holders.map(({ id }) => id),
  );
  // The right is worked out here, so that whoseCashEntry can choose among the holders without
  // reading the database.
  return holders.map(({ id, name }) => ({ name, paysSuppliers: may(person(id), canPaySupplier) }));
}
