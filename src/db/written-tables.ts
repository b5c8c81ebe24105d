import { createListeners } from '@/lib/listeners';
import type { Tables } from './rows';

export type TableName = keyof Tables;
type Listener = (tables: ReadonlySet<string>) => void;

const WRITE =
  /^\s*(?:WITH\b[\s\S]*?\b)?(?:(?:INSERT|REPLACE)(?:\s+OR\s+\w+)?\s+INTO|UPDATE(?:\s+OR\s+\w+)?|DELETE\s+FROM)\s+"?(\w+)/i;

const listeners = new Set<Listener>();
/** Written by work that is told of once, at its end. */
let gathered: Set<string> | undefined;
let gathering = 0;

/** Hears, after each commit, which tables it has written. Returns the way to stop. */
export function onTablesWritten(listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

const unsent = createListeners('[simpan] yang mengirim sebuah perubahan gagal');

/** Hears of each commit by which people have changed what the central server must know. Returns the way to stop. */
export const onUnsentChange = unsent.add;

/** By its mark. The log tells of changes that have gone already, and goes with the next one. */
export function tellIfUnsent(statements: readonly { statement: string }[]): void {
  const isNews = ({ statement }: { statement: string }) =>
    /\bis_dirty\b/.test(statement) &&
    !/\bis_dirty = 0\b/.test(statement) &&
    ![undefined, 'audit_log'].includes(WRITE.exec(statement)?.[1]);
  if (statements.some(isNews)) unsent.tell();
}

export function writtenTables(statements: readonly { statement: string }[]): Set<string> {
  return new Set(statements.flatMap(({ statement }) => WRITE.exec(statement)?.[1] ?? []));
}

export function tellWritten(tables: ReadonlySet<string>, isBackground: boolean): void {
  if (tables.size === 0) return;
  if (isBackground && gathered) for (const table of tables) gathered.add(table);
  else for (const listener of listeners) listener(tables);
}

/** What the background writes while the work goes on is told together when it ends, also when it fails. */
export async function tellTogether<T>(work: () => Promise<T>): Promise<T> {
  gathered ??= new Set();
  gathering += 1;
  try {
    return await work();
  } finally {
    gathering -= 1;
    if (gathering === 0) {
      const tables = gathered;
      gathered = undefined;
      tellWritten(tables, false);
    }
  }
}
