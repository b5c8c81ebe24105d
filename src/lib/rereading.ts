/** Nobody waits longer for what is only shown. */
const LONGEST_MS = 1000;

let rereading: Promise<unknown> = Promise.resolve();

/** What the screens show is read anew after a change. */
export function tellRereading(work: Promise<unknown>): void {
  // Nothing is handed on, or each change would hold all those before it.
  rereading = Promise.allSettled([rereading, work]).then(() => undefined);
}

/** Resolves once the screens show what was stored: until then a form would show what stood there before. */
export async function untilReread(): Promise<void> {
  await Promise.race([rereading, new Promise((resolve) => setTimeout(resolve, LONGEST_MS))]);
}
