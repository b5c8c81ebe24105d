import { useLayoutEffect, useRef, useState, type PointerEvent, type RefObject } from 'react';

export const MAX_PLAN_ZOOM = 4;
const ZOOM_STEP = 1.4;

interface Point {
  x: number;
  y: number;
}

interface Pinch {
  distance: number;
  /** Between both fingers, when they came. */
  from: Point;
  to: Point;
  zoom: number;
}

/** The plan's zoom, by buttons and by two fingers. What is under the fingers, or in the middle, stays there. */
export function usePlanZoom(box: RefObject<HTMLElement | null>, plan: RefObject<SVGSVGElement | null>) {
  const [zoom, setZoom] = useState(1);
  const touches = useRef(new Map<number, Point>());
  const pinched = useRef<Pinch | null>(null);
  const held = useRef<{ part: Point; at: Point } | null>(null);

  /** What lies at one place of the window comes to lie at another. */
  const change = (next: number, from: Point, to: Point = from) => {
    const { left, top, width, height } = plan.current!.getBoundingClientRect();
    held.current = { part: { x: (from.x - left) / width, y: (from.y - top) / height }, at: to };
    setZoom(next);
  };
  useLayoutEffect(() => {
    if (!held.current) return;
    const { part, at } = held.current;
    held.current = null;
    const { left, top, width, height } = plan.current!.getBoundingClientRect();
    box.current!.scrollBy(left + part.x * width - at.x, top + part.y * height - at.y);
  }, [zoom, box, plan]);

  const release = ({ pointerId }: PointerEvent) => {
    touches.current.delete(pointerId);
    const pinch = pinched.current;
    if (!pinch || touches.current.size >= 2) return;
    pinched.current = null;
    rest(plan.current!);
    const { from, to } = pinch;
    if (pinch.zoom === zoom) box.current!.scrollBy(from.x - to.x, from.y - to.y);
    else change(pinch.zoom, from, to);
  };
  const changeByButton = (next: number) => change(limited(next), middleOf(box.current!));
  return {
    zoom,
    zoomIn: () => changeByButton(zoom * ZOOM_STEP),
    zoomOut: () => changeByButton(zoom / ZOOM_STEP),
    fit: () => changeByButton(1),
    pinch: {
      onPointerDown: (event: PointerEvent) => {
        if (event.pointerType !== 'touch') return;
        touches.current.set(event.pointerId, pointOf(event));
        if (touches.current.size !== 2) return;
        const from = between(touches.current);
        pinched.current = { distance: spread(touches.current), from, to: from, zoom };
      },
      onPointerMove: (event: PointerEvent) => {
        if (!touches.current.has(event.pointerId)) return;
        touches.current.set(event.pointerId, pointOf(event));
        const pinch = pinched.current;
        if (!pinch || pinch.distance === 0) return;
        pinch.zoom = limited((zoom * spread(touches.current)) / pinch.distance);
        pinch.to = between(touches.current);
        stretch(plan.current!, pinch, pinch.zoom / zoom);
      },
      onPointerUp: release,
      onPointerCancel: release,
    },
  };
}

/** While fingers move, only its picture is stretched: laying a room out anew takes a slow tablet longer than a frame. */
function stretch(plan: SVGSVGElement, { from, to }: Pinch, growth: number): void {
  if (plan.style.transform === '') {
    const { left, top } = plan.getBoundingClientRect();
    plan.style.transformOrigin = `${from.x - left}px ${from.y - top}px`;
  }
  plan.style.transform = `translate(${to.x - from.x}px, ${to.y - from.y}px) scale(${growth})`;
}

function rest(plan: SVGSVGElement): void {
  plan.style.transform = '';
}

const limited = (zoom: number) => Math.round(Math.min(MAX_PLAN_ZOOM, Math.max(1, zoom)) * 100) / 100;

const pointOf = ({ clientX: x, clientY: y }: PointerEvent): Point => ({ x, y });

function middleOf(box: HTMLElement): Point {
  const { left, top, width, height } = box.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}

function between(touches: ReadonlyMap<number, Point>): Point {
  const [a, b] = [...touches.values()] as [Point, Point];
  return { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 };
}

function spread(touches: ReadonlyMap<number, Point>): number {
  const [a, b] = [...touches.values()] as [Point, Point];
  return Math.hypot(a.x - b.x, a.y - b.y);
}
