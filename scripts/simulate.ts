import { spawn } from 'node:child_process';
import { availableParallelism } from 'node:os';
import { openPromotedShop, playPromotedBill } from '#test/promoted-bill';
import type { Counter } from '#test/sale';
import { playCheckout } from '#test/simulation/checkouts/slow-payment';
import { playDepositEvening } from '#test/simulation/deposit-evening';
import { playHall } from '#test/simulation/hall-evening';
import { playMatter } from '#test/simulation/pairs/matter-pair';
import { playChain, playPair, playTrio } from '#test/simulation/pairs/pair';
import { playGuestEvening } from '#test/simulation/phones/evening';
import { prepareStage, simulate } from '#test/simulation/simulation';
import { prepareUpgrade, sourcesOf } from '#test/simulation/versions';
import { FOR_SHORT_LIVES } from './short-lives';

const PART = 'SIMULATED_PART';
const HALL_EVENINGS = 20;

/**
 * What is played: days of several tablets, or two tablets that change one bill, or another matter, at nearly the same
 * moment (in chains, they go on changing it; in trios, there are three), or evenings with deposits, or with guests who
 * pay from their phones, or who take their time to pay, or bills with random promotions.
 */
const KINDS = {
  days: { name: 'Day', play: simulate },
  pairs: { name: 'Pair', play: playPair },
  chains: { name: 'Chain', play: playChain },
  trios: { name: 'Trio', play: playTrio },
  matters: { name: 'Matter', play: playMatter },
  evenings: { name: 'Evening', play: playDepositEvening },
  guests: { name: 'Evening', play: playGuestEvening },
  checkouts: { name: 'Checkout', play: playCheckout },
  promotions: { name: 'Bill', play: playPromotions },
};
type Kind = keyof typeof KINDS;
const isKind = (word: string | undefined): word is Kind => word !== undefined && word in KINDS;

/**
 * npm run simulate -- [pairs | chains | trios | matters | evenings | guests | checkouts | promotions] [how many] [the number of the first]
 * Without a number it takes days that nobody has seen. One alone is told with its whole story. With `from COMMIT` behind
 * it, some tablets have that version of the app until they are started again.
 */
export default async function main(): Promise<void> {
  const args = process.argv.slice(2);
  const [, older] = args.includes('from') ? args.splice(args.indexOf('from')) : [];
  // Once for all parts.
  if (older) sourcesOf(older);
  const kind = isKind(args[0]) ? args[0] : 'days';
  const [count = 200, first = Math.floor(Math.random() * 1e6) * 1000] = args
    .filter((word) => word !== kind)
    .map(Number);
  if (process.env[PART] || count === 1) return simulateHere({ kind, count, first, older });
  const parts = Math.min(availableParallelism(), Math.ceil(count / 10));
  const share = Math.ceil(count / parts);
  const began = performance.now();
  const codes = await Promise.all(
    Array.from({ length: parts }, (_, part) => {
      const from = first + part * share;
      return simulateBeside({ kind, count: Math.min(share, first + count - from), first: from, older });
    }),
  );
  const seconds = Math.round((performance.now() - began) / 1000);
  console.info(`${count} ${kind} from ${first} in ${seconds} s`);
  if (codes.some((code) => code !== 0)) process.exitCode = 1;
}

let shop: Promise<Counter> | undefined;

/** One counter is enough for it. */
async function playPromotions(_stage: unknown, seed: number) {
  return playPromotedBill(await (shop ??= openPromotedShop()), seed);
}

interface Choice {
  kind: Kind;
  count: number;
  first: number;
  older: string | undefined;
}

const wordsOf = ({ kind, count, first, older }: Choice) => [
  kind,
  String(count),
  String(first),
  ...(older ? ['from', older] : []),
];

function simulateBeside(choice: Choice): Promise<number | null> {
  const args = [...FOR_SHORT_LIVES, 'scripts/run.mjs', 'scripts/simulate.ts', ...wordsOf(choice)];
  const child = spawn(process.execPath, args, { stdio: 'inherit', env: { ...process.env, [PART]: '1' } });
  return new Promise((resolve) => child.on('exit', resolve));
}

interface Played {
  /** What it is about, where not all are about the same. */
  name?: string;
  faults: string[];
  story: string[];
}

async function simulateHere(choice: Choice): Promise<void> {
  const { kind, count, first, older } = choice;
  // Refusals belong to the day, and where they were thrown takes long to tell.
  if (count > 1) Error.stackTraceLimit = 0;
  const stage = await (older ? prepareUpgrade(older) : prepareStage());
  for (let seed = first; seed < first + count; seed += 1) {
    const { name, play: playKind } = KINDS[kind];
    // Some days end in a hall where people play.
    const parts = kind === 'days' && seed % HALL_EVENINGS === 0 ? [playKind, playHall] : [playKind];
    for (const play of parts) {
      const { name: about = '', faults, story } = (await play(stage, seed)) as Played;
      if (count === 1) console.info(story.join('\n'));
      if (faults.length === 0) continue;
      const what =
        `${name} ${seed} (npm run simulate -- ${wordsOf({ ...choice, count: 1, first: seed }).join(' ')}): ${about}`.trimEnd();
      console.error([what, ...faults].join('\n  '));
      process.exitCode = 1;
    }
  }
}
