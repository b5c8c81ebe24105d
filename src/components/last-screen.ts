import type { ReactNode } from 'react';
import { create } from 'zustand';

/** What stands in the place of the whole app until it starts anew: not even the browser's Back leads out of it. */
export const useLastScreen = create<{ screen: ReactNode }>()(() => ({ screen: null }));

export function showLastScreen(screen: ReactNode): void {
  useLastScreen.setState({ screen });
}
