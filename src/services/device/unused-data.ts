/**
 * Browsers on iPhones and iPads delete what a page has stored once nobody has opened it for seven days of their use. An
 * app started by its icon keeps its data, and has data of its own. Only these browsers tell which of both it is.
 */
export function isUnusedDataDeleted(): boolean {
  return (navigator as { standalone?: boolean }).standalone === false;
}
