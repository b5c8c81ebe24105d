/** What people wait for, how long, and what it should be at most. */
export function tellAnswers(what: string, taken: readonly number[], limit: number): void {
  const often = `95 of 100 within ${ms(at(taken, 0.95))}`;
  console.info(`${what.padEnd(40)} ${ms(at(taken, 0.5))}   ${often}   (goal ${limit} ms)`);
}

/** The same thing under two conditions, in one run: the machine may be busy with something else. */
export function tellRatio(
  what: string,
  now: readonly number[],
  quiet: readonly number[],
  limit: number,
): void {
  const [one, other] = [at(now, 0.5), at(quiet, 0.5)];
  console.info(
    `${what.padEnd(40)} ${ms(one)}   otherwise ${ms(other)}   (goal ${limit} ×)   ${(one / other).toFixed(1)} ×`,
  );
}

export function at(taken: readonly number[], share: number): number {
  return taken.toSorted((a, b) => a - b)[Math.ceil(taken.length * share) - 1]!;
}

const ms = (time: number) => `${time.toFixed(time < 10 ? 1 : 0).padStart(5)} ms`;
