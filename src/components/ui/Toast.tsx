import { useEffect } from 'react';
import { create } from 'zustand';
import { afterNextFrame } from './next-frame';

const SHOWN_MS = 3500;

interface Toast {
  id: number;
  text: string;
  failed: boolean;
}

const useToast = create<{ toast: Toast | null }>()(() => ({ toast: null }));
let timer: ReturnType<typeof setTimeout> | undefined;
let cancelChange: (() => void) | undefined;
let lastId = 0;

/** Says in passing what has just happened. The newest replaces the one before. */
export function showToast(text: string, { failed = false, ms = SHOWN_MS } = {}): void {
  clearTimeout(timer);
  lastId += 1;
  change({ id: lastId, text, failed });
  timer = setTimeout(hide, ms);
}

export function ToastHost() {
  const toast = useToast((state) => state.toast);
  // Whoever touches the next thing has gone on, and that touch must reach what lies below.
  useEffect(() => {
    if (!toast) return;
    document.addEventListener('click', hide, true);
    return () => document.removeEventListener('click', hide, true);
  }, [toast]);
  return (
    <div
      aria-live="polite"
      className="pointer-events-none fixed inset-x-4 bottom-[calc(var(--bilah-owner)+16px)] z-110 flex justify-center"
    >
      {toast && (
        <p
          key={toast.id}
          ref={keepOffButtons}
          className={`max-w-160 rounded-lembar px-5 py-3 text-center text-balance text-label font-tegas shadow-melayang ${toast.failed ? 'bg-bahaya text-pada-bahaya' : 'bg-tinta text-kertas'}`}
        >
          {toast.text}
        </p>
      )}
    </div>
  );
}

/** Rises above a foot with buttons, so that their words can be read. */
function keepOffButtons(toast: HTMLElement | null): void {
  const place = toast?.getBoundingClientRect();
  if (!toast || !place) return;
  for (const foot of document.querySelectorAll('footer')) {
    const { top, bottom, left, right } = foot.getBoundingClientRect();
    const isInTheWay = top < place.bottom && bottom > place.top && left < place.right && right > place.left;
    if (isInTheWay) toast.style.translate = `0 ${top - place.bottom - 8}px`;
  }
}

function hide(): void {
  change(null);
}

/** After what the touch changes itself, and once for the old text's end and the new one's beginning. */
function change(toast: Toast | null): void {
  cancelChange?.();
  cancelChange = afterNextFrame(() => useToast.setState({ toast }));
}
