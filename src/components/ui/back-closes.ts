import { useEffect, useEffectEvent } from 'react';

/** Chromium's, from 126 on. */
declare const CloseWatcher: (new () => EventTarget & { destroy: () => void }) | undefined;

/** Whether the browser tells of the back button before it goes back. */
export const isBackForetold = typeof CloseWatcher !== 'undefined';

/** What lies above the screen, the newest last. */
const layers: { close: () => void; coversAll: boolean }[] = [];
let watcher: { destroy: () => void } | null = null;

/**
 * On an Android device the back button closes what lies on top. Without this it leaves the screen below, and takes
 * along whatever was typed. Elsewhere only the Escape key would ask for it, which closes layers already.
 */
export function useBackCloses(
  close: () => unknown,
  isOnTop = true,
  /** Whatever opens later lies below it, too. */
  coversAll = false,
): void {
  const onBack = useEffectEvent(close);
  useEffect(() => {
    if (!isOnTop || !/Android/.test(navigator.userAgent)) return;
    const layer = { close: () => void onBack(), coversAll };
    layers.push(layer);
    if (isBackForetold) watcher ??= watch();
    return () => {
      layers.splice(layers.indexOf(layer), 1);
      if (layers.length > 0) return;
      watcher?.destroy();
      watcher = null;
      window.removeEventListener('keydown', keepKey, true);
    };
  }, [isOnTop, coversAll]);
}

/** For browsers that have already gone back when one hears of it. */
export const isLayerLeft = () => !isBackForetold && layers.length > 0;

/** The layer stays open where something is asked first, or has to end. */
export function closeTopLayer(): void {
  (layers.find(({ coversAll }) => coversAll) ?? layers.at(-1))?.close();
}

/** One for all layers: the browser hands a press that follows another without a touch to several at once. */
function watch() {
  const next = new CloseWatcher!();
  next.addEventListener('cancel', (event) => {
    event.preventDefault();
    closeTopLayer();
  });
  // Such a press ends the watcher itself, whatever the layer says: the next one would leave the screen.
  next.addEventListener('close', () => (watcher = watch()));
  window.addEventListener('keydown', keepKey, true);
  return next;
}

function keepKey(event: KeyboardEvent): void {
  if (event.key === 'Escape') event.preventDefault();
}
