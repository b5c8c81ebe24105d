import type { CDPSession, Page } from 'playwright-core';
import { openApp, WITH_DATABASE } from '#test/browser/app';
import { openShift, startBusiness } from '#test/browser/business';
import { linkTo, shareMasters } from '#test/browser/linked-tablet';
import { serveApp } from '#test/browser/serve';
import type { Game } from '#test/central-server/arena/hall';
import { startCentralServer, type CentralServer } from '#test/central-server/server';
import { SLOWDOWN, slowDown, timeFrames } from './counter';
import { note } from './tell';
import { unlock } from './unlock';

const ROOMS = 6;
const TABLES_A_ROOM = 25;
const GAMES = 40;
const TICKED_MS = 10_000;
const MINUTE_MS = 60_000;
/** A screen of 60 frames a second: one that comes later than this has left another out. */
const DROPPED_MS = 25;

/** The pictures of a house that move: a floor plan under two fingers, and the clocks of running games. */
export async function benchHalls(): Promise<void> {
  const central = await startCentralServer();
  const server = await serveApp('.cache/bench-halls', central);
  const app = await openApp(server.url + WITH_DATABASE);
  try {
    await startBusiness(app.page);
    await openShift(app.page, '100000');
    await app.page.evaluate(fillFloor, { rooms: ROOMS, tables: TABLES_A_ROOM });
    console.info(
      `\nfloor plan of ${ROOMS * TABLES_A_ROOM} tables and ${GAMES} clocks, processor ${SLOWDOWN} times slower`,
    );
    await benchPlan(app.page);
    await startGames(app.page, central);
    await unlock(await app.restart());
    await benchClocks(app.page);
  } finally {
    await app.close();
    await server.close();
    await central.close();
  }
}

async function benchPlan(page: Page): Promise<void> {
  await page.evaluate(() => (location.hash = '/kasir/tables'));
  await page.getByRole('group', { name: 'Denah meja' }).waitFor();
  const session = await slowDown(page);
  await page.waitForTimeout(1000);
  await session.send('Emulation.setTouchEmulationEnabled', { enabled: true, maxTouchPoints: 2 });
  for (const [what, move] of [
    ['zooming the floor plan', pinch],
    ['moving it', drag],
  ] as const) {
    const frames = page.evaluate(timeFrames, 3000);
    for (let turn = 0; turn < 3; turn += 1) await move(session);
    tellFrames(what, await frames);
  }
  await session.detach();
}

/** Two fingers go apart and together again. */
async function pinch(session: CDPSession): Promise<void> {
  const fingers = (spread: number) => [
    { x: 500 - spread, y: 400, id: 0 },
    { x: 500 + spread, y: 400, id: 1 },
  ];
  const spreads = Array.from({ length: 30 }, (_, step) => 60 + 10 * step);
  await touch(session, [...spreads, ...spreads.toReversed()].map(fingers));
}

async function drag(session: CDPSession): Promise<void> {
  const path = Array.from({ length: 30 }, (_, step) => [{ x: 700 - 10 * step, y: 500 - 5 * step, id: 0 }]);
  await touch(session, [...path, ...path.toReversed()]);
}

async function touch(
  session: CDPSession,
  path: readonly { x: number; y: number; id: number }[][],
): Promise<void> {
  await session.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: path[0]! });
  for (const touchPoints of path) {
    await session.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints });
    await new Promise((resolve) => setTimeout(resolve, 12));
  }
  await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
}

async function startGames(page: Page, server: CentralServer): Promise<void> {
  await shareMasters(page, server);
  const { hall } = server.business;
  hall.units = Array.from({ length: GAMES }, (_, at) => ({ id: `unit-${at}`, name: `Meja ${at + 1}` }));
  hall.games = hall.units.map(({ id }, at) => runningGame(id, new Date(Date.now() - at * MINUTE_MS)));
  await linkTo(server, page);
}

const runningGame = (unitId: string, since: Date): Game => ({
  id: `main-${unitId}`,
  unitId,
  status: 'main',
  start: since.toISOString(),
  pauses: [],
  enteredAt: since.toISOString(),
  pausedAt: null,
  endedAt: null,
  guest: { name: `Tamu ${unitId}`, phone: '' },
  package: null,
  accessCode: '',
  orderIds: [],
});

async function benchClocks(page: Page): Promise<void> {
  await page.evaluate(() => (location.hash = '/kasir/arena'));
  await page.getByRole('button', { name: `Meja ${GAMES}, Main` }).waitFor();
  await slowDown(page);
  await page.waitForTimeout(2000);
  tellFrames('running clocks', await page.evaluate(timeFrames, TICKED_MS));
}

function tellFrames(what: string, frames: readonly number[]): void {
  const dropped = frames.filter((time) => time > DROPPED_MS).length;
  const longest = Math.max(...frames).toFixed(0);
  note(`${what}, frames dropped`, dropped);
  console.info(
    `${what.padEnd(40)} ${String(dropped).padStart(5)} of ${frames.length} frames dropped   longest ${longest} ms   (goal 0)`,
  );
}

/** Runs in the browser. */
async function fillFloor(counts: { rooms: number; tables: number }): Promise<void> {
  const { getFirst, insertRow, run, runBatch } = appDatabase;
  const { outlet_id } = (await getFirst<{ outlet_id: string }>(
    'SELECT outlet_id FROM dining_rooms LIMIT 1',
  ))!;
  await run('UPDATE dining_rooms SET is_active = 0');
  const numbers = (count: number) => Array.from({ length: count }, (_, at) => at);
  await runBatch(
    numbers(counts.rooms).flatMap((room) => [
      insertRow('dining_rooms', { id: `ruang-${room}`, outlet_id, name: `Ruang ${room + 1}`, is_active: 1 }),
      ...numbers(counts.tables).map((table) =>
        insertRow('dining_tables', {
          id: `meja-${room}-${table}`,
          room_id: `ruang-${room}`,
          table_number: `${room + 1}${String(table + 1).padStart(2, '0')}`,
          capacity: 2 + (table % 3) * 2,
          pos_x: 40 + 130 * (table % 5),
          pos_y: 40 + 130 * Math.floor(table / 5),
          is_active: 1,
        }),
      ),
    ]),
  );
}
