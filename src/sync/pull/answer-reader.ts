import { JSONParser } from '@streamparser/json';
import type { PulledColumns } from '@/sync/ground/pulled-columns';
import { spellAsHere } from '@/sync/ground/spelling';
import { TRANSACTION_TABLE_SET } from './transaction-tables';

/** Rows of a table, as the bytes of a text: the page only hands them on to the database. */
export type RowsText = readonly [table: string, rows: Uint8Array];

const encoder = new TextEncoder();

/**
 * Reads a long answer as it arrives. What the server sends only once is given out row by row, and forgotten; the rest,
 * with the lists that come whole, is kept until the end.
 */
export class AnswerReader {
  readonly #parser = new JSONParser({ paths: ['$.*', '$.*.*'] });
  readonly #rest: Record<string, unknown> = {};
  #rows = new Map<string, unknown[]>();
  #isBroken = false;

  constructor(private readonly columns: PulledColumns) {
    this.#parser.onError = () => (this.#isBroken = true);
    this.#parser.onValue = ({ value, key, parent, stack }) => {
      if (stack.length === 1) this.#rest[String(key)] = value;
      const table = String(stack[1]?.key);
      if (!Array.isArray(parent) || !TRANSACTION_TABLE_SET.has(table)) return;
      parent.pop();
      const rows = this.#rows.get(table);
      if (rows) rows.push(value);
      else this.#rows.set(table, [value]);
    };
  }

  /** The rows that have come whole with these pieces. */
  read(pieces: readonly Uint8Array[]): RowsText[] {
    for (const piece of pieces) if (!this.#isBroken) this.#parser.write(piece);
    const rows = this.#rows;
    this.#rows = new Map();
    spellAsHere(this.columns, Object.fromEntries(rows));
    return [...rows].map(([table, some]) => [table, encoder.encode(JSON.stringify(some))]);
  }

  /** Everything else; null if this was no whole answer. */
  end(): string | null {
    if (!this.#parser.isEnded || this.#isBroken) return null;
    spellAsHere(this.columns, this.#rest);
    return JSON.stringify(this.#rest);
  }
}
