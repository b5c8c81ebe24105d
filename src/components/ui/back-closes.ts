import { useEffect, useEffectEvent } from 'react';

/** Chromium's, from 126 on. */
declare const CloseWatcher: (new () => EventTarget & { destroy: () => void }) | undefined;

/**
 * On an Android device the back button closes what lies on top. Without this it leaves the screen below, and takes
 * along whatever was typed. Elsewhere only the Escape key would ask for it, which closes layers already.
 */
export function useBackCloses(close: () => unknown, isOnTop = true): void {
  const onBack = useEffectEvent(close);
  useEffect(() => {
    if (!isOnTop || !/Android/.test(navigator.userAgent) || typeof CloseWatcher === 'undefined') return;
    const watcher = new CloseWatcher();
    // It stays open where something is asked first, or has to end.
    watcher.addEventListener('cancel', (event) => {
      event.preventDefault();
      onBack();
    });
    const keepKey = (event: KeyboardEvent) => {
      if (event.key === 'Escape') event.preventDefault();
    };
    window.addEventListener('keydown', keepKey, true);
    return () => {
      window.removeEventListener('keydown', keepKey, true);
      watcher.destroy();
    };
  }, [isOnTop]);
}
