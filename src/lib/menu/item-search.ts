import { skuKey } from './product-code';

export interface SearchableItem {
  name: string;
  sku?: string | null;
  merek?: string | null;
  rak?: string | null;
}

export function matchesMenuSearch(item: SearchableItem, typed: string): boolean {
  const text = typed.trim().toLowerCase();
  const isIn = (part: string | null | undefined) => part?.toLowerCase().includes(text) ?? false;
  return isIn(item.name) || isIn(item.sku?.trim()) || isIn(item.merek);
}

/** Brand and shelf, for shops that sell goods. */
export function itemBrandShelfText({ merek, rak }: SearchableItem): string {
  return [merek?.trim(), rak?.trim() && `Rak ${rak.trim()}`].filter(Boolean).join(' · ');
}

/** The one item with this product code; a code that two items share finds none. */
export function findMenuItemByCode<Item extends SearchableItem>(
  items: readonly Item[],
  typed: string,
): Item | null {
  const code = skuKey(typed);
  const matches = code ? items.filter((item) => item.sku && skuKey(item.sku) === code) : [];
  return matches.length === 1 ? (matches[0] ?? null) : null;
}
