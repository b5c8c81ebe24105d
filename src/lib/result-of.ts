/** Goes through all steps of a long work, for whoever only wants what comes of it. */
export async function resultOf<Result>(steps: AsyncGenerator<unknown, Result>): Promise<Result> {
  for (;;) {
    const { value, done } = await steps.next();
    if (done) return value;
  }
}
