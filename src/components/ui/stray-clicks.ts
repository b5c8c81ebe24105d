/** Nobody finds another button in the same place so quickly on purpose. */
const DOUBLE_TAP_MS = 300;
const SAME_PLACE_PX = 24;

interface Touch {
  button: Element | null;
  x: number;
  y: number;
  at: number;
}

/**
 * Buttons make way for others while a finger is on them or about to tap a second time: a PIN's last key for
 * the menu, "LUNAS" for the change. What has appeared under the finger by then isn't pressed.
 */
export function ignoreStrayClicks(): void {
  let before: Touch | null = null;
  let last: Touch | null = null;
  const onDown = ({ target, clientX: x, clientY: y, timeStamp: at }: PointerEvent) => {
    before = last;
    last = { button: buttonAt(target), x, y, at };
  };
  const onClick = (event: PointerEvent) => {
    const button = buttonAt(event.target);
    const isByKey = event.isTrusted && event.detail === 0;
    // A choice or a photo's button has a hidden field, which it presses after it was pressed itself.
    const isPassedOn = !event.isTrusted && !button;
    if (!last || isByKey || isPassedOn) return;
    const isGone = last.button?.isConnected === false;
    const first = isSecondTap(before, last) && before?.button !== button ? before : null;
    // A mouse tells itself which clicks are double.
    const isDouble = first !== null && (event.pointerType !== 'mouse' || event.detail > 1);
    if (!isGone && !isDouble) return;
    // A third tap is as blind as the second.
    if (isDouble) last.button = first.button;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener('pointerdown', onDown, true);
  window.addEventListener('click', onClick, true);
}

function buttonAt(target: EventTarget | null): Element | null {
  return target instanceof Element ? target.closest('button, a') : null;
}

function isSecondTap(first: Touch | null, second: Touch): boolean {
  if (!first?.button || second.at - first.at > DOUBLE_TAP_MS) return false;
  return Math.hypot(second.x - first.x, second.y - first.y) < SAME_PLACE_PX;
}
