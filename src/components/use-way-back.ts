import { useLocation } from 'react-router';
import { activeNavItemId, bottomBarItems } from '@/lib/shell/bottom-bar';
import { pathOf } from '@/lib/shell/screens';
import { useScreenFacts } from './use-screen-facts';

/** One came from the menus to every screen that the bottom bar doesn't hold, and goes back there. */
export function useWayBack(): string | undefined {
  const facts = useScreenFacts();
  const { pathname } = useLocation();
  if (!facts) return undefined;
  const items = bottomBarItems({ menu: facts.menu, arena: facts.layarMeja });
  return activeNavItemId(pathname, items) ? undefined : pathOf('allMenus');
}
