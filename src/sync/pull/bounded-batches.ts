import { runBatchBertahan } from '@/db/background';
import { GalatBatchBertahan } from '@/db/database';
import type { RefusedUnit } from './held-rows';
import { unitAt, type PullStatement } from './statement';

/** A payment waits for at most one of these. */
const STATEMENTS_AT_ONCE = 200;
const MOST_REFUSED = 25;

/**
 * Writes the list in small transactions, each with whole units, so that nobody at the counter waits for a pull.
 * One that breaks off leaves what was written: it is the server's data, and the next pull brings it again.
 */
export async function runInBoundedBatches(
  statements: readonly PullStatement[],
  withoutSearch: boolean,
): Promise<RefusedUnit[]> {
  const refused: RefusedUnit[] = [];
  const inList = ({ indeks, pesan }: RefusedUnit, start: number): RefusedUnit => {
    const index = start + indeks;
    return { unit: unitAt(statements[index]!, index), indeks: index, pesan };
  };
  for (const [start, end] of boundsOf(statements)) {
    try {
      const found = await runBatchBertahan(statements.slice(start, end), {
        batasUnit: MOST_REFUSED - refused.length,
        tanpaJalurLambat: withoutSearch,
      });
      refused.push(...found.map((unit) => inList(unit, start)));
    } catch (error) {
      if (!(error instanceof GalatBatchBertahan)) throw error;
      const found = error.ditolak.map((unit) => inList(unit, start));
      throw new GalatBatchBertahan(error.message, [...refused, ...found]);
    }
  }
  return refused;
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
    if (isLast || (openUntil === index && index - start + 1 >= STATEMENTS_AT_ONCE)) {
      bounds.push([start, index + 1]);
      start = index + 1;
    }
  }
  return bounds;
}
