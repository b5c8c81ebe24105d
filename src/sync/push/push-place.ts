import { query } from '@/db/background';
import type { SqlValue } from '@/db/database';
import type { TableName } from '@/db/written-tables';
import type { PushRecord } from './units';

/** One portion is read, sent and forgotten before the next, however long the tablet was offline. */
const ROWS_AT_ONCE = 300;

/** How far each table has been read in this run: what the server refuses isn't offered twice. */
export class PushPlace {
  readonly #reached = new Map<TableName, number>();
  #mayHoldMore = true;

  /**
   * Of people and bookings, only what was joined with the server's news goes (a list of `versionOf`): else, what others
   * have changed of them would go back to what it was.
   */
  constructor(readonly joined?: string) {}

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
    limit = ROWS_AT_ONCE,
  ): Promise<PushRecord['data'][]> {
    if (this.#mayHoldMore) return [];
    // The plus and the list of its own make SQLite look among the changed rows, not through years of clean ones.
    const rows = await query(
      `SELECT baris.rowid AS tempat, baris.* FROM ${table} AS baris
       WHERE baris.rowid IN (SELECT rowid FROM ${table} WHERE is_dirty = 1 AND +rowid > ?) AND ${condition}
       ORDER BY baris.rowid LIMIT ?`,
      [this.#reached.get(table) ?? 0, ...values, limit],
    );
    if (rows.length === limit) this.#mayHoldMore = true;
    return rows.map(({ tempat, ...row }) => {
      this.#reached.set(table, Number(tempat));
      return row;
    });
  }
}
