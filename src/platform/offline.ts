import { onOnline } from './lifecycle';

const SCRIPT = `${import.meta.env.BASE_URL}service-worker.js`;
/** Until files that a poor line has lost are asked for again. Each further pause is twice as long. */
const FIRST_PAUSE_MS = 5_000;
const LONGEST_PAUSE_MS = 5 * 60_000;

let isTouched = false;
/** Each further try would take the room that the next sales need. */
let isFull = false;
/** Only while something may be missing. */
let nextTry: ReturnType<typeof setTimeout> | undefined;

/**
 * Lets the browser keep all of the app's files, so that the next start and screens not opened yet need
 * no network. A native shell brings the files along.
 */
export async function keepAppOffline(): Promise<void> {
  if (!import.meta.env.PROD || !('serviceWorker' in navigator)) return;
  for (const touch of ['pointerdown', 'keydown']) {
    addEventListener(touch, () => (isTouched = true), { capture: true, once: true });
  }
  navigator.serviceWorker.addEventListener('message', () => (isFull = true));
  onOnline(() => nextTry !== undefined && void keep(FIRST_PAUSE_MS));
  await keep(FIRST_PAUSE_MS, true);
}

/** What has come stays. After the pause, or as soon as there is a network again, the rest is asked for. */
async function keep(pause: number, isStart = false): Promise<void> {
  clearTimeout(nextTry);
  nextTry = undefined;
  if (isFull) return;
  const keepLater = () => {
    clearTimeout(nextTry);
    nextTry = setTimeout(() => void keep(Math.min(pause * 2, LONGEST_PAUSE_MS)), pause);
  };
  try {
    const kept = await navigator.serviceWorker.register(SCRIPT);
    // A version that arrived while the app was in use takes over now, before anybody works.
    if (kept.waiting && !isTouched) return takeOver(kept.waiting);
    const follow = () => {
      const newcomer = kept.installing;
      if (!newcomer) return;
      newcomer.onstatechange = () => {
        newcomer.onstatechange = null;
        if (newcomer.state === 'redundant') keepLater();
        // One that arrives right after the start needn't wait for the next while nobody has touched the app.
        else if (navigator.serviceWorker.controller && !isTouched) takeOver(newcomer);
      };
    };
    kept.onupdatefound = follow;
    follow();
    if (!kept.active || kept.installing || isFull) return;
    // At each start, the browser looks for a new version by itself, but only once: what that has lost is asked for later.
    if (isStart) keepLater();
    else await kept.update();
  } catch (error) {
    console.warn('Versi terbaru belum tersimpan untuk dipakai tanpa internet.', error);
    keepLater();
  }
}

function takeOver(version: ServiceWorker): void {
  navigator.serviceWorker.addEventListener('controllerchange', () => location.reload(), { once: true });
  version.postMessage('ambil alih');
}
