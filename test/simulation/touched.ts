/** An order's id, as the tablets or the server make them. */
const ID = /\b(?:[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}|p-\d+-\d+)\b/g;

/** Portions of a dish have ids that begin alike, wherever they were moved. */
const beginningOf = (id: string) => (id.startsWith('p-') ? id : id.slice(0, 8));

/** Who has had to do with which bill, by what is told of each happening. */
export class Touched {
  readonly #by = new Map<string, Set<string>>();
  /** What was named together: a bill that was divided has dishes in common with the other. */
  readonly #together = new Map<string, Set<string>>();

  /** Returns the bills, and whatever else is named. */
  note(who: string, what: string): string[] {
    const ids = what.match(ID) ?? [];
    const named = ids.map(beginningOf);
    for (const id of named) {
      this.#by.set(id, (this.#by.get(id) ?? new Set()).add(who));
      this.#together.set(id, new Set([...(this.#together.get(id) ?? []), ...named]));
    }
    return ids;
  }

  /** Whether all that belongs together was touched by more than one. */
  isShared(ids: readonly string[]): boolean {
    const related = ids.flatMap((id) => [...(this.#together.get(beginningOf(id)) ?? [])]);
    return new Set(related.flatMap((id) => [...(this.#by.get(id) ?? [])])).size > 1;
  }
}
