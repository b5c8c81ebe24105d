import type { SecretAnswer, SecretCall } from './secret.worker';

const COST = 8;
/** Enough that comparing one PIN with ten accounts takes three rounds. */
const WORKERS = Math.min(4, Math.max(1, (globalThis.navigator?.hardwareConcurrency ?? 2) - 1));

/** The stored form of a password, PIN or security answer. Blanks around it don't count. */
export function hashSecret(text: string): Promise<string> {
  const secret = text.trim();
  return besideScreen({ operation: 'hash', text: secret, cost: COST }, async () =>
    (await import('bcryptjs')).hash(secret, COST),
  );
}

/** Whether the text is the stored one. An empty text never is, whatever was stored. */
export async function verifySecret(text: string, stored: string | null | undefined): Promise<boolean> {
  const secret = text.trim();
  const expected = stored?.trim();
  if (!secret || !expected) return false;
  try {
    const call = { operation: 'compare', text: secret, hash: expected } as const;
    return await besideScreen(call, async () => (await import('bcryptjs')).compare(secret, expected));
  } catch {
    return false;
  }
}

interface HashingWorker {
  worker: Worker;
  waiting: Map<
    number,
    { resolve: (value: never) => void; reject: (error: Error) => void; doHere: () => void }
  >;
}

const pool: (HashingWorker | undefined)[] = [];
let calls = 0;

/** Hashing takes long enough to swallow taps, so it runs beside the screen. Node has no such worker. */
function besideScreen<Result>(call: SecretCall, here: () => Promise<Result>): Promise<Result> {
  if (typeof Worker === 'undefined') return here();
  calls += 1;
  const id = calls;
  const slot = id % WORKERS;
  const hashing = (pool[slot] ??= startWorker(slot));
  return new Promise((resolve, reject) => {
    hashing.waiting.set(id, { resolve, reject, doHere: () => resolve(here()) });
    hashing.worker.postMessage({ ...call, id });
  });
}

function startWorker(slot: number): HashingWorker {
  const worker = new Worker(new URL('./secret.worker.ts', import.meta.url), { type: 'module' });
  const waiting: HashingWorker['waiting'] = new Map();
  worker.onmessage = ({ data }: MessageEvent<SecretAnswer>) => {
    const caller = waiting.get(data.id);
    waiting.delete(data.id);
    if ('result' in data) caller?.resolve(data.result as never);
    else caller?.reject(new Error('Pemeriksaan sandi gagal.'));
  };
  // A worker that can't start must not keep people out: slower is better than never.
  worker.onerror = () => {
    pool[slot] = undefined;
    for (const [id, caller] of waiting) {
      waiting.delete(id);
      caller.doHere();
    }
  };
  return { worker, waiting };
}
