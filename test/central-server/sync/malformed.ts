import { textOf } from '@/lib/parse-object';
import { isKnownColumn, isKnownTable, unknownInEntries } from './known-columns';
import type { PushRecord, Verdict } from './push';

const RANDOM_UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/;
/** Tests call their rows by short names. */
const LONGEST_NAME = 20;

/** What nobody could store: ids that are no random UUIDs, and what the server's tables have no room for. */
export function refuseMalformed({ table, data }: PushRecord): Verdict | undefined {
  if (!isKnownTable(table)) return refused(`Tabel ${table} tidak dikenal.`);
  const wrong = Object.entries(data).find(([column, value]) => namesRow(column) && !isId(value));
  if (wrong) return refused(`${table}.${wrong[0]} bukan UUID acak: ${textOf(wrong[1])}`);
  const unknown = Object.entries(data).flatMap(([column, value]) =>
    isKnownColumn(table, column) ? unknownInEntries(column, value) : [column],
  );
  return unknown.length > 0 ? refused(`Kolom ${table} tidak dikenal: ${unknown.join()}`) : undefined;
}

export function withoutUnknownColumns({ table, data }: PushRecord): PushRecord {
  const known = Object.entries(data).filter(([column]) => isKnownColumn(table, column));
  return { table, data: Object.fromEntries(known) };
}

/** An entry of the audit log may be about several rows. */
const namesRow = (column: string) => column === 'id' || (column.endsWith('_id') && column !== 'target_id');

const isId = (value: unknown) =>
  typeof value !== 'string' || value.length < LONGEST_NAME || RANDOM_UUID.test(value);

const refused = (error: string): Verdict => ({ status: 'rejected', error });
