interface Event {
  at: number;
  /** Of two events at the same moment, the one that was planned first happens first. */
  order: number;
  happen: () => void;
}

/** One clock for everybody. It stands still while somebody works, and jumps to the next event. */
export class VirtualTime {
  now: number;
  #planned: Event[] = [];
  #order = 0;

  constructor(start: number) {
    this.now = start;
  }

  /** Returns the way to call it off. */
  after(ms: number, happen: () => void): () => void {
    this.#order += 1;
    const event = { at: this.now + Math.max(0, ms), order: this.#order, happen };
    const isLater = (other: Event) => other.at > event.at;
    const place = this.#planned.findIndex(isLater);
    this.#planned.splice(place < 0 ? this.#planned.length : place, 0, event);
    return () => {
      const index = this.#planned.indexOf(event);
      if (index >= 0) this.#planned.splice(index, 1);
    };
  }

  wait(ms: number): Promise<void> {
    return new Promise((resolve) => this.after(ms, resolve));
  }

  /** Lets the world go on until the work is done. */
  async play<T>(work: Promise<T>): Promise<T> {
    let isDone = false;
    const end = () => {
      isDone = true;
    };
    work.then(end, end);
    for (;;) {
      // Every promise that can go on by itself does so first.
      await new Promise((resolve) => setImmediate(resolve));
      if (isDone) return work;
      const event = this.#planned.shift();
      if (!event) throw new Error('Everybody waits, and nothing will ever happen.');
      this.now = event.at;
      event.happen();
    }
  }
}
