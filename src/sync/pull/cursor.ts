import { query, runBatch } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { deleteSettingStatement, readSettings, settingStatement } from '@/db/settings';
import { parseObject } from '@/lib/parse-object';

export const CURSOR_KEY = 'pull_transaksi_since';
const PASSED_KEY = 'pull_nota_terlewat';

/** Orders whose copy from the server was passed over, since they wait here to be sent, and from where on to ask again. */
interface Passed {
  sejak: string;
  nota: string[];
}

/**
 * Up to where this tablet has everything that changed at the server, in the server's own words. The copy of an order
 * that waits here to be sent comes only once for each place, so the tablet comes back to it.
 */
export class PullCursor {
  /** Where the next answer begins. */
  place: string;
  #stored: string;
  #passed: Passed | null;
  #isHeld = false;

  private constructor(place: string, passed: Passed | null) {
    this.place = place;
    this.#stored = place;
    this.#passed = passed;
  }

  /** Goes back as soon as one of the waiting orders has been settled, however that came about. */
  static async read(): Promise<PullCursor> {
    const stored = await readSettings([CURSOR_KEY, PASSED_KEY], query);
    const place = stored[CURSOR_KEY] ?? '';
    const passed = parseObject(stored[PASSED_KEY]) as Passed | null;
    // Without a place everything comes anew.
    if (!passed || place === '') return new PullCursor(place, null);
    const waiting = await query(
      'SELECT id FROM orders WHERE is_dirty = 1 AND id IN (SELECT value FROM json_each(?))',
      [JSON.stringify(passed.nota)],
    );
    return waiting.length === passed.nota.length
      ? new PullCursor(place, passed)
      : new PullCursor(passed.sejak, null);
  }

  /** From where on the server may still be asked again. */
  get earliest(): string {
    return this.#passed?.sejak ?? this.place;
  }

  /** Notes which orders an answer has left open, before its end becomes the new place. */
  passOver(orders: readonly string[]): void {
    if (orders.length === 0) return;
    const known = this.#passed ?? { sejak: this.#stored, nota: [] };
    this.#passed = { ...known, nota: [...new Set([...known.nota, ...orders])] };
  }

  /** Everything from here on comes once more. */
  hold(): void {
    this.#isHeld = true;
  }

  async moveTo(next: unknown): Promise<void> {
    if (typeof next !== 'string' || next === '') return;
    this.place = next;
    if (this.#isHeld) return;
    this.#stored = next;
    await runBatch([settingStatement(CURSOR_KEY, next), this.#passedStatement()]);
  }

  #passedStatement(): BatchStatement {
    return this.#passed
      ? settingStatement(PASSED_KEY, JSON.stringify(this.#passed))
      : deleteSettingStatement(PASSED_KEY);
  }
}
