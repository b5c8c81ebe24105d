import { createListeners } from './listeners';
import { NobodyAgreed } from './people/approval';

/** Whoever waited for the server's answer has gone on to something else. They know, so this is rarely shown. */
export class GaveUpWaiting extends NobodyAgreed {
  override readonly message = 'Server belum menjawab. Coba lagi sebentar lagi.';
}

let waits: readonly AbortController[] = [];
const listeners = createListeners('[server] kabar tunggu gagal');

/**
 * Asks the server before something is done here. Whoever has tapped for it may give up waiting: then it fails at once,
 * so that nothing follows, however late the answer is.
 */
export async function whilePeopleWait<Answer>(
  ask: (givenUp: AbortSignal) => Promise<Answer>,
): Promise<Answer> {
  const wait = new AbortController();
  const givenUp = new Promise<never>((_, fail) => {
    wait.signal.addEventListener('abort', () => fail(new GaveUpWaiting()));
  });
  change([...waits, wait]);
  try {
    return await Promise.race([ask(wait.signal), givenUp]);
  } finally {
    change(waits.filter((other) => other !== wait));
  }
}

export const doPeopleWait = () => waits.length > 0;
export const onPeopleWait = listeners.add;

export function giveUpWaiting(): void {
  for (const wait of waits) wait.abort();
}

function change(next: readonly AbortController[]): void {
  waits = next;
  listeners.tell();
}
