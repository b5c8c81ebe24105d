import { bacaSerentak } from '@/db/background';
import type { Query } from '@/db/database';
import { toRangeEndIso, toRangeStartIso, type Period } from '@/lib/report-period';

/** Who pays waits for the piece that is being read, at most: it may take about as long as a payment's own steps. */
const PIECE_MS = 8;
const HOUR_MS = 3_600_000;
const FASTEST_GROWTH = 4;

/** Reads what happened from one moment up to, not including, another. */
export type ReadPiece<Row> = (read: Query, from: string, before: string) => Promise<Row[]>;

/**
 * Reads a long period piece by piece, between which everybody at the counter has their turn. How long a piece is
 * follows from how quickly the last one was read: a tablet is slower than a desk, and December busier than May.
 */
export async function readInPieces<Row>({ from, to }: Period, readPiece: ReadPiece<Row>): Promise<Row[]> {
  const rows: Row[] = [];
  const read = (start: number, before: number) =>
    bacaSerentak(async (through) => {
      const began = performance.now();
      const piece = await readPiece(through, new Date(start).toISOString(), new Date(before).toISOString());
      for (const row of piece) rows.push(row);
      return performance.now() - began;
    });
  const first = Date.parse(toRangeStartIso(from));
  const end = Date.parse(toRangeEndIso(to)) + 1;
  // What a slow tablet needs for any question at all: no shorter piece would be read more quickly.
  let least = await read(first, first);
  let span = 24 * HOUR_MS;
  for (let start = first; start < end;) {
    const next = Math.min(end, start + span);
    const taken = await read(start, next);
    least = Math.min(least, taken);
    const growth = Math.min(FASTEST_GROWTH, PIECE_MS / Math.max(taken - least, 0.1));
    span = Math.max(HOUR_MS, Math.round(span * growth));
    start = next;
  }
  return rows;
}

/** For questions that include the end of their time. */
export function justBefore(time: string): string {
  return new Date(Date.parse(time) - 1).toISOString();
}

/** Pieces tell of the same thing in several rows: adds up their numbers. The keys say what is the same. */
export function addUp<Row extends object>(rows: readonly Row[], ...keys: readonly (keyof Row)[]): Row[] {
  const sums = new Map<string, Row>();
  for (const row of rows) {
    const key = JSON.stringify(keys.map((name) => row[name]));
    const sum = sums.get(key);
    if (!sum) {
      sums.set(key, { ...row });
      continue;
    }
    for (const name of Object.keys(row) as (keyof Row)[]) {
      if (typeof row[name] === 'number' && !keys.includes(name)) {
        (sum[name] as number) = (sum[name] as number) + row[name];
      }
    }
  }
  return [...sums.values()];
}

export function sumOf<Row>(rows: readonly Row[], valueOf: (row: Row) => number): number {
  return rows.reduce((sum, row) => sum + valueOf(row), 0);
}
