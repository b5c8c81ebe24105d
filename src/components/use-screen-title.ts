import { useLocation } from 'react-router';
import { screenAt, titleOf } from '@/lib/shell/screens';
import { useScreenFacts } from './use-screen-facts';

/** How the screen that is open now is called; empty where none stands in the list. */
export function useScreenTitle(): string {
  const screen = screenAt(useLocation().pathname);
  const facts = useScreenFacts();
  return screen ? titleOf(screen, facts) : '';
}
