/*
 * Keeps what a pull couldn't write in the table tarikan_tertunda, one entry per unit, and brings
 * it back later. Waiting rows are merged into a later pull to pass its checks again, while stored
 * statements are run again as a batch of their own. After a pull, its results are weighed against
 * the entries it worked with: what failed or must wait is written with its count carried on, and
 * what the pull has covered is removed. An entry also goes when its retry succeeds or when the
 * tablet's own push has settled it.
 */
import { query, runBatch } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { isFatalDbError } from '@/db/resilient-batch';
import { technicalTextOf } from '@/lib/message-of';
import { groupBy } from '@/lib/group-by';
import { recordOf, textOf } from '@/lib/parse-object';
import { nowIso } from '@/lib/time';
import { BATAS_TOLAK } from '@/db/refused-rows';
import { orderOfUnit } from '@/sync/ground/whole-units';
import type { RefusedUnit } from './held-rows';
import {
  PARENT_MISSING_TEXT,
  pendingRowUnit,
  REFERENCE_MISSING_TEXT,
  WAITING_FOR_PUSH_TEXT,
} from '@/sync/ground/pending-texts';
import { type PulledRow, type PulledTables, type PullStatement } from '@/sync/ground/statement';
import { TRANSACTION_TABLE_SET, type TransactionTable } from './transaction-tables';

/** A changed row from the server that can't come in yet. The server sends it only once, so it is kept here. */
export type PendingPullEntry = {
  /**
   * The table's conflict key: keeping a unit again overwrites its entry instead of adding a second
   * one.
   */
  unit: string;
  tabel: string;
  baris: string;
  /**
   * Set when the entry is first written and left alone by later updates, so it tells how long the
   * unit has waited in all.
   */
  pertama: string;
  terakhir: string;
  gagal: number;
  pesan: string;
} & (
  | { jenis: 'baris'; isi: PulledRow | null }
  | { jenis: 'pernyataan'; pernyataan: PullStatement[] }
  /** A whole bill, which `held-bills` sees to. */
  | { jenis: 'nota' }
);

const RETRIED_AT_ONCE = 20;
const MERGED_AT_ONCE = 300;
const LONGEST_MESSAGE = 240;
const LONGEST_PAUSE_MS = 6 * 60 * 60_000;
/** An order that hasn't come by then is gone, and what belonged to it stands alone. */
const LONGEST_WAIT_FOR_REFERENCE_MS = 30 * 24 * 60 * 60_000;

/**
 * Doubles with each failure: 1 gives 2 minutes, 8 give 256, and 9 would give 512 but are held at
 * the limit of 360.
 */
export const pendingPullBackoffMs = (failures: number) => Math.min(2 ** failures * 60_000, LONGEST_PAUSE_MS);

/** Oldest first. */
export async function listPendingPulls(): Promise<PendingPullEntry[]> {
  const rows = await query<{ [Column in keyof PendingPullEntry]: string } & { pernyataan: string }>(
    'SELECT * FROM tarikan_tertunda ORDER BY pertama',
  );
  return rows.map(({ pernyataan, ...row }) => {
    const entry = { ...row, gagal: Number(row.gagal) };
    let stored: unknown;
    try {
      stored = JSON.parse(pernyataan);
    } catch {
      // An unreadable entry becomes an empty list of statements. It stays listed, but the retry
      // passes over it.
      stored = [];
    }
    // The column holds two shapes: a bare array is a list of statements, an object names its own
    // kind in `jenis`.
    if (Array.isArray(stored))
      return { ...entry, jenis: 'pernyataan', pernyataan: stored as PullStatement[] };
    const { jenis, isi } = recordOf(stored);
    if (jenis === 'nota') return { ...entry, jenis };
    return { ...entry, jenis: 'baris', isi: isi ? recordOf(isi) : null };
  });
}

