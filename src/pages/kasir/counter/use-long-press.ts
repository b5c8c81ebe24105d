import { useRef, type PointerEvent } from 'react';

export const HOLD_MS = 450;
export const MOVE_PX = 10;
const IGNORE_CLICK_MS = 50;

/** Tells a press that is held from a tap; the click that ends a held press is no tap. */
export function useLongPress(onTap: () => void, onLongPress: () => void) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const start = useRef({ x: 0, y: 0 });
  const wasHeld = useRef(false);
  const stop = () => clearTimeout(timer.current);
  const lift = () => {
    stop();
    setTimeout(() => {
      wasHeld.current = false;
    }, IGNORE_CLICK_MS);
  };
  return {
    onPointerDown: (event: PointerEvent) => {
      start.current = { x: event.clientX, y: event.clientY };
      // A mouse may have let go over the sheet that its held press opened.
      wasHeld.current = false;
      stop();
      timer.current = setTimeout(() => {
        wasHeld.current = true;
        onLongPress();
      }, HOLD_MS);
    },
    onPointerMove: (event: PointerEvent) => {
      const distance = Math.hypot(event.clientX - start.current.x, event.clientY - start.current.y);
      if (distance > MOVE_PX) stop();
    },
    onPointerUp: lift,
    onPointerCancel: lift,
    onPointerLeave: stop,
    onContextMenu: (event: { preventDefault: () => void }) => event.preventDefault(),
    onClick: () => {
      if (!wasHeld.current) onTap();
    },
  };
}
