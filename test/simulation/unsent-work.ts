import type { Database } from '@sqlite.org/sqlite-wasm';
import { RESTORED_KEY } from '@/db/data-epoch';
import { textOf } from '@/lib/parse-object';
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
  #dishes = new Map<string, string>();

  /** After something was done here. */
  leave(database: Database): void {
    this.#stocks = readStocks(database);
    this.#lastMove = Number(database.selectValue('SELECT MAX(rowid) FROM stock_mutations'));
    this.#dishes = readDishes(database);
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
      const moved = this.#movedSince(database, place);
      if (Math.abs(left.quantity + moved - quantity) < 0.001) continue;
      this.faults.push(`of ${left.quantity} ${material} and ${moved} more, ${quantity} were found`);
    }
  }

  /** What was sold a moment ago may leave the stock only now, and others have moved goods, too. */
  #movedSince(database: Database, place: string): number {
    const moved = `SELECT SUM(gerak.quantity) FROM stock_mutations AS gerak
      JOIN outlet_stocks AS stok ON stok.material_id = gerak.material_id AND stok.outlet_id = gerak.outlet_id
      WHERE gerak.rowid > ? AND stok.id = ?`;
    return Number(database.selectValue(moved, [this.#lastMove, place]));
  }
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
