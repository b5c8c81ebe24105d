/*
 * Writes a batch of statements to the database and leaves out the units that it refuses. The whole
 * batch is tried at once; if that fails, the batch is replayed in chunks within one transaction,
 * the refused statement is looked for, its unit is struck out and the replay starts anew. Either
 * all that was kept is committed together, or nothing is and an error is thrown.
 */
import { technicalTextOf } from '@/lib/message-of';
import type { SqliteConnection, SqlStatement } from '@/platform/sqlite';

export interface RejectedUnit {
  unit: string;
  /** Where in the batch the refused statement stood. */
  indeks: number;
  pesan: string;
}

export interface ResilientOptions {
  /**
   * Twenty-five units may be struck out and the rest still be committed; a failure after that
   * gives up.
   */
  batasUnit?: number;
  batasWaktuMs?: number;
  kini?: () => number;
}

/** Nothing was committed: too many units were refused, or the refusal couldn't be pinned down. */
export class GalatBatchBertahan extends Error {
  override readonly name = 'GalatBatchBertahan';
  constructor(
    message: string,
    readonly ditolak: RejectedUnit[],
  ) {
    super(message);
  }
}

const CHUNK = 200;
/**
 * The closing `\b` binds the codes alone: "error code 5" matches, "error code 50" doesn't.
 */
const FATAL =
  /disk is full|database is locked|table is locked|disk i\/o error|out of memory|readonly database|malformed|not opened|unable to open|error code (5|6|7|8|10|11|13|14)\b/i;

/** A failure that no retry with fewer statements can cure. */
export function isFatalDbError(text: string): boolean {
  return FATAL.test(text);
}

/**
 * A statement without a unit becomes one of its own, so that its refusal takes no other along:
 * index 7 gives "#7".
 */
export function batchUnitKey(unit: string | undefined, index: number): string {
  return unit ?? `#${index}`;
}

/**
 * `units` runs parallel to `statements`: the same index must name the unit of that statement.
 */
export async function applyResiliently(
  db: SqliteConnection,
  statements: readonly SqlStatement[],
  units: readonly string[],
  { batasUnit = 25, batasWaktuMs = 8000, kini = Date.now }: ResilientOptions,
): Promise<RejectedUnit[]> {
  let firstFailure: string;
  try {
    await db.runSet(statements, true);
    return [];
  } catch (error) {
    firstFailure = technicalTextOf(error);
    if (isFatalDbError(firstFailure)) throw error;
  }

  const start = kini();
  // Keyed by unit, since one refused statement takes out all statements of its unit, earlier ones
  // too. Each round adds a unit that `kept` no longer holds, so the loop ends.
  const rejected = new Map<string, RejectedUnit>();
  for (;;) {
    const kept = [...statements.keys()].filter((index) => !rejected.has(units[index]!));
    const failedAt = await applyChunksSkippingRejected(db, statements, kept);
    if (failedAt === null) return [...rejected.values()];

    // Time counts only once a unit was found, so a slow first round still gets its probe.
    const timeIsUp = rejected.size > 0 && kini() - start >= batasWaktuMs;
    const failing =
      rejected.size >= batasUnit || timeIsUp
        ? null
        : await probeFailingStatement(db, statements, kept, failedAt);
    if (!failing) throw new GalatBatchBertahan(firstFailure, [...rejected.values()]);
    const unit = units[failing.indeks]!;
    rejected.set(unit, { unit, ...failing });
  }
}

/** Commits the kept statements, or returns where among them the chunk begins that fails. */
async function applyChunksSkippingRejected(
  db: SqliteConnection,
  statements: readonly SqlStatement[],
  kept: readonly number[],
): Promise<number | null> {
  // SQLite begins no transaction inside an open one, so whatever a failed attempt left open has to
  // go first.
  await rollBack(db);
  try {
    await db.beginTransaction();
    for (let start = 0; start < kept.length; start += CHUNK) {
      try {
        await db.runSet(chunkOf(statements, kept, start), false);
      } catch (error) {
        if (isFatalDbError(technicalTextOf(error))) throw error;
        await rollBack(db);
        return start;
      }
    }
    await db.commitTransaction();
    return null;
  } catch (error) {
    await rollBack(db);
    throw error;
  }
}

/** Replays up to the failing chunk, then goes through it one by one. Never commits. */
async function probeFailingStatement(
  db: SqliteConnection,
  statements: readonly SqlStatement[],
  kept: readonly number[],
  failedAt: number,
): Promise<Omit<RejectedUnit, 'unit'> | null> {
  await db.beginTransaction();
  try {
    // Later statements may need rows from earlier ones. With a failure at the 451st kept statement
    // `failedAt` is 400: two chunks are replayed, then up to 200 statements run singly.
    for (let start = 0; start < failedAt; start += CHUNK) {
      await db.runSet(chunkOf(statements, kept, start), false);
    }
    for (const index of kept.slice(failedAt, failedAt + CHUNK)) {
      try {
        await db.runSet([statements[index]!], false);
      } catch (error) {
        const pesan = technicalTextOf(error);
        if (isFatalDbError(pesan)) throw error;
        return { indeks: index, pesan };
      }
    }
    // Singly they all went through, so no unit can be blamed and the caller gives up.
    return null;
  } finally {
    await rollBack(db);
  }
}

function chunkOf(
  statements: readonly SqlStatement[],
  kept: readonly number[],
  start: number,
): SqlStatement[] {
  return kept.slice(start, start + CHUNK).map((index) => statements[index]!);
}

/**
 * Rolling back fails if no transaction is open, and that error must not hide the first one.
 */
async function rollBack(db: SqliteConnection): Promise<void> {
  await db.rollbackTransaction().catch(() => undefined);
}
