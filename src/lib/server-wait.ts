import { createListeners } from './listeners';
import { NobodyAgreed } from './people/approval';

/** Whoever waited for the server's answer has gone on to something else. They know, so this is rarely shown. */
export class GaveUpWaiting extends NobodyAgreed {
  override readonly message = 'Server belum menjawab. Coba lagi sebentar lagi.';
}

/** What somebody has begun with a tap, until it ends. */
export interface RunningTask {
  /** It only waits for the server. */
  isWaiting: () => boolean;
  /** Ends that, and no other task's: nothing follows, however late the answer is. */
  giveUp: () => void;
}

/** A payment goes on while the cashier does something else, so its waits are never taken for another task's. */
export type WaitPurpose = 'money' | 'other';

interface Task extends RunningTask {
  purpose: WaitPurpose;
}

let waits: readonly { task: Task | undefined; end: AbortController }[] = [];
const listeners = createListeners('[server] kabar tunggu gagal');
export const onPeopleWait = listeners.add;

/** In the order in which they were begun, after what no button has counted as a task. */
let running: readonly Task[] = [createTask('other')];
/** What runs in the sheet or dialog on top. */
export const latestTask = (): RunningTask => running.at(-1)!;

/** A wait belongs to the latest task of its purpose. */
export async function asTask<Result>(
  work: (task: RunningTask) => Promise<Result>,
  purpose: WaitPurpose = 'other',
): Promise<Result> {
  const task = createTask(purpose);
  running = [...running, task];
  try {
    return await work(task);
  } finally {
    running = running.filter((other) => other !== task);
  }
}

function createTask(purpose: WaitPurpose): Task {
  const own = () => waits.filter(({ task: owner }) => owner === task);
  const task: Task = {
    purpose,
    isWaiting: () => own().length > 0,
    giveUp: () => own().forEach(({ end }) => end.abort()),
  };
  return task;
}

/** Asks the server before something is done here. Whoever has tapped for it may give up waiting. */
export async function whilePeopleWait<Answer>(
  ask: (givenUp: AbortSignal) => Promise<Answer>,
  purpose: WaitPurpose = 'other',
): Promise<Answer> {
  const end = new AbortController();
  const wait = { task: running.findLast((task) => task.purpose === purpose), end };
  const givenUp = new Promise<never>((_, fail) => {
    end.signal.addEventListener('abort', () => fail(new GaveUpWaiting()));
  });
  change([...waits, wait]);
  try {
    return await Promise.race([ask(end.signal), givenUp]);
  } finally {
    change(waits.filter((other) => other !== wait));
  }
}

function change(next: typeof waits): void {
  waits = next;
  listeners.tell();
}
