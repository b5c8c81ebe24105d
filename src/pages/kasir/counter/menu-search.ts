import { create } from 'zustand';

/**
 * What stands in the search field, and what the menu shows of it. Outside the counter's own state, so that a key draws
 * nothing but these two.
 */
export const useMenuSearch = create<{ typed: string; sought: string }>()(() => ({ typed: '', sought: '' }));

/** The letter and what it finds are drawn together, which takes less time than one after the other. */
export function typeMenuSearch(typed: string): void {
  useMenuSearch.setState({ typed, sought: typed });
}

/** The menu follows in the next frame: a scanned code has mostly gone again by then, and costs no drawing. */
export function setMenuSearch(typed: string): void {
  useMenuSearch.setState({ typed });
  requestAnimationFrame(() => useMenuSearch.setState((now) => ({ sought: now.typed })));
}
