import { startTransition, useEffect, useState } from 'react';
import { create } from 'zustand';

/** What stands in the search field. Outside the counter's own state, so that a key draws nothing but the field. */
export const useMenuSearch = create<{ typed: string }>()(() => ({ typed: '' }));

export function searchMenu(typed: string): void {
  useMenuSearch.setState({ typed });
}

/** The same for the menu, which follows as soon as it can and never holds up the next key. */
export function useFollowedSearch(): string {
  const [followed, setFollowed] = useState(() => useMenuSearch.getState().typed);
  useEffect(() => {
    const follow = () => startTransition(() => setFollowed(useMenuSearch.getState().typed));
    // The menu may have been out of sight while the field was emptied.
    follow();
    return useMenuSearch.subscribe(follow);
  }, []);
  return followed;
}
