/** What the last Chrome for Windows 7 and 8 lacks, so that everything else can count on it. */
const lists = {
  toReversed<Item>(this: Item[]): Item[] {
    return [...this].reverse();
  },
  toSorted<Item>(this: Item[], order?: (a: Item, b: Item) => number): Item[] {
    return [...this].sort(order);
  },
  toSpliced<Item>(this: Item[], ...change: [start: number, count: number, ...items: Item[]]): Item[] {
    const copy = [...this];
    copy.splice(...change);
    return copy;
  },
  with<Item>(this: Item[], place: number, item: Item): Item[] {
    const copy = [...this];
    copy[place < 0 ? copy.length + place : place] = item;
    return copy;
  },
};

for (const [name, value] of Object.entries(lists)) {
  if (name in Array.prototype) continue;
  // Like the browser's own: nobody finds them who goes through a list's properties.
  Object.defineProperty(Array.prototype, name, { value, configurable: true, writable: true });
}

if (!('canParse' in URL)) {
  Object.assign(URL, {
    canParse(address: string, base?: string): boolean {
      try {
        return Boolean(new URL(address, base));
      } catch {
        return false;
      }
    },
  });
}
