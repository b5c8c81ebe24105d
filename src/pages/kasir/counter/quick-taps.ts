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
  let press: { button: HTMLElement; x: number; y: number; since: number } | null = null;
  let movedAt = -Infinity;
  const listening = new AbortController();
  const on = <Name extends keyof HTMLElementEventMap>(
    name: Name,
    react: (event: HTMLElementEventMap[Name]) => void,
    passive = true,
  ) => list.addEventListener(name, react, { passive, signal: listening.signal });

  on('scroll', ({ timeStamp }) => {
    movedAt = timeStamp;
    press = null;
  });
  on('touchstart', ({ touches, target, timeStamp }) => {
    const button = (target as Element).closest('button');
    const [finger] = touches;
    const isTap = touches.length === 1 && finger && button && timeStamp - movedAt > STILL_MS;
    press = isTap ? { button, x: finger.clientX, y: finger.clientY, since: timeStamp } : null;
  });
  on('touchmove', ({ touches: [finger] }) => {
    if (!press || !finger) return;
    if (Math.hypot(finger.clientX - press.x, finger.clientY - press.y) > MOVE_PX) press = null;
  });
  on('touchcancel', () => (press = null));
  const lift = (event: TouchEvent) => {
    const tap = press;
    press = null;
    if (!tap || !event.cancelable || event.timeStamp - tap.since > HOLD_MS) return;
    if (isOutOfReach(tap.button)) return;
    event.preventDefault();
    if (isTextEntryFocused()) (document.activeElement as HTMLElement).blur();
    tap.button.click();
  };
  on('touchend', lift, false);
  return () => listening.abort();
}

/** Much can happen to a button while the finger is on it. */
function isOutOfReach(button: HTMLElement): boolean {
  return !button.isConnected || button.closest('[inert]') !== null || isSomethingAsked();
}
