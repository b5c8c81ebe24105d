/** An order's id, as the tablets or the server make them. */
const ID = /\b(?:[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}|p-\d+-\d+)\b/g;

/** Who has had to do with which bill, by what is told of each happening. */
export class Touched {
  readonly #by = new Map<string, Set<string>>();

  /** Returns the bills, and whatever else is named. */
  note(who: string, what: string): string[] {
    const ids = what.match(ID) ?? [];
    for (const id of ids) this.#by.set(id, (this.#by.get(id) ?? new Set()).add(who));
    return ids;
  }

  /** Whether all that belongs together was touched by more than one. */
  isShared(ids: readonly string[]): boolean {
    return new Set(ids.flatMap((id) => [...(this.#by.get(id) ?? [])])).size > 1;
  }
}
