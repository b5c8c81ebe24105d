import { setTimeout as wait } from 'node:timers/promises';
import { openApp, WITH_DATABASE } from './app';
import { OWNER_PIN, signInByPin, startBusiness, tapPin } from './business';
import type { Act, Kept, Look } from './data-safety';
import type { Outcome } from './kills';

const ORDERS = 2000;
const ROWS_OF_AN_ORDER = 3;
const ACTS: readonly Act[] = ['backUp', 'changePassword', 'restore', 'empty'];

/**
 * Kills the whole browser while data is backed up, locked under a new password, restored or emptied, again and again,
 * and looks whether the old or the new state is there whole, and nothing else once somebody has unlocked the tablet.
 */
export async function killWhileGuardingData(
  appUrl: string,
  kills: number,
  tell: (text: string) => void = () => {},
): Promise<Outcome> {
  const outcome: Outcome = { kills: 0, killsAtStart: 0, confirmed: 0, faults: [] };
  const durations = new Map<Act, number>();
  const app = await openApp(appUrl + WITH_DATABASE);
  const passwords = ['rahasia-0'];
  const ready = (kept?: Kept) =>
    app.page.evaluate(async (known) => (await appDatabase.dataSafety()).prepare(...known), [
      ORDERS,
      passwords,
      kept,
    ] as const);
  try {
    await startBusiness(app.page);
    let { kept, ...before } = await ready();
    for (let round = 1; round <= kills; round += 1) {
      const act = ACTS[round % ACTS.length]!;
      const password = `rahasia-${round}`;
      if (act === 'changePassword') passwords.push(password);
      const start = Date.now();
      const acting = app.page
        .evaluate(async (task) => (await appDatabase.dataSafety()).perform(task), {
          act,
          kept,
          pin: OWNER_PIN,
          password,
        })
        .then(() => true);
      acting.catch(() => {});
      // The first of its kind comes to its end: how long that takes tells when to strike at the others.
      const limit = durations.get(act);
      const strike = limit === undefined ? acting : wait(Math.random() * limit, false);
      const hasReturned = await Promise.race([acting, strike]);
      durations.set(act, limit ?? Date.now() - start);
      await app.kill();
      outcome.kills += 1;
      if (hasReturned) outcome.confirmed += 1;
      const entrance = await app.relaunch();
      const ownPin = entrance.getByText('Masukkan PIN');
      await ownPin.or(entrance.getByText('Cara masuk lain')).first().waitFor();
      // Who was signed in may have died with the browser.
      if (await ownPin.isVisible()) await tapPin(entrance, OWNER_PIN);
      else await signInByPin(entrance, 'Owner Sorvena', OWNER_PIN);
      await entrance.waitForURL(/beranda/);
      const after = await app.page.evaluate(
        async (tried) => (await appDatabase.dataSafety()).look(tried),
        passwords,
      );
      const faults = faultsIn(act, before, after, hasReturned);
      const opened = [...new Set(Object.values(after.files))];
      const isChanged = act === 'changePassword' && hasReturned;
      if (opened.length !== 1 || !opened[0] || (isChanged && opened[0] !== password)) {
        faults.push(`backups open with ${opened.join()}`);
      }
      outcome.faults.push(...faults.map((fault) => `kill ${round}, ${act}: ${fault}`));
      tell(`kill ${round}: ${act} had ${hasReturned ? '' : 'not '}returned`);
      ({ kept, ...before } = await ready(kept));
    }
  } finally {
    await app.close();
  }
  return outcome;
}

function faultsIn(act: Act, before: Look, after: Look, hasReturned: boolean): string[] {
  const faults: string[] = [];
  const expect = (isSound: boolean, fault: string) => {
    if (!isSound) faults.push(fault);
  };
  expect(after.integrity === 'ok', `integrity check says ${after.integrity}`);
  expect(after.orphans === 0, `${after.orphans} rows without their parent`);
  expect(after.triggers === before.triggers, `${after.triggers} triggers instead of ${before.triggers}`);
  expect(after.torn === 0, `${after.torn} orders without their lines`);
  expect(after.left.length === 0, `left behind: ${after.left.join()}`);

  const found = JSON.stringify(after.orders);
  const isAsBefore = found === JSON.stringify(before.orders);
  const [letter] = Object.keys(after.orders);
  if (act === 'restore') {
    expect(after.orders[letter!] === ORDERS, `orders are mixed: ${found}`);
    expect(!hasReturned || !isAsBefore, 'the old data is back');
  } else if (act === 'empty' && !isAsBefore) {
    const kept = `${after.quarantined} of ${ORDERS * ROWS_OF_AN_ORDER} rows are in quarantine`;
    expect(letter === undefined, `orders are left: ${found}`);
    expect(after.quarantined === ORDERS * ROWS_OF_AN_ORDER, kept);
    expect(after.counter === before.counter + 1, 'it would be emptied again');
  } else {
    expect(isAsBefore, `orders have changed: ${found}`);
    expect(after.counter === before.counter && after.quarantined === 0, 'it counts as emptied');
    expect(!hasReturned || act !== 'empty', 'the emptied data is back');
  }
  return faults;
}
