export type Lane = 'counter' | 'background';

/** After somebody at the counter has used the database, more of the same tap follows within this time. */
export const counterPause = { ms: 25 };

interface Turn {
  take: () => Promise<void>;
}

/**
 * One thing at a time, people first: work of the background gets its turn only while nobody at the counter
 * needs one, not even between two steps of the same tap.
 */
export function createTurns(
  pauseAfter = counterPause,
): <T>(lane: Lane, operation: () => Promise<T>) => Promise<T> {
  const waiting: Record<Lane, Turn[]> = { counter: [], background: [] };
  let isBusy = false;
  let lastCounterTurn = Number.NEGATIVE_INFINITY;
  let pause: ReturnType<typeof setTimeout> | undefined;

  const next = async () => {
    clearTimeout(pause);
    pause = undefined;
    isBusy = true;
    for (let turn = pick(); turn; turn = pick()) await turn.take();
    isBusy = false;
  };
  const pick = (): Turn | undefined => {
    const first = waiting.counter.shift();
    if (first) return first;
    if (waiting.background.length === 0) return undefined;
    const rest = lastCounterTurn + pauseAfter.ms - performance.now();
    // A clock that has gone back would hold up the background for as long.
    if (rest <= 0 || rest > pauseAfter.ms) return waiting.background.shift();
    pause = setTimeout(() => void next(), rest);
    return undefined;
  };

  return (lane, operation) =>
    new Promise((resolve, reject) => {
      waiting[lane].push({
        take: async () => {
          // A failed operation must not stop those behind it.
          await operation().then(resolve, reject);
          if (lane === 'counter') lastCounterTurn = performance.now();
        },
      });
      if (!isBusy) void next();
    });
}
