import { factsOf } from '@/db/tables';
import { TRANSACTION_TABLES, type TransactionTable } from './transaction-tables';

export interface ParentReference {
  kolom: string;
  induk: string;
  /** Without the parent, the row has to wait; otherwise the reference is released. */
  keras?: boolean;
  /** Keeps what the server had written, for when the reference is released. */
  cadangan?: string;
}

/** Where a bill's drawer isn't known yet. */
const KEPT_AS_SENT: Readonly<Record<string, string>> = { 'orders.shift_id': 'shift_id_asal' };

const byTable = new Map(TRANSACTION_TABLES.map((table) => [table, readReferences(table)]));

export function parentReferencesOf(table: TransactionTable): readonly ParentReference[] {
  return byTable.get(table)!;
}

function readReferences(table: TransactionTable): ParentReference[] {
  const { refers = {}, needs = [] } = factsOf(table);
  return Object.entries(refers).map(([kolom, induk]) => ({
    kolom,
    induk,
    keras: needs.includes(kolom),
    cadangan: KEPT_AS_SENT[`${table}.${kolom}`],
  }));
}
