/*
 * Draws the tables and ornaments of a room in one SVG and fits it to the box around it.
 * useInnerSize measures the box, useSteadySize holds a new size back until it may be used, and
 * fittingScale turns it into a scale; that scale times the zoom gives the drawing's width, and the
 * viewBox makes the height follow. usePlanZoom shares the refs to box and drawing, and supplies
 * the zoom buttons and the handlers for touch.
 */
import { Minus, Plus } from 'lucide-react';
import {
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  type ReactNode,
  type RefObject,
} from 'react';
import { useQuietMoment } from '@/components/use-steady-order';
import { useViewport } from '@/components/use-viewport';
import { IconButton } from '@/components/ui/IconButton';
import { FloorDecor } from './FloorDecor';
import { FloorTable } from './FloorTable';
import { fittingScale, type DrawnPlan } from './plan-items';
import { MAX_PLAN_ZOOM, usePlanZoom } from './use-plan-zoom';

/** A box lower than this can't tell how large the plan may be. */
const LEAST_BOX_HEIGHT = 80;
/**
 * For this long after opening or after a change of the viewport, a new size is taken at once.
 * Later ones wait for a quiet moment.
 */
const SETTLING_MS = 900;

/** One room seen from above. Buttons and two fingers enlarge it, one finger moves it. */
export function FloorPlanCanvas({
  plan,
  fillsWidth,
  legend,
  children,
  onTap,
}: {
  plan: DrawnPlan;
  /** It may be higher than the box, and scrolls down. */
  fillsWidth: boolean;
  legend: ReactNode;
  /** Stands beside the zoom. */
  children?: ReactNode;
  onTap: (tableId: string) => void;
}) {
  const box = useRef<HTMLDivElement>(null);
  const drawing = useRef<SVGSVGElement>(null);
  const newestTap = useRef(onTap);
  // Runs after each render, so that the unchanging `tap` below reaches the newest onTap and not
  // the one of the first render.
  useEffect(() => {
    newestTap.current = onTap;
  });
  // Always the same function: of a hundred and fifty tables only those are drawn anew that have changed.
  const tap = useCallback((tableId: string) => newestTap.current(tableId), []);
  const { width: boxWidth, height: boxHeight, ignoreBlindTap } = useSteadySize(useInnerSize(box));
  const { zoom, zoomIn, zoomOut, fit, pinch } = usePlanZoom(box, drawing);
  // Infinity means that the height sets no limit and only the width counts. A box 60 high is
  // treated like this, and so is one of exactly 80.
  const height = fillsWidth || boxHeight <= LEAST_BOX_HEIGHT ? Infinity : boxHeight;
  // Before the box has been measured its width is 0, and the scale is 1 for the time being. The
  // SVG then takes its width in percent instead.
  const scale = boxWidth > 0 ? fittingScale(plan, { width: boxWidth, height }) : 1;
  // Placed in both the header and the footer; the `lebar` classes show just one of them at a time.
  const zoomBar = (
    <div className="ml-auto flex items-center">
      <IconButton label="Perkecil denah" icon={<Minus />} disabled={zoom <= 1} onClick={zoomOut} />
      <button
        type="button"
        disabled={zoom === 1}
        onClick={fit}
        className="min-h-12 rounded-tombol px-3 text-label font-tegas enabled:active:bg-baki disabled:text-tinta-2"
      >
        Pas layar
      </button>
      <IconButton label="Perbesar denah" icon={<Plus />} disabled={zoom >= MAX_PLAN_ZOOM} onClick={zoomIn} />
    </div>
  );
  return (
    <section className="flex shrink-0 grow basis-80 flex-col overflow-hidden rounded-kartu bg-kertas">
      <header className="flex min-h-12 shrink-0 items-center border-b border-garis px-4 py-2 ceper:order-1 ceper:border-t ceper:border-b-0 lebar:py-0 lebar:pr-1">
        {legend}
        <div className="ml-auto hidden lebar:flex">{zoomBar}</div>
      </header>
      <div
        ref={box}
        {...pinch}
        onClickCapture={ignoreBlindTap}
        className="relative min-h-0 flex-1 touch-pan-x touch-pan-y overflow-auto overscroll-contain"
      >
        <svg
          ref={drawing}
          role="group"
          aria-label="Denah meja"
          viewBox={`0 0 ${plan.width} ${plan.height}`}
          className="mx-auto block will-change-transform select-none"
          style={{ width: boxWidth > 0 ? Math.floor(plan.width * scale * zoom) : `${zoom * 100}%` }}
        >
          {plan.ornaments.map((ornament) => (
            <FloorDecor key={ornament.id} {...ornament} scale={scale} />
          ))}
          {plan.tables.map(({ table, status, x, y, width, height }) => (
            <FloorTable
              key={table.id}
              id={table.id}
              number={table.table_number}
              seats={table.capacity}
              isRound={table.bentuk === 'bulat'}
              kode={status.kode}
              label={status.label}
              ribbon={status.pita}
              {...{ x, y, width, height, scale, onTap: tap }}
            />
          ))}
        </svg>
      </div>
      <footer className="flex min-h-12 shrink-0 items-center border-t border-garis ceper:order-1 lebar:hidden">
        {children}
        {zoomBar}
      </footer>
    </section>
  );
}

/** What comes up below the plan may take a part of its box: the tables stay where they are while fingers are near. */
function useSteadySize(size: { width: number; height: number }) {
  const { width, height } = useViewport();
  const view = `${width}×${height}`;
  const [held, setHeld] = useState(size);
  const [settling, setSettling] = useState({ view, isOver: false });
  // A viewport of another size starts the settling again during this render, so the plan follows
  // the turned screen at once.
  if (settling.view !== view) setSettling({ view, isOver: false });
  // `held` and `size` are compared as objects, so taking the size over makes them equal and ends
  // the extra render.
  const take = useCallback(() => setHeld(size), [size]);
  // Just opened or turned, everything is still finding its place.
  if (!settling.isOver && held !== size) take();
  // A new view clears the old timer, so the time counts from the latest change: opened at 0 and
  // turned at 600 ms, the plan settles at about 1500 ms.
  useEffect(() => {
    const timer = setTimeout(() => setSettling({ view, isOver: true }), SETTLING_MS);
    return () => clearTimeout(timer);
  }, [view]);
  // The box calls ignoreBlindTap in the capture phase, so it sees a click before the table under
  // the finger does.
  return { ...held, ignoreBlindTap: useQuietMoment(held !== size, take) };
}

function useInnerSize(box: RefObject<HTMLElement | null>) {
  const [size, setSize] = useState({ width: 0, height: 0 });
  // A layout effect runs once the ref is set, which the `!` below relies on, and before the
  // browser paints, so the plan isn't first seen at a size of 0 by 0.
  useLayoutEffect(() => {
    const element = box.current!;
    const measure = () =>
      setSize((known) => {
        // With equal numbers the known object is given back. useSteadySize compares by identity
        // and would otherwise take each measurement for a new size.
        const { clientWidth: width, clientHeight: height } = element;
        return known.width === width && known.height === height ? known : { width, height };
      });
    measure();
    // Where there is no ResizeObserver, the first measurement stays in use.
    if (typeof ResizeObserver === 'undefined') return;
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, [box]);
  return size;
}
