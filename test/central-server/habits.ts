import { seededRandom } from '#test/random';

/**
 * Nobody knows which of these the real server does, so tablets have to get along with both. Tests meet the first way,
 * unless they ask for another. Simulated tablets meet one server after another.
 */
const WAYS = {
  /** One record that it can't store, and nothing of the whole batch is taken in: 400. */
  refusesWholeBatches: [false, true],
  /** What it says about an order holds for all that belongs to it, as for a reservation's dishes. */
  answersForOrdersOnly: [false, true],
  /** Refuses a row with a column that it doesn't have. Otherwise it takes in the rest. */
  refusesUnknownColumns: [true, false],
  /** How it calls a copy of a bill that comes too late. */
  lateBillsAre: ['basi', 'conflict'],
  /** Rows say when they have come here, in whole seconds. Otherwise, when somebody has changed them. */
  stampsRows: [false, true],
  /** Of a bill of which only the order has changed, that comes alone. */
  sendsOrdersAlone: [true, false],
  /** Rows from so long before the cursor come once more. */
  repeatedMinutes: [0, 10],
  /** Lines of a bill that a tablet has known and no longer sends. */
  keepsLeftOutLines: [false, true],
  /** Sales of a dish have to wait until the owner has let it in. */
  sellsOnlyItsDishes: [false, true],
  /** Dishes' photos come in one list. Otherwise once more, under the name of their table. */
  sendsPhotosOnce: [true, false],
  /** Where it has nothing to say: JSON, or nothing at all. */
  emptySuccess: [null, 200, 204],
  /** To whoever wants money back that was never taken from a member's balance. */
  nothingToGiveBack: [404, 409, 422],
  /** For some answers to a pull. */
  thinksForSeconds: [0, 20],
  /** A paid copy of a bill counts, also when somebody has changed it later. Otherwise people have to settle it. */
  moneyWins: [true, false],
  /** Dishes that come to a bill which is paid already get one of their own. Otherwise they stay where they are. */
  billsLateDishes: [true, false],
  /** Where tablets have 1 and 0. */
  saysTrueAndFalse: [false, true],
  /** "25000.00" */
  writesAmountsAsText: [false, true],
  writesTimes: ['as sent', 'with its zone', 'without zone', 'to the microsecond'],
  /** As the moment at which they begin: in UTC, or in Jakarta. */
  writesDays: ['alone', 'as midnight', 'as its own midnight'],
  /** Instead of nothing. */
  leavesTextsEmpty: [false, true],
  /** The times of its own that it writes down have parts of a millisecond, rather than whole seconds. */
  stampsExactly: [false, true],
  /** A bill that was called off or joined to another isn't opened again, unless somebody has paid it. */
  keepsEndedBills: [false, true],
} as const satisfies Record<string, readonly [unknown, ...unknown[]]>;

type Ways = typeof WAYS;
export type Habits = { -readonly [Name in keyof Ways]: Ways[Name][number] };

export function usualHabits(): Habits {
  return choose(() => 0);
}

/** The same number gives the same server; `SERVER_HABITS='{"stampsRows":true}'` one that differs only in that. */
export function drawHabits(seed: number): Habits {
  const { SERVER_HABITS: named } = process.env;
  if (named) return { ...usualHabits(), ...(JSON.parse(named) as Partial<Habits>) };
  const random = seededRandom(seed + 1);
  // Neighbours still resemble each other in the first ones.
  for (let draw = 0; draw < 3; draw += 1) random(1);
  return choose(random);
}

function choose(random: (below: number) => number): Habits {
  const chosen = Object.entries(WAYS).map(([name, ways]) => [name, ways[random(ways.length)]]);
  return Object.fromEntries(chosen) as Habits;
}
