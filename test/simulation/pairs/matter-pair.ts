import { drawHabits } from '#test/central-server/habits';
import { linkTablets, playOut, switchOn } from '#test/simulation/linked-tablets';
import type { Stage } from '#test/simulation/simulation';
import { COUNTS } from './counts';
import { DRAWERS } from './drawers';
import { EDITS } from './edits';
import { MATTERS as OF_MONEY, type Person } from './matters';
import { NETWORKS, PLAIN, reachOver, settle, type PairReport } from './pair';

const MATTERS = { ...OF_MONEY, ...EDITS, ...COUNTS, ...DRAWERS };
const NAMES = Object.keys(MATTERS);
/** So many pairs play every matter on every network. */
export const MATTER_ROUND = NAMES.length * NETWORKS.length;

/** Two tablets touch the same money, guests or goods, but no bill, at nearly the same moment. */
export async function playMatter(stage: Stage, seed: number): Promise<PairReport> {
  const what = NAMES[seed % NAMES.length]!;
  const matter = MATTERS[what]!;
  const condition = NETWORKS[Math.floor(seed / NAMES.length) % NETWORKS.length]!;
  let draw = (_below: number): number => 0;
  const outlet = { ...PLAIN, payment_credit: 1, kasir_kelola_reservasi: 1 };
  const { time, random, business, tablets } = linkTablets(stage, seed + 1, 2, outlet, (fetch, clock) =>
    reachOver(condition, fetch, clock, (below) => draw(below)),
  );
  business.habits = drawHabits(seed + 1);
  const minutesOff = [0, 0, 50, -50][random(4)]!;
  tablets[random(2)]!.clockError = minutesOff * 60_000;
  const name = `${what} (${condition}, a clock ${minutesOff} minutes off)`;
  const story: string[] = [];
  const told = (text: string) => story.push(`${new Date(time.now).toISOString().slice(11, 23)} ${text}`);

  const play = async (): Promise<string[]> => {
    const people: Person[] = [];
    for (const tablet of tablets) {
      await switchOn(tablet);
      const counter = await tablet.app.openCounter(500_000);
      people.push({ app: tablet.app, counter, otherShiftId: '', about: '' });
    }
    const hands = tablets.map((tablet) => ({ tablet }));
    // They have been in touch with the server before.
    if (minutesOff) await settle(time, hands);
    const about = await matter.begin(people[0]!);
    const [first, second] = people.map(({ counter }) => counter.shiftId);
    await settle(time, hands);
    draw = random;
    for (const { app } of people) app.startAutoSync();
    const delay = random(10) < 5 ? random(1000) : random(10_000);
    const act = async (index: number, wait: number) => {
      await time.wait(wait);
      const otherShiftId = index === 0 ? second! : first!;
      const done = matter.acts[index]!({ ...people[index]!, about, otherShiftId });
      const outcome = await done.then(
        () => 'done',
        (error: unknown) => `refused, ${String(error)}`,
      );
      told(`K${index + 1}: ${outcome}`);
      return outcome;
    };
    const isTurned = random(2) === 0;
    const outcomes = await Promise.all([
      act(0, 5000 + (isTurned ? delay : 0)),
      act(1, 5000 + (isTurned ? 0 : delay)),
    ]);
    await time.wait(90_000);
    draw = () => 0;
    await settle(time, hands);
    const isTwice = matter.isForOne && outcomes.every((outcome) => outcome === 'done');
    return findFaults(about, isTwice ? ['both were told yes'] : []);
  };

  const findFaults = async (about: string, known: readonly string[]): Promise<string[]> => {
    const found = tablets.map(({ database }) => JSON.stringify(database.selectArray(matter.look, [about])));
    const right = matter.right === 'the same on both' ? found[0]! : JSON.stringify(matter.right);
    const seen = found.flatMap((row, index) =>
      row === right ? [] : [`K${index + 1} has ${row}, and ${right} is right`],
    );
    const faults = [...known, ...seen];
    const notices = await Promise.all(
      tablets.map(async ({ app }) => (await app.listKeptNotices()).map(({ pesan }) => pesan)),
    );
    for (const pesan of notices.flat()) told(`notice: ${pesan}`);
    const [here, there] = notices.map((texts) => texts.join(' / '));
    if (matter.isToldOnOne && Boolean(here) !== Boolean(there)) return [];
    if (here !== there) return [`one tablet is told "${here}", the other "${there}"`, ...faults];
    if (here && faults.length === 0) return [`nothing was wrong, and still: ${here}`];
    return here && matter.isTold ? [] : faults;
  };

  const faults = await playOut({ time, tablets }, play).catch((error: unknown) => [
    `it broke off: ${String(error)}`,
  ]);
  return { name, faults, story };
}
