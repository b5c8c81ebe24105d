import { useSyncExternalStore } from 'react';
import type { HallNow } from '@/lib/arena/unit-card';

/** What holds for all units until the server is asked again. */
export interface Hall extends Omit<HallNow, 'now'> {
  /** How far the server's clock is ahead of the tablet's, in ms. */
  ahead: number;
}

const SECOND_MS = 1000;
/** So many texts are drawn anew in one frame: those of forty games at once would cost a slow tablet three. */
const TEXTS_A_FRAME = 40;
const watchers = new Set<() => void>();
let second = 0;
let timer: ReturnType<typeof setInterval> | undefined;

/**
 * What a clock of the hall shows. Only who asks is drawn anew, and only in the second that changes it; while nobody
 * sees the screen, all stand still.
 */
export function useHallClock<Value extends string | number | boolean | null>(
  hall: Hall,
  valueAt: (now: HallNow) => Value,
): Value {
  return useSyncExternalStore(watch, () => valueAt(hallAt(hall, watchers.size > 0 ? second : thisSecond())));
}

/** Writes a text anew in every second that changes it, past React: forty clocks must not keep a tablet busy. */
export function followHallClock(place: Node, hall: Hall, textAt: (now: HallNow) => string): () => void {
  const write = () => {
    const text = textAt(hallAt(hall, second));
    if (place.textContent !== text) place.textContent = text;
  };
  const stop = watch(write);
  write();
  return stop;
}

function hallAt({ ahead, ...hall }: Hall, now: number): HallNow {
  return { ...hall, now: now + ahead };
}

function watch(watcher: () => void): () => void {
  if (watchers.size === 0) {
    document.addEventListener('visibilitychange', followScreen);
    followScreen();
  }
  watchers.add(watcher);
  return () => {
    watchers.delete(watcher);
    if (watchers.size > 0) return;
    document.removeEventListener('visibilitychange', followScreen);
    clearInterval(timer);
  };
}

function followScreen(): void {
  clearInterval(timer);
  if (document.hidden) return;
  tick();
  timer = setInterval(tick, SECOND_MS);
}

function tick(): void {
  second = thisSecond();
  tell([...watchers]);
}

function tell(waiting: readonly (() => void)[]): void {
  for (const watcher of waiting.slice(0, TEXTS_A_FRAME)) if (watchers.has(watcher)) watcher();
  const others = waiting.slice(TEXTS_A_FRAME);
  if (others.length > 0) requestAnimationFrame(() => tell(others));
}

function thisSecond(): number {
  return Math.floor(Date.now() / SECOND_MS) * SECOND_MS;
}
