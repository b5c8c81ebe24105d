import { standIn } from './stand-in';

type Message = (event: { data: unknown }) => void;

/** Node has no workers of the browser's kind: here each one lives in the test's own thread. */
class WorkerInThisThread {
  onmessage: Message | null = null;
  readonly #loaded: Promise<Message>;

  constructor(url: URL) {
    this.#loaded = import(/* @vite-ignore */ url.pathname).then(() => {
      const { onmessage } = globalThis as unknown as { onmessage: Message };
      loaded.set(url.pathname, loaded.get(url.pathname) ?? onmessage);
      return loaded.get(url.pathname)!;
    });
  }

  postMessage(data: unknown): void {
    void this.#loaded.then((answer) => {
      standIn('postMessage', (reply: unknown) => this.onmessage?.({ data: reply }));
      answer({ data });
    });
  }

  terminate(): void {
    this.onmessage = null;
  }
}

const loaded = new Map<string, Message>();

standIn('Worker', WorkerInThisThread);