/** Drops what this tablet's push has settled, and leaves out what still waits for it. */
export async function prunePendingPullsAwaitingPush(
  entries: readonly PendingPullEntry[],
): Promise<PendingPullEntry[]> {
  const waiting = entries.filter(({ pesan }) => pesan === WAITING_FOR_PUSH_TEXT);
  const [settled, unsent] = [new Set<string>(), new Set<string>()];
  for (const [table, rows] of groupBy(waiting, ({ tabel }) => tabel)) {
    // The table's name becomes part of the SQL text, so a name outside the set is never queried
    // and its entries stay in the list.
    if (!TRANSACTION_TABLE_SET.has(table)) continue;
    const found = await query<{ id: string; kotor: number; menyerah: number }>(
      `SELECT tunggu.value AS id,
         EXISTS (SELECT 1 FROM ${table} WHERE id = tunggu.value AND is_dirty = 1) AS kotor,
         EXISTS (SELECT 1 FROM tolakan_baris
           WHERE tabel = ? AND baris_id = tunggu.value AND gagal >= ${BATAS_TOLAK}) AS menyerah
       FROM json_each(?) AS tunggu`,
      [table, JSON.stringify(rows.map(({ baris }) => baris))],
    ).catch(() => []);
    for (const { id, kotor, menyerah } of found) {
      // A row that was refused too often goes into neither set: its entry is neither deleted nor
      // left out, so the server's copy gets another chance in this pull. The same happens to a
      // whole table when its query fails.
      if (!menyerah) (kotor ? unsent : settled).add(pendingRowUnit(table, id));
    }
  }
  await runBatch(removalOf([...settled]));
  return entries.filter(({ unit }) => !settled.has(unit) && !unsent.has(unit));
}

/** The waiting rows that go through this pull's checks once more, beside its own. */
export function mergePendingRowsIntoPull(
  entries: readonly PendingPullEntry[],
  answer: PulledTables,
): PulledTables {
  // Holds the waiting rows only; the answer is just looked at, and the caller has to join the two.
  const merged: PulledTables = {};
  const rows = entries
    .filter((entry) => entry.jenis === 'baris' && entry.isi !== null)
    .toSorted((a, b) => (a.terakhir < b.terakhir ? -1 : 1))
    .slice(0, MERGED_AT_ONCE);
  for (const entry of rows) {
    // If the answer brings the same row itself, that copy counts and the stored one stays out.
    if (entry.jenis !== 'baris' || answer[entry.tabel]?.some(({ id }) => id === entry.baris)) continue;
    (merged[entry.tabel] ??= []).push(entry.isi!);
  }
  return merged;
}

/** Of the rows that came in, those whose own copy here waits to be sent. */
export async function rowsDirtyLocally(
  accepted: ReadonlyMap<TransactionTable, readonly PulledRow[]>,
  tables: ReadonlySet<string>,
): Promise<Map<TransactionTable, PulledRow[]>> {
  const dirty = new Map<TransactionTable, PulledRow[]>();
  for (const [table, rows] of accepted) {
    if (!tables.has(table) || rows.length === 0) continue;
    const found = await query<{ id: string }>(
      `SELECT id FROM ${table} WHERE is_dirty = 1 AND id IN (SELECT value FROM json_each(?))`,
      [JSON.stringify(rows.map(({ id }) => id))],
    ).catch(() => []);
    // A failed query counts as no unsent rows, so its table is missing from the result.
    const ids = new Set(found.map(({ id }) => id));
    if (ids.size > 0)
      dirty.set(
        table,
        rows.filter(({ id }) => ids.has(textOf(id))),
      );
  }
  return dirty;
}

export interface PendingInput {
  /**
   * All statements of the pull, including those that were refused or left out: they are sorted by
   * unit below.
   */
  statements: readonly PullStatement[];
  leftOut: ReadonlySet<string>;
  refused: readonly RefusedUnit[];
  /** As the pull has worked with them. */
  entries: readonly PendingPullEntry[];
  /** A table may come twice. */
  withoutParent: Iterable<readonly [TransactionTable, readonly PulledRow[]]>;
  accepted: ReadonlyMap<TransactionTable, readonly PulledRow[]>;
  unsentHere: ReadonlyMap<TransactionTable, readonly PulledRow[]>;
  withoutReference: ReadonlyMap<TransactionTable, readonly PulledRow[]>;
}

