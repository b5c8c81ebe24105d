/** One measured thing, for whoever compares builds. */
export interface Figure {
  what: string;
  value: number;
}

/** Only a build that is compared with another has somebody to tell it to. */
export function note(what: string, value: number): void {
  process.send?.({ what, value } satisfies Figure);
}

/** What people wait for, how long, and what it should be at most. */
export function tellAnswers(what: string, taken: readonly number[], limit: number): void {
  const [half, most] = [at(taken, 0.5), at(taken, 0.95)];
  note(what, half);
  note(`${what}, 95 of 100 within`, most);
  console.info(`${what.padEnd(40)} ${ms(half)}   95 of 100 within ${ms(most)}   (goal ${limit} ms)`);
}

/** The same thing under two conditions, in one run: the machine may be busy with something else. */
export function tellRatio(
  what: string,
  now: readonly number[],
  quiet: readonly number[],
  limit: number,
): void {
  const [one, other] = [at(now, 0.5), at(quiet, 0.5)];
  note(what, one);
  note(`${what}, otherwise`, other);
  console.info(
    `${what.padEnd(40)} ${ms(one)}   otherwise ${ms(other)}   (goal ${limit} ×)   ${(one / other).toFixed(1)} ×`,
  );
}

/** Something that is counted. */
export function tellCount(what: string, value: number, unit = '', goal = ''): void {
  note(what, value);
  console.info(`${what.padEnd(40)} ${value.toFixed(0).padStart(5)}${unit}${goal && `   (goal ${goal})`}`);
}

export function at(taken: readonly number[], share: number): number {
  return taken.toSorted((a, b) => a - b)[Math.ceil(taken.length * share) - 1] ?? Number.NaN;
}

const ms = (time: number) => `${time.toFixed(time < 10 ? 1 : 0).padStart(5)} ms`;
