import { compare, hash } from 'bcryptjs';
import type { SecretAnswer, SecretCall } from './secret.worker';

const COST = 8;
/** Enough that comparing one PIN with ten accounts takes three rounds. */
const WORKERS = Math.min(4, Math.max(1, (globalThis.navigator?.hardwareConcurrency ?? 2) - 1));

/** The stored form of a password, PIN or security answer. Blanks around it don't count. */
export function hashSecret(text: string): Promise<string> {
  return inWorker<string>({ operation: 'hash', text: text.trim(), cost: COST }) ?? hash(text.trim(), COST);
}

/** Whether the text is the stored one. An empty text never is, whatever was stored. */
export async function verifySecret(text: string, stored: string | null | undefined): Promise<boolean> {
  const secret = text.trim();
  const expected = stored?.trim();
  if (!secret || !expected) return false;
  try {
    return await (inWorker<boolean>({ operation: 'compare', text: secret, hash: expected }) ??
      compare(secret, expected));
  } catch {
    return false;
  }
}

interface HashingWorker {
  worker: Worker;
  waiting: Map<number, { resolve: (value: never) => void; reject: (error: Error) => void }>;
}

const pool: HashingWorker[] = [];
let calls = 0;

/** Hashing takes long enough to swallow taps, so it runs beside the screen. Node has no such worker. */
function inWorker<Result>(call: SecretCall): Promise<Result> | undefined {
  if (typeof Worker === 'undefined') return undefined;
  calls += 1;
  const id = calls;
  const hashing = (pool[id % WORKERS] ??= startWorker());
  return new Promise((resolve, reject) => {
    hashing.waiting.set(id, { resolve, reject });
    hashing.worker.postMessage({ ...call, id });
  });
}

function startWorker(): HashingWorker {
  const worker = new Worker(new URL('./secret.worker.ts', import.meta.url), { type: 'module' });
  const waiting: HashingWorker['waiting'] = new Map();
  worker.onmessage = ({ data }: MessageEvent<SecretAnswer>) => {
    const caller = waiting.get(data.id);
    waiting.delete(data.id);
    if ('result' in data) caller?.resolve(data.result as never);
    else caller?.reject(new Error('Pemeriksaan sandi gagal.'));
  };
  return { worker, waiting };
}