/** Keeps what couldn't come in and drops what has. It runs before the cursor moves on. */
export function pendingPullStatements(input: PendingInput): BatchStatement[] {
  const { statements, leftOut, refused, entries } = input;
  const old = new Map(entries.map((entry) => [entry.unit, entry]));
  // Coverage takes in refused units too. Without this set, an entry kept here would be deleted
  // again by the removal at the end.
  const written = new Set<string>();
  const kept: BatchStatement[] = [];
  const keep = (
    unit: string,
    entry: { tabel: string; baris: string; content: unknown; gagal: number; pesan: string },
  ) => {
    written.add(unit);
    kept.push(entryStatement(unit, entry));
  };

  const failures = new Map(refused.map(({ unit, pesan }) => [unit, pesan]));
  // A unit is kept with all of its statements, even if only one was refused, so that the retry can
  // run it as a whole.
  const waitingUnits = groupBy(
    statements.filter(({ unit }) => unit !== undefined && (failures.has(unit) || leftOut.has(unit))),
    ({ unit }) => unit!,
  );
  for (const [unit, group] of waitingUnits) {
    if (unit.startsWith('sapu') || !group.some(({ tabel }) => TRANSACTION_TABLE_SET.has(tabel ?? '')))
      continue;
    const named = group.find(({ tabel }) => tabel);
    const before = old.get(unit);
    keep(unit, {
      tabel: named?.tabel ?? 'lainnya',
      baris: named?.baris ?? '',
      content: group,
      gagal: (before?.gagal ?? 0) + (failures.has(unit) ? 1 : 0),
      pesan: failures.get(unit) ?? before?.pesan ?? '',
    });
  }
  const longAgo = Date.now() - LONGEST_WAIT_FOR_REFERENCE_MS;
  const keepRows = (rows: PendingInput['withoutParent'], pesan: string, failed: number) => {
    for (const [table, group] of rows) {
      for (const row of group) {
        const id = textOf(row.id);
        if (!id) continue;
        const unit = pendingRowUnit(table, id);
        const before = old.get(unit);
        // After the longest wait the row isn't kept again, and its entry falls to the removal
        // below if the pull has accepted the row. A time that can't be parsed compares as false,
        // so such a row goes on waiting.
        if (pesan === REFERENCE_MISSING_TEXT && before && Date.parse(before.pertama) < longAgo) continue;
        // Counted from the entry as it was before the pull, so a row that comes twice in the lists
        // still gains one failure at most.
        const gagal = (before?.gagal ?? 0) + failed;
        keep(unit, { tabel: table, baris: id, content: { jenis: 'baris', isi: row }, gagal, pesan });
      }
    }
  };
  // The order matters for a row in several lists: each writes the same unit, and the last text
  // stands. The text for an unsent row comes last because pruning finds its entries by exactly
  // that text.
  keepRows(input.withoutReference, REFERENCE_MISSING_TEXT, 0);
  keepRows(input.withoutParent, PARENT_MISSING_TEXT, 1);
  keepRows(input.unsentHere, WAITING_FOR_PUSH_TEXT, 0);

  const coverage = coverageOf(statements, input.accepted);
  // An entry that was neither kept nor covered by this pull stays as it is.
  const done = entries.filter((entry) => !written.has(entry.unit) && pendingPullCovered(entry, coverage));
  return [...kept, ...removalOf(done.map(({ unit }) => unit))];
}

export interface Coverage {
  units: ReadonlySet<string>;
  /** "table:id" of every row of the pull. */
  rows: ReadonlySet<string>;
}

export function coverageOf(
  statements: readonly PullStatement[],
  accepted: PendingInput['accepted'],
): Coverage {
  // Statements without a row id, such as deletions of several rows, count by their unit only.
  return {
    units: new Set(statements.flatMap(({ unit }) => unit ?? [])),
    rows: new Set([
      ...statements.filter(({ baris }) => baris).map(({ tabel, baris }) => `${tabel}:${baris}`),
      ...[...accepted].flatMap(([table, rows]) => rows.map(({ id }) => `${table}:${textOf(id)}`)),
    ]),
  };
}

