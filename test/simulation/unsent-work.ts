import type { Database } from '@sqlite.org/sqlite-wasm';
import { RESTORED_KEY } from '@/db/data-epoch';
import { parseObject, recordOf, textOf } from '@/lib/parse-object';
import type { Tablet } from './tablet';

interface Stock {
  material: string;
  quantity: number;
  /** Goods that were counted, bought or given away here, and of which the server hasn't heard. */
  unsent: ReadonlySet<string>;
}

/** Until the server knows what was done here, no figure of its changes it. */
export class UnsentWork {
  readonly faults: string[] = [];
  #stocks = new Map<string, Stock>();
  #lastMove = 0;
  /** The figures came with the first part of a list, and know of what its other parts will tell. */
  #isMidList = false;
  #dishes = new Map<string, string>();

  /** After something was done here. */
  leave({ app, database }: Tablet): void {
    this.#stocks = readStocks(database);
    this.#lastMove = Number(database.selectValue('SELECT MAX(rowid) FROM stock_mutations'));
    this.#dishes = readDishes(database);
    const read = (key: string) => database.selectValue('SELECT value FROM app_settings WHERE key = ?', [key]);
    const place = textOf(read('pull_transaksi_since'));
    // The tablet may have gone dark before it had noted its place in the list.
    const { sejak } = recordOf(parseObject(textOf(read('tarikan_mulai_pada'))));
    this.#isMidList = app.sinkronSedangBerjalan() || place.includes('~') || place === sejak;
  }

  /** Before something else is done. */
  look(tablet: Tablet): void {
    const { database } = tablet;
    // Of a bill that was changed elsewhere since, the server's copy is on its way. So is all that a restored tablet lacks.
    const halfSent = database.selectValues(
      `SELECT order_items.id || ' of ' || order_id FROM order_items JOIN orders ON orders.id = order_id
       WHERE order_items.is_dirty = 1 AND order_items.synced_at IS NULL
         AND orders.is_dirty = 0 AND push_alasan IS NULL
         AND NOT EXISTS (SELECT 1 FROM app_settings WHERE key = '${RESTORED_KEY}')`,
    );
    this.faults.push(...halfSent.map((dish) => `the bill counts as sent without ${textOf(dish)}`));
    for (const [dish, found] of readDishes(database)) {
      const left = this.#dishes.get(dish);
      if (left !== undefined && left !== found)
        this.faults.push(`${dish} was left as ${left}, found as ${found}`);
    }
    // What was in quarantine has left the stock long ago.
    if (tablet.timesEmptied() > 0) return;
    for (const [place, { material, quantity, unsent }] of readStocks(database)) {
      const left = this.#stocks.get(place);
      if (!left || ![...unsent].some((move) => left.unsent.has(move))) continue;
      const moves = this.#movesSince(database, place);
      const moved = moves.reduce((sum, move) => sum + move.quantity, 0);
      const known = [...moves.filter(({ isSent }) => isSent), ...this.#takenBackIn(database, place)];
      if (isSumOfSome(this.#isMidList ? known : [], left.quantity + moved - quantity)) continue;
      this.faults.push(`of ${left.quantity} ${material} and ${moved} more, ${quantity} were found`);
    }
  }

  /** What was sold a moment ago may leave the stock only now, and others have moved goods, too. */
  #movesSince(database: Database, place: string): { isSent: boolean; quantity: number }[] {
    const moves = `SELECT gerak.is_dirty, gerak.quantity FROM stock_mutations AS gerak
      JOIN outlet_stocks AS stok ON stok.material_id = gerak.material_id AND stok.outlet_id = gerak.outlet_id
      WHERE gerak.rowid > ? AND stok.id = ?`;
    return database
      .selectObjects(moves, [this.#lastMove, place])
      .map(({ is_dirty, quantity }) => ({ isSent: is_dirty === 0, quantity: Number(quantity) }));
  }

  /** Another tablet may have done the same before: then the figure that had come knew of that, too. */
  #takenBackIn(database: Database, place: string): { quantity: number }[] {
    const moves = `SELECT gerak.quantity FROM stock_mutations AS gerak
      JOIN outlet_stocks AS stok ON stok.material_id = gerak.material_id AND stok.outlet_id = gerak.outlet_id
      WHERE (gerak.is_dirty = 1 OR gerak.id IN (SELECT value FROM json_each(?)))
        AND gerak.reference_type = 'gerak_susulan' AND stok.id = ?`;
    const unsent = JSON.stringify([...this.#stocks.get(place)!.unsent]);
    return database.selectValues(moves, [unsent, place]).map((quantity) => ({ quantity: Number(quantity) }));
  }
}

/** Of none, too. */
function isSumOfSome(moves: readonly { quantity: number }[], sum: number): boolean {
  const milli = (quantity: number) => Math.round(quantity * 1000);
  let sums = new Set([0]);
  for (const { quantity } of moves)
    sums = new Set([...sums, ...[...sums].map((one) => one + milli(quantity))]);
  return sums.has(milli(sum));
}

/** One for each outlet that has the material. */
function readStocks(database: Database): Map<string, Stock> {
  const stocks = database.selectObjects(
    `SELECT stok.id, stok.material_id, stok.quantity, GROUP_CONCAT(gerak.id) AS unsent FROM stock_mutations AS gerak
     JOIN outlet_stocks AS stok ON stok.material_id = gerak.material_id AND stok.outlet_id = gerak.outlet_id
     WHERE gerak.is_dirty = 1 AND gerak.type NOT LIKE 'order_%' AND COALESCE(reference_type, '') <> 'production'
       AND gerak.id NOT IN (SELECT baris_id FROM tolakan_baris)
     GROUP BY stok.id`,
  );
  return new Map(
    stocks.map(({ id, material_id, quantity, unsent }) => [
      textOf(id),
      {
        material: textOf(material_id),
        quantity: Number(quantity),
        unsent: new Set(textOf(unsent).split(',')),
      },
    ]),
  );
}

/** Each dish of a bill in the state that this was left in. The server may have moved it to another one. */
function readDishes(database: Database): Map<string, string> {
  const dishes = database.selectObjects(
    `SELECT order_items.id || ' of ' || orders.id || ' in state ' || orders.versi_lokal AS dish,
       quantity || ' at ' || unit_price || IIF(cancelled, ', called off', '') AS is_so
     FROM orders JOIN order_items ON order_id = orders.id WHERE orders.is_dirty = 1`,
  );
  return new Map(dishes.map(({ dish, is_so }) => [textOf(dish), textOf(is_so)]));
}
