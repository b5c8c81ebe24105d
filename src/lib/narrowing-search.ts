/**
 * Searches a list as somebody types: each further letter looks only through what was found without it, and a letter that is
 * deleted finds that again. A longer text must never match what a shorter one doesn't; an empty one matches all.
 */
export function narrowingSearch<Row>(
  rows: readonly Row[],
  matches: (row: Row, sought: string) => boolean,
): (sought: string) => readonly Row[] {
  const found = new Map([['', rows]]);
  return (sought) => {
    let known = sought;
    while (!found.has(known)) known = known.slice(0, -1);
    const before = found.get(known)!;
    if (known === sought) return before;
    const fitting = before.filter((row) => matches(row, sought));
    // The same list as before, where all of it still fits: nothing of it is drawn anew.
    const now = fitting.length === before.length ? before : fitting;
    found.set(sought, now);
    return now;
  };
}
