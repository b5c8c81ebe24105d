import '@/app/main';
import { getFirst, query, runBatch } from '@/db/database';
import { insertRow } from '@/db/statements';
import { nowIso } from '@/lib/time';

declare global {
  /** Tells the killer, outside the browser, that a write's call has returned. */
  function confirmWrite(id: string): Promise<void>;
  var durability: { write: typeof write; inspect: typeof inspect };
}

export interface Inspection {
  integrity: string;
  orphans: number;
  /** Orders whose lines are incomplete: a batch that was stored in part. */
  torn: string[];
  orders: string[];
}

const LINES = 8;

globalThis.durability = { write, inspect };

/** Stores sale after sale until the process dies. */
async function write(round: number): Promise<void> {
  const item = (await getFirst<{ id: string }>('SELECT id FROM menu_items LIMIT 1'))!.id;
  for (let turn = 1; ; turn += 1) {
    const id = `uji-${round}-${turn}`;
    const created_at = nowIso();
    // oxlint-disable-next-line no-await-in-loop -- A counter sells one thing after the other.
    await runBatch([
      insertRow('orders', {
        id,
        local_order_number: id,
        order_type: 'takeaway',
        status: 'paid',
        total: turn,
        created_at,
      }),
      ...Array.from({ length: LINES }, (_, line) =>
        insertRow('order_items', {
          id: `${id}-${line}`,
          order_id: id,
          menu_item_id: item,
          name: 'Kopi',
          quantity: 1,
          unit_price: turn,
          subtotal: turn,
          created_at,
        }),
      ),
    ]);
    void confirmWrite(id);
  }
}

async function inspect(): Promise<Inspection> {
  const integrity = await query<{ integrity_check: string }>('PRAGMA integrity_check');
  const orders = await query<{ id: string; lines: number }>(
    `SELECT id, (SELECT COUNT(*) FROM order_items WHERE order_id = orders.id) AS lines
     FROM orders WHERE id LIKE 'uji-%'`,
  );
  return {
    integrity: integrity.map((row) => row.integrity_check).join('; '),
    orphans: (await query('PRAGMA foreign_key_check')).length,
    torn: orders.filter(({ lines }) => lines !== LINES).map(({ id }) => id),
    orders: orders.map(({ id }) => id),
  };
}
