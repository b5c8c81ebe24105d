import { AsyncLocalStorage } from 'node:async_hooks';
import { createSequences } from '@/lib/one-at-a-time';
import { standIn } from './stand-in';

type Message = (event: { data: unknown }) => void;

/** Node has no workers of the browser's kind: here each one lives in the test's own thread. */
class WorkerInThisThread {
  onmessage: Message | null = null;
  onerror: ((event: { message: string }) => void) | null = null;
  readonly #loaded: Promise<Message>;

  constructor(url: URL) {
    this.#loaded = load(url.pathname);
    // As browsers do: whoever has asked would wait for ever.
    this.#loaded.catch((error: unknown) => this.onerror?.({ message: String(error) }));
  }

  postMessage(data: unknown): void {
    this.#loaded.then(
      (answer) => answering.run(this, () => answer({ data })),
      () => undefined,
    );
  }

  terminate(): void {
    this.onmessage = null;
    this.onerror = null;
  }
}

const loaded = new Map<string, Message>();
const inSequence = createSequences();
/** All of them answer through the one `postMessage`, and may take turns. */
const answering = new AsyncLocalStorage<WorkerInThisThread>();

/** One at a time: each file puts its own `onmessage` in the place of the one before. */
function load(path: string): Promise<Message> {
  return inSequence(['load'], async () => {
    if (!loaded.has(path)) {
      await import(/* @vite-ignore */ path);
      loaded.set(path, (globalThis as unknown as { onmessage: Message }).onmessage);
    }
    return loaded.get(path)!;
  });
}

standIn('Worker', WorkerInThisThread);
standIn('postMessage', (reply: unknown) => answering.getStore()?.onmessage?.({ data: reply }));
