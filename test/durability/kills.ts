import { setTimeout as wait } from 'node:timers/promises';
import { openApp } from '../browser/app';
import type { Inspection } from './writer';

export const WRITER_PAGE = 'test/durability/index.html';

export interface Outcome {
  kills: number;
  /** Kills while the app was still starting, on top of the others. */
  killsAtStart: number;
  confirmed: number;
  /** Everything that went wrong; empty when nothing was lost. */
  faults: string[];
}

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
  const app = await openApp(appUrl + WRITER_PAGE);
  try {
    for (let round = 1; round <= kills + 1; round += 1) {
      await app.page.getByText('Email', { exact: true }).waitFor();
      const found = await app.page.evaluate(() => durability.inspect());
      outcome.faults.push(...faultsIn(found, confirmed).map((fault) => `after kill ${round - 1}: ${fault}`));
      if (round > kills) break;

      await app.page.exposeFunction('confirmWrite', (id: string) => void confirmed.add(id));
      const before = confirmed.size;
      const writing = app.page.evaluate((turn) => durability.write(turn), round);
      // It ends only with the browser, or because a write failed.
      const end = Promise.race([writing, wait(Math.random() * 1500)]);
      writing.catch(() => {});
      await end;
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

function faultsIn({ integrity, orphans, torn, orders }: Inspection, confirmed: Set<string>): string[] {
  const stored = new Set(orders);
  const lost = [...confirmed].filter((id) => !stored.has(id));
  return [
    ...(integrity === 'ok' ? [] : [`integrity check says ${integrity}`]),
    ...(orphans === 0 ? [] : [`${orphans} rows without their parent`]),
    ...torn.map((id) => `${id} was stored in part`),
    ...lost.map((id) => `${id} is gone`),
  ];
}
