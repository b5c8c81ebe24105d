import { runBatch, runBatchBertahan } from '@/db/background';
import { isFatalDbError } from '@/db/resilient-batch';
import { technicalTextOf } from '@/lib/message-of';
import type { RefusedUnit } from './held-rows';
import { unitAt, type PullStatement } from '@/sync/ground/statement';

/** A payment waits for at most one of these. */
const STATEMENTS_AT_ONCE = 300;

interface Placed {
  statement: PullStatement;
  index: number;
  unit: string;
}

/**
 * Writes the list in small transactions, each with whole units, so that nobody at the counter waits for a pull.
 * One that breaks off leaves what was written: it is the server's data, and the next pull brings it again.
 * Returns the units that this database refuses, however many they are.
 */
export async function runInBoundedBatches(statements: readonly PullStatement[]): Promise<RefusedUnit[]> {
  const placed = statements.map((statement, index) => ({ statement, index, unit: unitAt(statement, index) }));
  const refused: RefusedUnit[] = [];
  for (const [start, end] of boundsOf(statements)) {
    const batch = placed.slice(start, end);
    const first = await writeUnits(batch);
    if (first.length === 0) continue;
    // A unit may have needed one that was written after it.
    const units = new Set(first.map(({ unit }) => unit));
    refused.push(...(await writeUnits(batch.filter(({ unit }) => units.has(unit)))));
  }
  return refused;
}

/** Halves what fails until it is known which units are to blame. The others are written. */
async function writeUnits(batch: readonly Placed[]): Promise<RefusedUnit[]> {
  const units = [...new Set(batch.map(({ unit }) => unit))];
  const statements = batch.map(({ statement }) => statement);
  if (units.length === 1) {
    const found = await runBatchBertahan(statements);
    return found.map(({ indeks, pesan }) => ({ unit: units[0]!, indeks: batch[indeks]!.index, pesan }));
  }
  try {
    await runBatch(statements);
    return [];
  } catch (error) {
    if (isFatalDbError(technicalTextOf(error))) throw error;
  }
  const half = new Set(units.slice(0, units.length / 2));
  return [
    ...(await writeUnits(batch.filter(({ unit }) => half.has(unit)))),
    ...(await writeUnits(batch.filter(({ unit }) => !half.has(unit)))),
  ];
}

/** Cuts only where no unit has begun that isn't complete. */
function boundsOf(statements: readonly PullStatement[]): [start: number, end: number][] {
  const lastOf = new Map(statements.map((statement, index) => [unitAt(statement, index), index]));
  const bounds: [number, number][] = [];
  let start = 0;
  let openUntil = 0;
  for (const [index, statement] of statements.entries()) {
    openUntil = Math.max(openUntil, lastOf.get(unitAt(statement, index))!);
    const isLast = index === statements.length - 1;
    const mayEnd = openUntil === index && !statement.bersambung;
    if (isLast || (mayEnd && index - start + 1 >= STATEMENTS_AT_ONCE)) {
      bounds.push([start, index + 1]);
      start = index + 1;
    }
  }
  return bounds;
}
