import { useLayoutEffect, useRef, useState, type PointerEvent, type RefObject } from 'react';

export const MAX_PLAN_ZOOM = 4;
const ZOOM_STEP = 1.4;

interface Point {
  x: number;
  y: number;
}

/** The plan's zoom, by buttons and by two fingers. What is under the fingers, or in the middle, stays there. */
export function usePlanZoom(box: RefObject<HTMLElement | null>) {
  const [zoom, setZoom] = useState(1);
  const touches = useRef(new Map<number, Point>());
  const start = useRef<{ distance: number; zoom: number } | null>(null);
  const held = useRef<(Point & { left: number; top: number }) | null>(null);

  const change = (next: number, at: Point = middleOf(box.current!)) => {
    const limited = Math.round(Math.min(MAX_PLAN_ZOOM, Math.max(1, next)) * 100) / 100;
    if (limited === zoom) return;
    const { scrollLeft, scrollTop } = box.current!;
    const growth = limited / zoom;
    held.current = {
      ...at,
      left: (scrollLeft + at.x) * growth - at.x,
      top: (scrollTop + at.y) * growth - at.y,
    };
    setZoom(limited);
  };
  useLayoutEffect(() => {
    if (held.current) box.current!.scrollTo(held.current);
    held.current = null;
  }, [zoom, box]);

  const forget = ({ pointerId }: PointerEvent) => {
    touches.current.delete(pointerId);
    if (touches.current.size < 2) start.current = null;
  };
  return {
    zoom,
    zoomIn: () => change(zoom * ZOOM_STEP),
    zoomOut: () => change(zoom / ZOOM_STEP),
    fit: () => change(1),
    pinch: {
      onPointerDown: (event: PointerEvent) => {
        if (event.pointerType !== 'touch') return;
        touches.current.set(event.pointerId, pointOf(event));
        if (touches.current.size === 2) start.current = { distance: spread(touches.current), zoom };
      },
      onPointerMove: (event: PointerEvent) => {
        if (!touches.current.has(event.pointerId)) return;
        touches.current.set(event.pointerId, pointOf(event));
        const began = start.current;
        if (!began || began.distance === 0 || touches.current.size !== 2) return;
        const { left, top } = box.current!.getBoundingClientRect();
        const between = middle(touches.current);
        change((began.zoom * spread(touches.current)) / began.distance, {
          x: between.x - left,
          y: between.y - top,
        });
      },
      onPointerUp: forget,
      onPointerCancel: forget,
    },
  };
}

const pointOf = ({ clientX: x, clientY: y }: PointerEvent): Point => ({ x, y });

function middleOf({ clientWidth, clientHeight }: HTMLElement): Point {
  return { x: clientWidth / 2, y: clientHeight / 2 };
}

function middle(touches: ReadonlyMap<number, Point>): Point {
  const [a, b] = [...touches.values()] as [Point, Point];
  return { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 };
}

function spread(touches: ReadonlyMap<number, Point>): number {
  const [a, b] = [...touches.values()] as [Point, Point];
  return Math.hypot(a.x - b.x, a.y - b.y);
}
