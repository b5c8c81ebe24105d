/** An order's id, as the tablets or the server make them. */
const ID = /\b(?:[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}|p-\d+-\d+)\b/g;

/** Who has had to do with which bill, by what is told of each happening. */
export class Touched {
  readonly #by = new Map<string, Set<string>>();
  /** What was named together: a bill that was divided has dishes in common with the other. */
  readonly #together = new Map<string, Set<string>>();

  /** Returns the bills, and whatever else is named. */
  note(who: string, what: string): string[] {
    const ids = what.match(ID) ?? [];
    for (const id of ids) {
      this.#by.set(id, (this.#by.get(id) ?? new Set()).add(who));
      this.#together.set(id, new Set([...(this.#together.get(id) ?? []), ...ids]));
    }
    return ids;
  }

  /** Whether all that belongs together was touched by more than one. */
  isShared(ids: readonly string[]): boolean {
    const related = ids.flatMap((id) => [...(this.#together.get(id) ?? [])]);
    return new Set(related.flatMap((id) => [...(this.#by.get(id) ?? [])])).size > 1;
  }
}