/** Tries the older units again that the database had refused. A failure counts against its own entry only. */
export async function applyPendingPulls(coverage: Coverage, retryAll: boolean): Promise<void> {
  const now = Date.now();
  let attempts = 0;
  for (const entry of await listPendingPulls()) {
    // Only real attempts count towards the limit; entries that are passed over don't use it up.
    if (attempts >= RETRIED_AT_ONCE) return;
    if (entry.jenis !== 'pernyataan' || entry.pernyataan.length === 0 || pendingPullCovered(entry, coverage))
      continue;
    // Asking for all lifts the pause, but not the check for unsent changes: old statements mustn't
    // run over those.
    const rests = entry.gagal > 0 && now - Date.parse(entry.terakhir) < pendingPullBackoffMs(entry.gagal);
    if ((rests && !retryAll) || (await pendingPullTouchesDirtyRows(entry))) continue;
    attempts += 1;
    try {
      await runBatch(entry.pernyataan);
      // A batch can succeed without having written the row. Throwing here sends that case through
      // the same counting as a database error.
      if (await pendingStatementsParentMissing(entry.pernyataan)) throw new Error(PARENT_MISSING_TEXT);
      // Removed only after the batch has gone through. If the removal itself fails, the entry
      // stays and its statements run once more, so they have to bear repetition.
      await runBatch(removalOf([entry.unit]));
    } catch (error) {
      const text = technicalTextOf(error);
      await runBatch([
        {
          statement: 'UPDATE tarikan_tertunda SET gagal = gagal + 1, terakhir = ?, pesan = ? WHERE unit = ?',
          values: [nowIso(), text.slice(0, LONGEST_MESSAGE), entry.unit],
        },
      ]).catch(() => undefined);
      // After a fatal database error the remaining entries aren't tried, and gain no failures from
      // it.
      if (isFatalDbError(text)) return;
    }
  }
}

function pendingPullCovered(entry: PendingPullEntry, { units, rows }: Coverage): boolean {
  if (units.has(entry.unit)) return true;
  if (entry.jenis !== 'pernyataan') return rows.has(`${entry.tabel}:${entry.baris}`);
  // One row that the pull has brought is enough to cover the whole unit: running the older
  // statements could put a former state over the newer one.
  return entry.pernyataan.some(({ tabel, baris }) => baris && rows.has(`${tabel}:${baris}`));
}

/** Of an order, only its head tells: a line keeps its mark until the server's copy has come in, which is this one. */
async function pendingPullTouchesDirtyRows({
  unit,
  pernyataan,
}: Extract<PendingPullEntry, { jenis: 'pernyataan' }>): Promise<boolean> {
  const order = orderOfUnit(unit);
  const rows: Pick<PullStatement, 'tabel' | 'baris'>[] = order
    ? [{ tabel: 'orders', baris: order }]
    : pernyataan.filter(({ tabel = '', baris }) => baris && TRANSACTION_TABLE_SET.has(tabel));
  for (const [table, group] of groupBy(rows, ({ tabel }) => tabel!)) {
    const dirty = await query(
      `SELECT 1 FROM ${table} WHERE is_dirty = 1 AND id IN (SELECT value FROM json_each(?)) LIMIT 1`,
      [JSON.stringify(group.map(({ baris }) => baris))],
    ).catch(() => []);
    if (dirty.length > 0) return true;
  }
  return false;
}

/** A row whose parent is checked when it is written simply isn't there without it. */
async function pendingStatementsParentMissing(statements: readonly PullStatement[]): Promise<boolean> {
  for (const { tabel, baris, isi } of statements) {
    // Only statements whose stored row carries this mark are looked up; the others are taken as
    // written.
    if (!tabel || !baris || !('#rujukan_dinilai' in recordOf(isi))) continue;
    if ((await query(`SELECT 1 FROM ${tabel} WHERE id = ?`, [baris])).length === 0) return true;
  }
  return false;
}

export function entryStatement(
  unit: string,
  entry: { tabel: string; baris: string; content: unknown; gagal: number; pesan: string },
): BatchStatement {
  // Serves as both times of a new entry; on conflict only `terakhir` takes it.
  const now = nowIso();
  return {
    statement: `INSERT INTO tarikan_tertunda (unit, tabel, baris, pernyataan, pertama, terakhir, gagal, pesan)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?)
      ON CONFLICT (unit) DO UPDATE SET tabel = excluded.tabel, baris = excluded.baris,
        pernyataan = excluded.pernyataan, terakhir = excluded.terakhir, gagal = excluded.gagal, pesan = excluded.pesan`,
    values: [
      unit,
      entry.tabel,
      entry.baris,
      JSON.stringify(entry.content),
      now,
      now,
      entry.gagal,
      entry.pesan.slice(0, LONGEST_MESSAGE),
    ],
  };
}

export function removalOf(units: readonly string[]): BatchStatement[] {
  // No units give no statement, so callers can spread the result into a batch without asking
  // first.
  if (units.length === 0) return [];
  return [
    {
      statement: 'DELETE FROM tarikan_tertunda WHERE unit IN (SELECT value FROM json_each(?))',
      values: [JSON.stringify(units)],
    },
  ];
}
