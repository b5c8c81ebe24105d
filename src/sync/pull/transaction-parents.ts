import { query } from '@/db/background';
import type { SqlValue } from '@/db/database';
import { findExistingIds } from './existing';
import { count } from '@/lib/counts';
import { groupBy } from '@/lib/group-by';
import { textOf } from '@/lib/parse-object';
import { parentReferencesOf, type ParentReference } from './parent-references';
import { type PulledRow, type PulledTables } from '@/sync/ground/statement';
import {
  ORDER_CHILD_TABLES,
  TRANSACTION_TABLE_SET,
  TRANSACTION_TABLES,
  type TransactionTable,
} from './transaction-tables';
import type { UpsertOptions } from '@/sync/ground/upsert';

/** A parent that may or may not stand here by the time its child is written. */
export interface ParentCondition extends ParentReference {
  nilai: string;
}

export interface CheckedTransactions {
  diterima: Map<TransactionTable, PulledRow[]>;
  syaratInduk: Map<PulledRow, ParentCondition[]>;
  /** Rows that wait for their parents, as they came. */
  dilewatiBaris: Map<TransactionTable, PulledRow[]>;
  /** Rows that come in without a parent that may still arrive, as they came. */
  menyusul: Map<TransactionTable, PulledRow[]>;
  /** Master rows that weren't here yet when others named them. */
  indukBelumAda: Map<string, Set<string>>;
  /** Rows that stand here under another id, as they came. */
  kembar: Map<TransactionTable, PulledRow[]>;
  dilewati: Record<string, number>;
}

export interface ParentKnowledge {
  /** Orders whose local copy stands: nothing of the server's copy comes in. */
  ordersToSkip: ReadonlySet<string>;
  /** Master rows of this pull. */
  mastersPresent: ReadonlyMap<string, ReadonlySet<string>>;
  toBeDeleted: ReadonlyMap<string, ReadonlySet<string>>;
  /** Rows that the database has refused before, and may refuse again. */
  held: ReadonlyMap<string, ReadonlySet<string>>;
}

type Verdict = 'accepted' | 'waits' | 'local copy stands' | 'known under another id';

const IN_ORDERS: ReadonlySet<string> = new Set(['orders', ...ORDER_CHILD_TABLES]);
const NATURAL_KEYS: Partial<Record<TransactionTable, { columns: string[]; among: string }>> = {
  refunds: { columns: ['order_id'], among: "jenis = 'penuh'" },
  refund_items: { columns: ['refund_id', 'order_item_id'], among: 'TRUE' },
  voucher_usages: { columns: ['voucher_id', 'order_id'], among: 'TRUE' },
  loyalty_birthday_claims: { columns: ['member_id', 'claim_year'], among: 'TRUE' },
};

/** Sorts out which changed rows can be written, now that their parents are known. */
export async function checkPulledParents(
  data: PulledTables,
  knowledge: ParentKnowledge,
): Promise<CheckedTransactions> {
  const check = new ParentCheck(knowledge);
  for (const table of TRANSACTION_TABLES) await check.table(table, data[table] ?? []);
  return check;
}

class ParentCheck implements CheckedTransactions {
  readonly diterima = new Map<TransactionTable, PulledRow[]>();
  readonly syaratInduk = new Map<PulledRow, ParentCondition[]>();
  readonly dilewatiBaris = new Map<TransactionTable, PulledRow[]>();
  readonly menyusul = new Map<TransactionTable, PulledRow[]>();
  readonly indukBelumAda = new Map<string, Set<string>>();
  readonly kembar = new Map<TransactionTable, PulledRow[]>();
  readonly dilewati: Record<string, number> = {};
  readonly #accepted = new Map<string, Set<string>>();
  readonly #skipped = new Map<string, Set<string>>();
  readonly #localWins = new Map<string, Set<string>>();
  readonly #knowledge: ParentKnowledge;

  constructor(knowledge: ParentKnowledge) {
    this.#knowledge = knowledge;
  }

