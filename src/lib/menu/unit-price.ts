/** What one unit costs before its options: the variant's own price, else the price level's, else the item's. */
export function unitPriceOf(
  item: { id: string; base_price: number },
  levelPrices: ReadonlyMap<string, number> | undefined,
  variant: { price: number } | null = null,
): number {
  return variant?.price ?? levelPrices?.get(item.id) ?? item.base_price;
}
