import { setTimeout as wait } from 'node:timers/promises';
import { openApp, WITH_DATABASE } from './app';

export interface Outcome {
  kills: number;
  /** Kills while the app was still starting, on top of the others. */
  killsAtStart: number;
  confirmed: number;
  /** Everything that went wrong; empty when nothing was lost. */
  faults: string[];
}

declare global {
  /** Tells the killer, outside the browser, that a write's call has returned. */
  function confirmWrite(id: string): Promise<void>;
}

const LINES = 8;

/**
 * Kills the whole browser while the app writes, again and again on the same files, and checks
 * after each new start that nothing is gone whose write had returned.
 */
export async function killWhileWriting(
  appUrl: string,
  kills: number,
  tell: (text: string) => void = () => {},
): Promise<Outcome> {
  const outcome: Outcome = { kills: 0, killsAtStart: 0, confirmed: 0, faults: [] };
  const confirmed = new Set<string>();
  const app = await openApp(appUrl + WITH_DATABASE);
  try {
    for (let round = 1; round <= kills + 1; round += 1) {
      await app.page.getByText('Email', { exact: true }).waitFor();
      const found = await app.page.evaluate(inspect, LINES);
      outcome.faults.push(...faultsIn(found, confirmed).map((fault) => `after kill ${round - 1}: ${fault}`));
      if (round > kills) break;

      let onWrite = () => {};
      const firstWrite = new Promise<void>((resolve) => (onWrite = resolve));
      await app.page.exposeFunction('confirmWrite', (id: string) => {
        confirmed.add(id);
        onWrite();
      });
      const before = confirmed.size;
      const writing = app.page.evaluate(writeForEver, { round, lineCount: LINES });
      // A write that fails ends this at once; otherwise the browser dies at a random moment after the first.
      const moment = Promise.race([writing, firstWrite.then(() => wait(Math.random() * 1500))]);
      writing.catch(() => {});
      await moment;
      await app.kill();
      outcome.kills += 1;
      tell(`kill ${round}: ${confirmed.size - before} writes had returned`);
      if (round % 5 === 0) {
        await app.relaunch({ waitUntil: 'commit' });
        await wait(Math.random() * 800);
        await app.kill();
        outcome.killsAtStart += 1;
      }
      await app.relaunch();
    }
  } finally {
    await app.close();
  }
  return { ...outcome, confirmed: confirmed.size };
}

/** Runs in the browser: stores one sale after the other. */
async function writeForEver({ round, lineCount }: { round: number; lineCount: number }): Promise<never> {
  const { insertRow, query, runBatch } = appDatabase;
  const [item] = await query<{ id: string }>('SELECT id FROM menu_items LIMIT 1');
  for (let turn = 1; ; turn += 1) {
    const id = `uji-${round}-${turn}`;
    const created_at = new Date().toISOString();
    const order = {
      id,
      local_order_number: id,
      order_type: 'takeaway' as const,
      status: 'paid' as const,
      total: turn,
    };
    const line = { menu_item_id: item!.id, name: 'Kopi', quantity: 1, unit_price: turn, subtotal: turn };
    await runBatch([
      insertRow('orders', { ...order, created_at }),
      ...Array.from({ length: lineCount }, (_, place) =>
        insertRow('order_items', { ...line, id: `${id}-${place}`, order_id: id }),
      ),
    ]);
    void confirmWrite(id);
  }
}

interface Found {
  integrity: string;
  orphans: number;
  orders: string[];
  /** Orders whose lines are incomplete: a batch that was stored in part. */
  torn: string[];
}

/** Runs in the browser. */
async function inspect(lineCount: number): Promise<Found> {
  const { query } = appDatabase;
  const integrity = await query<{ integrity_check: string }>('PRAGMA integrity_check');
  const orders = await query<{ id: string; lines: number }>(
    `SELECT id, (SELECT COUNT(*) FROM order_items WHERE order_id = orders.id) AS lines
     FROM orders WHERE id LIKE 'uji-%'`,
  );
  return {
    integrity: integrity.map((row) => row.integrity_check).join('; '),
    orphans: (await query('PRAGMA foreign_key_check')).length,
    orders: orders.map(({ id }) => id),
    torn: orders.filter(({ lines }) => lines !== lineCount).map(({ id }) => id),
  };
}

function faultsIn({ integrity, orphans, torn, orders }: Found, confirmed: Set<string>): string[] {
  const stored = new Set(orders);
  const lost = [...confirmed].filter((id) => !stored.has(id));
  return [
    ...(integrity === 'ok' ? [] : [`integrity check says ${integrity}`]),
    ...(orphans === 0 ? [] : [`${orphans} rows without their parent`]),
    ...torn.map((id) => `${id} was stored in part`),
    ...lost.map((id) => `${id} is gone`),
  ];
}