  async table(table: TransactionTable, rows: readonly PulledRow[]): Promise<void> {
    if (rows.length === 0) return;
    const stored = await this.#storedParents(parentReferencesOf(table), rows);
    const twins = await findTwins(table, rows);
    if (twins.size > 0) this.kembar.set(table, [...twins]);
    const accepted: PulledRow[] = [];
    for (const row of rows) {
      const id = textOf(row.id);
      const copy = { ...row };
      const verdict = twins.has(row) ? 'known under another id' : this.#judge(table, copy, stored);
      if (verdict === 'accepted') {
        accepted.push(copy);
        add(this.#accepted, table, id);
        if (this.#lacksLateParent(table, row, copy)) {
          this.menyusul.set(table, [...(this.menyusul.get(table) ?? []), row]);
        }
        continue;
      }
      add(this.#skipped, table, id);
      if (verdict === 'local copy stands') add(this.#localWins, table, id);
      if (verdict === 'waits') this.dilewatiBaris.set(table, [...(this.dilewatiBaris.get(table) ?? []), row]);
      if (verdict !== 'local copy stands') count(this.dilewati, table);
    }
    this.diterima.set(table, accepted);
  }

  #judge(table: TransactionTable, row: PulledRow, stored: ReadonlyMap<string, ReadonlySet<string>>): Verdict {
    if (table === 'orders' && this.#knowledge.ordersToSkip.has(textOf(row.id))) return 'local copy stands';
    const conditions: ParentCondition[] = [];
    for (const reference of parentReferencesOf(table)) {
      const { kolom, induk, keras, cadangan } = reference;
      if (cadangan && kolom in row) row[cadangan] = row[kolom] || null;
      if (row[kolom] === null || row[kolom] === undefined) continue;
      const id = textOf(row[kolom]);
      if (this.#isPresent(induk, id, stored)) continue;
      // The order stands here, only not as the server knows it.
      if (!keras && induk === 'orders' && this.#knowledge.ordersToSkip.has(id)) continue;
      if (!keras && id !== '' && !TRANSACTION_TABLE_SET.has(induk)) add(this.indukBelumAda, induk, id);
      if (id !== '' && this.#knowledge.held.get(induk)?.has(id) && !this.#skipped.get(induk)?.has(id)) {
        conditions.push({ ...reference, nilai: id });
      } else if (keras) {
        const isLocal = IN_ORDERS.has(table) && this.#localWins.get(induk)?.has(id);
        return isLocal ? 'local copy stands' : 'waits';
      } else row[kolom] = null;
    }
    if (conditions.length > 0) this.syaratInduk.set(row, conditions);
    return 'accepted';
  }

  /** A debt may reach the server before its order, and is sent to the other tablets only once. */
  #lacksLateParent(table: TransactionTable, received: PulledRow, written: PulledRow): boolean {
    return parentReferencesOf(table).some(
      ({ kolom, induk, keras, cadangan }) =>
        !keras &&
        !cadangan &&
        TRANSACTION_TABLE_SET.has(induk) &&
        Boolean(received[kolom]) &&
        (written[kolom] === null || this.syaratInduk.get(written)?.some((one) => one.kolom === kolom)),
    );
  }

  #isPresent(table: string, id: string, stored: ReadonlyMap<string, ReadonlySet<string>>): boolean {
    if (this.#skipped.get(table)?.has(id)) return false;
    if (stored.get(table)?.has(id)) return true;
    if (this.#knowledge.held.get(table)?.has(id)) return false;
    return Boolean(this.#accepted.get(table)?.has(id) || this.#knowledge.mastersPresent.get(table)?.has(id));
  }

  async #storedParents(
    references: readonly ParentReference[],
    rows: readonly PulledRow[],
  ): Promise<Map<string, Set<string>>> {
    const stored = new Map<string, Set<string>>();
    for (const { kolom, induk } of references) {
      const ids = new Set(rows.map((row) => textOf(row[kolom])));
      const unknown = [...ids].filter(
        (id) => id !== '' && !stored.get(induk)?.has(id) && !this.#isPresent(induk, id, stored),
      );
      for (const id of await findExistingIds(induk, unknown)) {
        if (!this.#knowledge.toBeDeleted.get(induk)?.has(id)) add(stored, induk, id);
      }
    }
    return stored;
  }
}

/** Rows that stand here under another id: each of them may exist only once. */
async function findTwins(table: TransactionTable, rows: readonly PulledRow[]): Promise<Set<PulledRow>> {
  const key = NATURAL_KEYS[table];
  if (!key) return new Set();
  const keyOf = (row: PulledRow) => key.columns.map((column) => textOf(row[column])).join('~');
  const compared = rows.filter(
    (row) => key.columns.every((column) => row[column]) && !(table === 'refunds' && row.jenis === 'sebagian'),
  );
  const [first] = key.columns;
  const stored = await query(
    `SELECT id, ${key.columns.join(', ')} FROM ${table}
     WHERE ${first} IN (SELECT value FROM json_each(?)) AND ${key.among}`,
    [JSON.stringify(compared.map((row) => row[first!]))],
  ).catch(() => []);
  const ids = new Map(stored.map((row) => [keyOf(row), row.id]));
  return new Set(compared.filter((row) => ids.has(keyOf(row)) && ids.get(keyOf(row)) !== row.id));
}

/** What some rows stood here as may be gone by now: a payment that the owner doesn't let count takes its refund along. */
export async function hasLostTwins({ kembar }: CheckedTransactions): Promise<boolean> {
  for (const [table, rows] of kembar) {
    if ((await findTwins(table, rows)).size < rows.length) return true;
  }
  return false;
}

/** The checks that are left for the moment when the row is written. */
export function buildParentConditions(conditions: readonly ParentCondition[] | undefined): UpsertOptions {
  if (!conditions) return {};
  const hard = conditions.filter(({ keras }) => keras);
  const syarat = hard.map(({ induk }) => `EXISTS (SELECT 1 FROM ${induk} WHERE id = ?)`).join(' AND ');
  return {
    insertCondition: syarat ? { syarat, nilai: hard.map(({ nilai }): SqlValue => nilai) } : undefined,
    columnExpressions: Object.fromEntries(
      conditions
        .filter(({ keras }) => !keras)
        .map(({ kolom, induk }) => [kolom, `(SELECT id FROM ${induk} WHERE id = ?)`]),
    ),
  };
}

/** Rows that weren't written, because a parent didn't come in after all. */
export async function findRowsMissingHardParents({
  diterima,
  syaratInduk,
}: CheckedTransactions): Promise<Map<TransactionTable, PulledRow[]>> {
  const needed = [...syaratInduk.values()].flat().filter(({ keras }) => keras);
  const present = new Map<string, Set<string>>();
  for (const [table, parents] of groupBy(needed, ({ induk }) => induk)) {
    const ids = parents.map(({ nilai }) => nilai);
    present.set(table, await findExistingIds(table, ids));
  }
  const isMissing = ({ keras, induk, nilai }: ParentCondition) => keras && !present.get(induk)!.has(nilai);
  const missing = new Map<TransactionTable, PulledRow[]>();
  for (const [table, rows] of diterima) {
    const orphans = rows.filter((row) => syaratInduk.get(row)?.some(isMissing));
    if (orphans.length > 0) missing.set(table, orphans);
  }
  return missing;
}

function add(sets: Map<string, Set<string>>, table: string, id: string): void {
  const known = sets.get(table);
  if (known) known.add(id);
  else sets.set(table, new Set([id]));
}
