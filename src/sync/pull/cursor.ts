import { query, runBatch } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { readDataEpoch } from '@/db/data-epoch';
import { deleteSettingStatement, readSettings, settingUpsertStatement } from '@/db/settings';
import { groupBy } from '@/lib/group-by';
import { nowIso } from '@/lib/time';
import { findExistingIds } from './existing';
import type { PulledRow } from '@/sync/ground/statement';

const CURSOR_KEY = 'pull_transaksi_since';
const PASSED_KEY = 'pull_nota_terlewat';

/** What an answer has left open, and from where on to ask again. */
interface Passed {
  sejak: string;
  /** Orders whose copy was passed over, since they wait here to be sent. */
  nota: string[];
  /** By table, what others have named before it was here: a sale may come before its new member. */
  induk?: Record<string, string[]>;
  /** Since then, rows wait to come in beside the tablet's data of this epoch. No backup holds them. */
  tertunda?: string;
}

/**
 * Up to where this tablet has everything that changed at the server, in the server's own words. Each change comes only
 * once, so the tablet comes back to what it couldn't take in whole.
 */
export class PullCursor {
  /** Where the next answer begins. */
  place: string;
  /** The server is asked once more for what it has told before. */
  readonly hasGoneBack: boolean;
  #reached: string;
  /** What the setting says, unless somebody has wiped it since. */
  #stored: string;
  /** The earliest first. */
  #passed: readonly Passed[];
  /** Why the tablet goes back. Switched off before it has heard all of that, it goes back again. */
  #wanted: readonly Passed[];
  #isHeld = false;

  private constructor(stored: string, passed: readonly Passed[], wanted: readonly Passed[] = []) {
    this.place = wanted[0]?.sejak ?? stored;
    this.hasGoneBack = wanted.length > 0;
    this.#wanted = wanted;
    this.#reached = this.place;
    this.#stored = stored;
    this.#passed = passed;
  }

  /**
   * Goes back as soon as one of the waiting orders has been settled or a missing row has come, however that came about,
   * but no further than for that one: another may stay refused for weeks. A restored tablet goes back to what waited
   * when its backup was made.
   */
  static async read(): Promise<PullCursor> {
    const stored = await readSettings([CURSOR_KEY, PASSED_KEY], query);
    const place = stored[CURSOR_KEY] ?? '';
    // Without a place everything comes anew.
    const passed = place === '' ? [] : passedFrom(stored[PASSED_KEY]);
    if (passed.length === 0) return new PullCursor(place, []);
    const waiting = new Set(await unsentAmong(passed.flatMap(({ nota }) => nota)));
    const arrived = await existingAmong(passed.flatMap(({ induk }) => Object.entries(induk ?? {})));
    const epoch = await readDataEpoch(query);
    const settled = passed.findIndex(
      ({ nota, induk = {}, tertunda }) =>
        (tertunda !== undefined && tertunda !== epoch) ||
        nota.some((id) => !waiting.has(id)) ||
        Object.entries(induk).some(([table, ids]) => ids.some((id) => arrived.has(`${table}:${id}`))),
    );
    // Those that were passed over later come once more with the rest.
    return settled < 0
      ? new PullCursor(place, passed)
      : new PullCursor(place, passed.slice(0, settled), passed.slice(settled));
  }

  /** From where on the server may still be asked again. */
  get earliest(): string {
    return this.#passed[0]?.sejak ?? this.place;
  }

  /**
   * Notes what an answer has left open, before its end becomes the new place: also orders that a cashier has changed
   * while it was written.
   */
  async passOver(
    orders: readonly PulledRow[],
    parents: ReadonlyMap<string, ReadonlySet<string>>,
  ): Promise<void> {
    const known = new Set(this.#passed.flatMap(({ nota }) => nota));
    const nota = (await unsentAmong(orders.map(({ id }) => id))).filter((id) => !known.has(id));
    const induk: Record<string, string[]> = {};
    for (const [table, ids] of parents) {
      const here = await findExistingIds(table, [...ids]);
      const isKnown = (id: string) => this.#passed.some((one) => one.induk?.[table]?.includes(id));
      const missing = [...ids].filter((id) => !here.has(id) && !isKnown(id));
      if (missing.length > 0) induk[table] = missing;
    }
    if (nota.length + Object.keys(induk).length > 0) {
      this.#passed = [...this.#passed, { sejak: this.#reached, nota, induk }];
    }
  }

  /** Everything from here on comes once more. */
  hold(): void {
    this.#isHeld = true;
  }

  async moveTo(next: unknown): Promise<void> {
    if (typeof next !== 'string' || next === '') return;
    this.place = next;
    if (this.#isHeld) return;
    await this.#noteWaitingRows();
    this.#reached = next;
    this.#wanted = [];
    // Whoever has wiped the place while the answer was under way wants everything once more.
    const isUntouched = `COALESCE((SELECT value FROM app_settings WHERE key = '${CURSOR_KEY}'), '') = ?`;
    await runBatch([
      this.passedStatement(),
      {
        statement: `INSERT INTO app_settings (key, value, updated_at) SELECT ?, ?, ? WHERE ${isUntouched}
          ON CONFLICT (key) DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at`,
        values: [CURSOR_KEY, next, nowIso(), this.#stored],
      },
    ]);
    this.#stored = next;
  }

  async #noteWaitingRows(): Promise<void> {
    const isWaiting = (await query('SELECT 1 FROM tarikan_tertunda LIMIT 1')).length > 0;
    if (!isWaiting) this.#passed = this.#passed.filter(({ tertunda }) => !tertunda);
    else if (!this.#passed.some(({ tertunda }) => tertunda)) {
      const tertunda = await readDataEpoch(query);
      this.#passed = [...this.#passed, { sejak: this.#reached, nota: [], tertunda }];
    }
  }

  /** What the answers have left open until now. */
  passedStatement(): BatchStatement {
    const open = [...this.#passed, ...this.#wanted];
    return open.length > 0
      ? settingUpsertStatement(PASSED_KEY, JSON.stringify(open))
      : deleteSettingStatement(PASSED_KEY);
  }
}

async function unsentAmong(orders: readonly unknown[]): Promise<string[]> {
  if (orders.length === 0) return [];
  const unsent = await query<{ id: string }>(
    'SELECT id FROM orders WHERE is_dirty = 1 AND id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(orders)],
  );
  return unsent.map(({ id }) => id);
}

async function existingAmong(
  lists: readonly (readonly [table: string, ids: string[]])[],
): Promise<Set<string>> {
  const found = new Set<string>();
  for (const [table, group] of groupBy(lists, ([name]) => name)) {
    const ids = group.flatMap(([, list]) => list);
    for (const id of await findExistingIds(table, ids)) found.add(`${table}:${id}`);
  }
  return found;
}

/** Tablets that have last run an older version hold one entry instead of a list. */
function passedFrom(text: string | undefined): Passed[] {
  return text ? [JSON.parse(text) as Passed | Passed[]].flat() : [];
}
