import type { Query } from '@/db/database';
import { readSettings } from '@/db/settings';
import { parseObject, recordOf, textOf } from '@/lib/parse-object';
import { isWithin } from '@/lib/time';
import { orderOfUnit } from '@/sync/ground/whole-units';
import { unitAt, type PullStatement } from '@/sync/ground/statement';

/** A row from the server that this database has refused. */
export interface HeldPullRow {
  unit: string;
  tabel: string;
  baris: string;
  /** What it looked like then; a changed row is worth another try. */
  sidik: string;
  pesan: string;
  pertama: string;
  terakhir: string;
}

export interface PullHoldStatus {
  pada: string;
  ditahan: Record<string, number>;
  dilepas: Record<string, number>;
  tanpaEmail: number;
  ditolak: HeldPullRow[];
}

export interface RefusedUnit {
  unit: string;
  /** Where its failing statement stood among those that were run. */
  indeks: number;
  pesan: string;
}

export const HELD_ROWS_KEY = 'tarikan_ditolak';
export const HOLD_SUMMARY_KEY = 'tarikan_tertahan';

/** The table of a statement that names none: such a one is made anew in each pull that needs it. */
const UNNAMED = 'lainnya';
const MINUTE_MS = 60_000;
const UNCHANGED_PAUSE_MS = 30 * MINUTE_MS;
const MASTER_PAUSE_MS = 5 * MINUTE_MS;
const KEPT_MS = 14 * 24 * 60 * MINUTE_MS;
const MOST_ROWS = 1000;
const LONGEST_MESSAGE = 240;

/** FNV-1a over the text's code units. */
export function contentFingerprint(text: string): string {
  let hash = 2_166_136_261;
  for (let at = 0; at < text.length; at += 1) hash = Math.imul(hash ^ text.charCodeAt(at), 16_777_619);
  return (hash >>> 0).toString(16);
}

export function unitFingerprints(
  statements: readonly PullStatement[],
  units: ReadonlySet<string>,
): Map<string, string> {
  const texts = new Map<string, string[]>();
  for (const [index, statement] of statements.entries()) {
    const unit = unitAt(statement, index);
    if (!units.has(unit)) continue;
    const rows = texts.get(unit) ?? [];
    if (statement.isi !== undefined) rows.push(JSON.stringify(statement.isi));
    texts.set(unit, rows);
  }
  return new Map(
    [...texts].map(([unit, rows]) => [unit, rows.length > 0 ? contentFingerprint(rows.join('\n')) : '']),
  );
}

/** Units that would only be refused again: this pull leaves them out. */
export function selectStillRejectedUnits(
  statements: readonly PullStatement[],
  held: readonly HeldPullRow[],
  now: number,
  retryAll: boolean,
  transactionTables: ReadonlySet<string>,
): Set<string> {
  if (retryAll) return new Set();
  const recent = held.filter(
    ({ sidik, terakhir }) => sidik && isWithin(now, Date.parse(terakhir), UNCHANGED_PAUSE_MS),
  );
  if (recent.length === 0) return new Set();
  const prints = unitFingerprints(statements, new Set(recent.map(({ unit }) => unit)));
  const isLeftOut = ({ unit, sidik, tabel, terakhir }: HeldPullRow) => {
    const print = prints.get(unit);
    if (!print) return false;
    const isMaster = !transactionTables.has(tabel);
    return print === sidik || (isMaster && isWithin(now, Date.parse(terakhir), MASTER_PAUSE_MS));
  };
  return new Set(recent.filter(isLeftOut).map(({ unit }) => unit));
}

/**
 * The rows that were refused before, by table, with those of this pull that stand in the same units: they come in
 * together or not at all.
 */
