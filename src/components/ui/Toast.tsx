import { useEffect, useLayoutEffect, useRef, type ReactNode } from 'react';
import { createPortal } from 'react-dom';
import { create } from 'zustand';
import { afterNextFrame } from './next-frame';
import { wayOn } from './WayOn';

const SHOWN_MS = 3500;
/** Whoever may want to follow it reads first, and then reaches for the button. */
const WITH_WAY_ON_MS = 8000;

interface Toast {
  id: number;
  text: string;
  failed: boolean;
  stays: boolean;
}

interface ToastState {
  toast: Toast | null;
  /** The place that was opened last stands above all others. */
  places: readonly HTMLElement[];
}

const useToast = create<ToastState>()(() => ({ toast: null, places: [] }));
let timer: ReturnType<typeof setTimeout> | undefined;
let cancelChange: (() => void) | undefined;
let lastId = 0;
/** What stands on the screen, or will in a moment. */
let latest: Toast | null = null;

/**
 * Says in passing what has just happened. The newest replaces the one before. With `stays`, only a touch on the
 * toast itself takes it away before its time.
 */
export function showToast(text: string, { failed = false, ms = SHOWN_MS, stays = false } = {}): void {
  clearTimeout(timer);
  lastId += 1;
  change({ id: lastId, text, failed, stays });
  timer = setTimeout(hide, wayOn(text) ? Math.max(ms, WITH_WAY_ON_MS) : ms);
}

/** Whether it can still be read, or will be with the next frame. */
export function isToastShown(text: string): boolean {
  return latest?.text === text;
}

/** What it says no longer holds. A newer toast stays. */
export function withdrawToast(text: string): void {
  if (isToastShown(text)) hide();
}

/** Shows the toasts of the whole app, in the place that lies on top. */
export function ToastHost() {
  const { toast, places } = useToast();
  const place = places.at(-1);
  // Whoever touches the next thing has gone on.
  useEffect(() => {
    if (!toast) return;
    const onTouch = ({ target }: MouseEvent) => {
      // What is about to take its place hasn't been read yet.
      if (toast !== latest) return;
      if (!toast.stays || place?.contains(target as Node)) hide();
    };
    document.addEventListener('click', onTouch, true);
    return () => document.removeEventListener('click', onTouch, true);
  }, [toast, place]);
  if (!toast || !place) return null;
  return createPortal(
    <div
      key={toast.id}
      data-toast
      className={`mx-auto my-2 flex w-fit max-w-[calc(100%-32px)] items-center gap-3 rounded-lembar px-5 py-2 text-center text-label font-tegas text-balance ${toast.failed ? 'bg-bahaya text-pada-bahaya' : 'bg-tinta text-kertas'}`}
    >
      <p>{toast.text}</p>
      {wayOn(toast.text, 'text-tinta -mr-3')}
    </div>,
    place,
  );
}

/**
 * Where a screen, a sheet or a dialog shows its toasts: between the list, which gives them the room, and the
 * buttons, which stay where they are. So they cover nothing that somebody reads or presses.
 */
export function ToastPlace({ children, className = '' }: { children?: ReactNode; className?: string }) {
  const place = useRef<HTMLDivElement>(null);
  const isTaken = useToast(({ toast, places }) => toast !== null && places.at(-1) === place.current);
  useLayoutEffect(() => {
    const element = place.current!;
    useToast.setState(({ places }) => ({ places: [...places, element] }));
    return () => useToast.setState(({ places }) => ({ places: places.filter((other) => other !== element) }));
  }, []);
  return (
    <div
      className={`col-span-full grid shrink-0 grid-cols-[minmax(0,1fr)] items-center *:col-start-1 *:row-start-1 ${className}`}
    >
      <div className={isTaken ? 'invisible' : ''}>{children}</div>
      <div ref={place} aria-live="polite" />
    </div>
  );
}

function hide(): void {
  clearTimeout(timer);
  change(null);
}

/** After what the touch changes itself, and once for the old text's end and the new one's beginning. */
function change(toast: Toast | null): void {
  latest = toast;
  cancelChange?.();
  cancelChange = afterNextFrame(() => useToast.setState({ toast }));
}
