import { isSomethingAsked } from '@/lib/shell/counter-layout';
import { isTextEntryFocused } from '@/lib/text-entry';
import { HOLD_MS, MOVE_PX } from './use-long-press';

/** A list that moved this shortly ago is still in motion: the touch stops it and means nothing more. */
const STILL_MS = 150;

/**
 * Presses the buttons of a scrolling list as soon as the finger leaves them. The browser would first play
 * a mouse that comes, presses and goes, which takes a slow tablet as long as the sale's own work. All that
 * isn't a plain tap stays with the browser.
 */
export function quickTaps(list: HTMLElement | null): (() => void) | undefined {
  if (!list) return;
  /** By finger: fast hands touch the next dish before they leave the last. */
  const presses = new Map<number, { button: HTMLElement; x: number; y: number; since: number }>();
  let movedAt = -Infinity;
  const listening = new AbortController();
  const on = <Name extends keyof HTMLElementEventMap>(
    name: Name,
    react: (event: HTMLElementEventMap[Name]) => void,
    passive = true,
  ) => list.addEventListener(name, react, { passive, signal: listening.signal });

  on('scroll', ({ timeStamp }) => {
    movedAt = timeStamp;
    presses.clear();
  });
  on('touchstart', ({ changedTouches, timeStamp }) => {
    if (timeStamp - movedAt <= STILL_MS) return;
    for (const { identifier, target, clientX: x, clientY: y } of changedTouches) {
      const button = (target as Element).closest('button');
      if (button) presses.set(identifier, { button, x, y, since: timeStamp });
    }
  });
  on('touchmove', ({ changedTouches }) => {
    for (const { identifier, clientX, clientY } of changedTouches) {
      const press = presses.get(identifier);
      if (press && Math.hypot(clientX - press.x, clientY - press.y) > MOVE_PX) presses.delete(identifier);
    }
  });
  on('touchcancel', () => presses.clear());
  const lift = (event: TouchEvent) => {
    for (const { identifier } of event.changedTouches) {
      const tap = presses.get(identifier);
      presses.delete(identifier);
      if (!tap || !event.cancelable || event.timeStamp - tap.since > HOLD_MS) continue;
      if (isOutOfReach(tap.button)) continue;
      event.preventDefault();
      if (isTextEntryFocused()) (document.activeElement as HTMLElement).blur();
      tap.button.click();
    }
  };
  on('touchend', lift, false);
  return () => listening.abort();
}

/** Much can happen to a button while the finger is on it. */
function isOutOfReach(button: HTMLElement): boolean {
  return !button.isConnected || button.closest('[inert]') !== null || isSomethingAsked();
}