export function heldRowIdsByTable(
  statements: readonly PullStatement[],
  held: readonly HeldPullRow[],
): Map<string, Set<string>> {
  const waiting = held.filter(({ unit }) => !unit.startsWith('sapu'));
  const units = new Set(waiting.map(({ unit }) => unit));
  const ids = new Map<string, Set<string>>();
  const add = (table = '', id = '') => id && ids.set(table, (ids.get(table) ?? new Set()).add(id));
  for (const { tabel, baris, unit } of waiting) {
    add(tabel, baris);
    add('orders', orderOfUnit(unit));
  }
  for (const { tabel, baris, unit = '' } of statements) if (units.has(unit)) add(tabel, baris);
  return ids;
}

export interface PullOutcomeOfUnits {
  all: readonly PullStatement[];
  executed: readonly PullStatement[];
  leftOut: ReadonlySet<string>;
  refused: readonly RefusedUnit[];
  /** Whether the answer held this table's rows at all: master data that hasn't changed may be left out. */
  wasSent: (table: string) => boolean;
}

/** The list after a pull: what was refused again, what was left out, and what may come again. */
export function mergePullRejections(
  { all, executed, leftOut, refused, wasSent }: PullOutcomeOfUnits,
  old: readonly HeldPullRow[],
  transactionTables: ReadonlySet<string>,
  now: string,
): HeldPullRow[] {
  const units = new Set(all.map(unitAt));
  const prints = unitFingerprints(all, new Set(refused.map(({ unit }) => unit)));
  const kept = old.flatMap((row): HeldPullRow[] => {
    if (leftOut.has(row.unit)) return [row];
    if (units.has(row.unit)) return [];
    const mayComeAgain = transactionTables.has(row.tabel)
      ? Date.parse(now) - Date.parse(row.pertama) < KEPT_MS
      : row.tabel !== UNNAMED && !wasSent(row.tabel);
    return mayComeAgain ? [row] : [];
  });
  const first = new Map(old.map(({ unit, pertama }) => [unit, pertama]));
  const added = refused.map(({ unit, indeks, pesan }): HeldPullRow => {
    const { tabel, baris } = executed[indeks] ?? {};
    return {
      unit,
      tabel: tabel ?? UNNAMED,
      baris: baris ?? '',
      sidik: prints.get(unit) ?? '',
      pesan: pesan.slice(0, LONGEST_MESSAGE),
      pertama: first.get(unit) ?? now,
      terakhir: now,
    };
  });
  return [...kept, ...added].slice(-MOST_ROWS);
}

function heldRowsFrom(text = '[]'): HeldPullRow[] {
  let stored: unknown;
  try {
    stored = JSON.parse(text);
  } catch {
    return [];
  }
  if (!Array.isArray(stored)) return [];
  return stored
    .map(recordOf)
    .filter(({ unit }) => typeof unit === 'string')
    .map((row) => ({
      unit: textOf(row.unit),
      tabel: textOf(row.tabel) || UNNAMED,
      baris: textOf(row.baris),
      sidik: textOf(row.sidik),
      pesan: textOf(row.pesan),
      pertama: textOf(row.pertama),
      terakhir: textOf(row.terakhir),
    }));
}

/**
 * What the last pull couldn't take in; null when there never was one. The sync asks the background's way, else it would
 * pass for somebody at the counter and hold up its own work.
 */
export async function readPullHoldStatus(read?: Query): Promise<PullHoldStatus | null> {
  const stored = await readSettings([HELD_ROWS_KEY, HOLD_SUMMARY_KEY], read);
  const ditolak = heldRowsFrom(stored[HELD_ROWS_KEY]);
  const summary = parseObject(stored[HOLD_SUMMARY_KEY] ?? null);
  if (!summary && ditolak.length === 0) return null;
  const counts = (value: unknown) => recordOf(value) as Record<string, number>;
  return {
    pada: textOf(summary?.pada),
    ditahan: counts(summary?.ditahan),
    dilepas: counts(summary?.dilepas),
    tanpaEmail: Number(summary?.tanpaEmail) || 0,
    ditolak,
  };
}
