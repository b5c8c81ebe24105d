import { query } from '@/db/background';
import type { SqlValue } from '@/db/database';
import type { TableName } from '@/db/written-tables';
import type { PushRecord } from './units';

/**
 * One portion is read, sent and forgotten before the next, however long the tablet was offline. After so long, news come
 * first: a tablet that joins its business after years has much to send, and would know of no order from outside until all
 * has gone. Sooner where people want the others to know something. Where it breaks off, it goes on soon, and each time later
 * while nothing gets through.
 */
export const sendingPace = {
  orders: 100,
  rows: 300,
  newsAfterMs: 45_000,
  urgentMs: 15_000,
  followUpMs: 3000,
};
/** So many rows go ahead of the others of their table. */
const MOST_AHEAD = 1000;

/**
 * They grow with every sale, and a tablet that joins its business after years has to send all of them. The indexes of
 * their changed rows lead from one to the next, so that no portion looks through those behind it.
 */
const LONG_TABLES: ReadonlySet<TableName> = new Set(['orders', 'stock_mutations', 'audit_log']);

/** How far each table has been read in this run: what the server refuses isn't offered twice. */
export class PushPlace {
  readonly #reached: Map<TableName, number>;
  /** By table, what is still to go ahead of the others, and what has gone so. */
  readonly #ahead = new Map<TableName, number[]>();
  readonly #given = new Map<TableName, Set<number>>();
  #mayHoldMore = true;
  /** The run has sent some before this. */
  readonly goesOn: boolean;
  /** What has gone until now, for whoever watches. */
  orders = 0;
  accepted = 0;

  /**
   * Of people and bookings, only what was joined with the server's news goes (a list of `versionOf`): else, what others
   * have changed of them would go back to what it was. Where a sending has made room for news, it goes on from where it
   * was: behind what the server refuses, others would never have their turn.
   */
  constructor(
    readonly joined?: string,
    before?: PushPlace,
  ) {
    this.#reached = new Map(before ? before.#reached : undefined);
    this.goesOn = before !== undefined;
    this.orders = before?.orders ?? 0;
    this.accepted = before?.accepted ?? 0;
  }

  get isAtEnd(): boolean {
    return !this.#mayHoldMore;
  }

  begin(): void {
    this.#mayHoldMore = false;
  }

  /** Nothing of a table before those ahead of it have gone: the server refuses what hangs on something unknown. */
  async next(
    table: TableName,
    condition: string,
    values: SqlValue[],
    limit = sendingPace.rows,
  ): Promise<PushRecord['data'][]> {
    if (this.#mayHoldMore) return [];
    const isBehind = LONG_TABLES.has(table)
      ? 'baris.is_dirty = 1 AND baris.is_dirty + 0 = 1 AND baris.rowid > ?'
      : // The plus and the list of its own make SQLite look among the changed rows, not through years of clean ones.
        `baris.rowid IN (SELECT rowid FROM ${table} WHERE is_dirty = 1 AND +rowid > ?)`;
    const rows = await query(
      `SELECT baris.rowid AS tempat, baris.* FROM ${table} AS baris
       WHERE ${isBehind} AND ${condition} ORDER BY baris.rowid LIMIT ?`,
      [this.#reached.get(table) ?? 0, ...values, limit],
    );
    if (rows.length === limit) this.#mayHoldMore = true;
    if (rows.length > 0) this.#reached.set(table, Number(rows.at(-1)!.tempat));
    const given = this.#given.get(table);
    return rows.filter(({ tempat }) => !given?.has(Number(tempat))).map(({ tempat: _place, ...row }) => row);
  }

  /** Where more waits than one portion holds: rows that can't wait for all that is older than they are. */
  async ahead(
    table: TableName,
    condition: string,
    values: SqlValue[],
    limit: number,
  ): Promise<PushRecord['data'][]> {
    if (!this.#mayHoldMore) return [];
    const places = this.#ahead.get(table) ?? (await findPlaces(table, condition, values));
    this.#ahead.set(table, places);
    const next = places.splice(0, limit);
    if (next.length === 0) return [];
    this.#given.set(table, new Set([...(this.#given.get(table) ?? []), ...next]));
    return query(
      `SELECT * FROM ${table} AS baris
       WHERE rowid IN (SELECT value FROM json_each(?)) AND is_dirty = 1 AND ${condition}`,
      [JSON.stringify(next), ...values],
    );
  }
}

async function findPlaces(table: TableName, condition: string, values: SqlValue[]): Promise<number[]> {
  const rows = await query<{ tempat: number }>(
    `SELECT rowid AS tempat FROM ${table} AS baris WHERE is_dirty = 1 AND ${condition}
     ORDER BY updated_at DESC LIMIT ${MOST_AHEAD}`,
    values,
  );
  return rows.map(({ tempat }) => tempat);
}
