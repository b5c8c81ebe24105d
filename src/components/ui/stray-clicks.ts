import { hasTypedSince } from '@/lib/key-burst';
import { afterNextFrame } from './next-frame';

/** Nobody finds another button in the same place so quickly on purpose. */
const DOUBLE_TAP_MS = 300;
/** Until then nobody has seen what a tap has done, and another one means the same again. */
const SEEN_MS = 1500;
/** So late some tap a second time, to be sure that a sale is paid or kept. */
const LATE_TAP_MS = 600;
const SAME_PLACE_PX = 24;

interface Touch {
  button: HTMLElement | null;
  /** What the button said then. */
  words: string;
  /** Whose buttons undo one another: the nearest `data-lawan`. */
  opposites: Element | null;
  x: number;
  y: number;
  at: number;
  /** When the next screen came of it. */
  ledOnAt?: number;
  /** What undoes it has been in sight since: whoever touches that means it. */
  isSeen?: boolean;
}

let last: Touch | null = null;
/** When it came, or began to say something else. */
const appeared = new WeakMap<Node, number>();
/** Signs that undo what is tapped beside them. */
const inSight = new WeakSet<Element>();

/**
 * Buttons make way for others while a finger is on them or about to tap a second time: a PIN's last key for
 * the menu, "LUNAS" for the change, "Generate" for "Selesai". What has appeared under the finger by then isn't
 * pressed, however long it took to come. Where it would undo the first tap, it also waits until that has been seen,
 * and the second tap is for what lay there at first: two taps on a dish are two dishes, though its minus came up.
 */
export function ignoreStrayClicks(): void {
  let before: Touch | null = null;
  const onDown = ({ target, clientX: x, clientY: y, timeStamp: at }: PointerEvent) => {
    const button = buttonAt(target);
    // Whoever types or scans in between has gone on, and may well tap in the same place: the next guest pays there, too.
    before = last && hasTypedSince(last.at) ? null : last;
    const opposites = button?.closest('[data-lawan]') ?? null;
    last = { button, words: wordsOf(button), opposites, x, y, at };
  };
  const onClick = (event: PointerEvent) => {
    const button = buttonAt(event.target);
    const isByKey = event.isTrusted && event.detail === 0;
    // A choice or a photo's button has a hidden field, which it presses after it was pressed itself.
    const isPassedOn = !event.isTrusted && !button;
    if (!last || isByKey || isPassedOn) return;
    const isGone = last.button?.isConnected === false;
    const isOther = before?.button !== button || before?.words !== wordsOf(button);
    const isUndoing = last.opposites !== null && last.opposites === before?.opposites;
    const first = isOther && isSecondTap(before, last, isUndoing) ? before : null;
    // A mouse tells itself which clicks are double.
    const isQuick = event.pointerType !== 'mouse' || event.detail > 1;
    const isDouble = first !== null && (isUndoing || first.ledOnAt !== undefined || isQuick);
    if (!isGone && !isDouble) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (!isDouble) return;
    const again = isUndoing && first.button !== button && first.button?.isConnected ? first.button : null;
    // A third tap is as blind as the second, but nobody waits longer for one that has done nothing.
    const at = isUndoing && !again ? first.at : last.at;
    last = { ...last, button: first.button, words: first.words, at, ledOnAt: first.ledOnAt };
    again?.click();
  };
  window.addEventListener('pointerdown', onDown, true);
  window.addEventListener('click', onClick, true);
  new MutationObserver(noteChanges).observe(document, {
    childList: true,
    characterData: true,
    subtree: true,
  });
}

/**
 * For steps that some tap again, slowly: nothing of the screen that has just come is pressed where the finger was. Returns
 * the end of that, for where the screen goes again.
 */
export function noteNextScreen(): () => void {
  const tap = last;
  if (tap) tap.ledOnAt = performance.now();
  return () => {
    if (tap) tap.ledOnAt = undefined;
  };
}

/**
 * For a sign that undoes what is tapped beside it, whenever that has been answered. Where it would come up under the
 * finger, it stays out of sight and reach until nobody taps there any more.
 */
export function showOnceMeant(sign: HTMLElement): (() => void) | undefined {
  const tap = last?.opposites?.contains(sign) ? last : null;
  const show = () => {
    inSight.add(sign);
    sign.style.visibility = '';
    if (tap) tap.isSeen = true;
  };
  if (!tap || inSight.has(sign) || performance.now() - tap.at > SEEN_MS) {
    show();
    return undefined;
  }
  sign.style.visibility = 'hidden';
  const timer = setTimeout(show, SEEN_MS);
  // Measured at once, it would hold up the answer to the tap.
  const cancelLook = afterNextFrame(() => !isUnder(tap, sign) && show());
  return () => {
    clearTimeout(timer);
    cancelLook();
  };
}

function isUnder({ x, y }: Touch, sign: HTMLElement): boolean {
  const { left, right, top, bottom } = sign.getBoundingClientRect();
  return Math.hypot(Math.max(left - x, 0, x - right), Math.max(top - y, 0, y - bottom)) < SAME_PLACE_PX;
}

function noteChanges(changes: readonly MutationRecord[]): void {
  const now = performance.now();
  for (const { target, addedNodes } of changes) {
    for (const node of addedNodes) appeared.set(node, now);
    const button = buttonAt(target instanceof Element ? target : target.parentElement);
    if (button) appeared.set(button, now);
  }
}

function appearedAt(node: Node | null): number {
  return node ? Math.max(appeared.get(node) ?? 0, appearedAt(node.parentNode)) : 0;
}

function buttonAt(target: EventTarget | null): HTMLElement | null {
  return target instanceof Element ? target.closest<HTMLElement>('button, a, [role=button]') : null;
}

/** Without numbers: a count or an amount may go on changing. */
function wordsOf(button: Element | null): string {
  return button?.textContent.replaceAll(/\P{L}/gu, '') ?? '';
}

function isSecondTap(first: Touch | null, second: Touch, isUndoing: boolean): first is Touch {
  if (!first?.button) return false;
  const { at, ledOnAt, isSeen } = first;
  const withinMs = ledOnAt ? LATE_TAP_MS : isUndoing && !isSeen ? SEEN_MS : DOUBLE_TAP_MS;
  const since = Math.max(ledOnAt ?? at, appearedAt(second.button));
  const isNear = Math.hypot(second.x - first.x, second.y - first.y) < SAME_PLACE_PX;
  return isNear && second.at - since <= withinMs;
}
