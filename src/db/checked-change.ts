import {
  bacaSerentak,
  getFirst,
  runBatch,
  type BatchStatement,
  type Database,
  type Query,
  type SqlValue,
} from './database';
import { breakIf } from './statements';

/** What the checks have ruled out. If it is true when the change is written, nothing is written. */
export interface Obstacle {
  condition: string;
  values: SqlValue[];
}

export interface CheckedChange<Result> {
  /** Null where nothing is left to do. */
  statements: readonly BatchStatement[] | null;
  obstacles?: readonly Obstacle[];
  result: Result;
}

const ATTEMPTS = 3;
const COUNTER = { bacaSerentak, getFirst, runBatch };

/**
 * The way of every change that has rules: its facts are read in one turn of the queue, judged without waiting,
 * and the whole change is one batch. Where a sync or another tap came between, everything starts anew, so that
 * the checks themselves tell what has happened.
 */
export async function writeChecked<Facts, Result>(
  read: (query: Query) => Promise<Facts>,
  decide: (facts: Facts) => CheckedChange<Result>,
  database: Pick<Database, keyof typeof COUNTER> = COUNTER,
): Promise<Result> {
  for (let attempt = 1; ; attempt += 1) {
    const { statements, obstacles = [], result } = decide(await database.bacaSerentak(read));
    if (!statements) return result;
    try {
      await database.runBatch([
        ...obstacles.map(({ condition, values }) => breakIf(condition, values)),
        ...statements,
      ]);
      return result;
    } catch (error) {
      if (!(await isAnyInTheWay(database, obstacles))) throw error;
      if (attempt === ATTEMPTS) {
        throw new Error('Datanya sedang diubah di tablet lain. Coba lagi.', { cause: error });
      }
    }
  }
}

async function isAnyInTheWay(
  { getFirst }: Pick<Database, 'getFirst'>,
  obstacles: readonly Obstacle[],
): Promise<boolean> {
  if (obstacles.length === 0) return false;
  const conditions = obstacles.map(({ condition }) => `(${condition})`).join(' OR ');
  const values = obstacles.flatMap((obstacle) => obstacle.values);
  return (await getFirst(`SELECT 1 WHERE ${conditions}`, values)) !== null;
}
