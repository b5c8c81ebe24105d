import { pathOf, SCREENS, type ScreenDefinition, type ScreenFacts, type ScreenId } from './screens';

/**
 * The screens to which a message sends people, in the order in which it names them. Messages come from
 * everywhere, the server included, and are fixed sentences: what they say is all that their readers have, too.
 */
export function screensNamedIn(message: string): ScreenId[] {
  const text = ` ${message.toLowerCase()}`;
  return Object.entries<ScreenDefinition>(SCREENS)
    .map(([id, { signposts = [] }]) => ({
      id: id as ScreenId,
      at: Math.min(...signposts.map((words) => text.indexOf(` ${words}`)).filter((at) => at >= 0)),
    }))
    .filter(({ at }) => at < Infinity)
    .sort((one, other) => one.at - other.at)
    .map(({ id }) => id);
}

/** Where the message sends people on that screen: to one of its tabs, if it names any. */
export function pathNamedIn(message: string, screen: ScreenId): string {
  const { tabs = {} }: ScreenDefinition = SCREENS[screen];
  const named = Object.keys(tabs).find((words) => message.toLowerCase().includes(words));
  return pathOf(screen) + (named ? `?tab=${tabs[named]}` : '');
}

/** Whether this person is let in and finds the screen in use here. */
export function mayOpen(screen: ScreenId, facts: ScreenFacts): boolean {
  const { right, menu }: ScreenDefinition = SCREENS[screen];
  if (right !== 'anybody') {
    const { roles, permission, menu: mayUse } = right;
    if (roles && !(facts.role && roles.includes(facts.role))) return false;
    if (permission && !facts.holds(permission)) return false;
    if (mayUse && !mayUse(facts.menu)) return false;
  }
  return !menu || [menu].flat().some(({ shown }) => shown(facts));
}
