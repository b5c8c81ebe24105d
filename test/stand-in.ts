/**
 * Stands in for what Node lacks. Test files share their process and load this once, so it must outlive whatever a single
 * test undoes, such as all stubs at once.
 */
export function standIn(name: string, value: unknown): void {
  Object.defineProperty(globalThis, name, { value, configurable: true, writable: true });
}
