type Stop = () => void;

/** False only where the device is sure that it has no network. */
export function isOnline(): boolean {
  return globalThis.navigator?.onLine !== false;
}

export function onOnline(listener: () => void): Stop {
  return listen(window, 'online', listener);
}

/** The app is in front again. */
export function onResume(listener: () => void): Stop {
  return listen(document, 'visibilitychange', () => {
    if (document.visibilityState === 'visible') listener();
  });
}

/** The page comes to the front or leaves it. Nothing else tells that the system may throw it away. */
export function onShownOrHidden(listener: () => void): Stop {
  return listen(document, 'visibilitychange', listener);
}

export interface BackButton {
  /** A desktop browser has a back button of its own, which the app leaves alone. */
  tersedia: boolean;
  onPress: (listener: (press: { canGoBack: boolean }) => void) => Stop;
  leaveApp: () => void;
}

export const backButton: BackButton = {
  tersedia: false,
  onPress: () => () => undefined,
  leaveApp: () => undefined,
};

function listen(target: EventTarget, event: string, listener: () => void): Stop {
  target.addEventListener(event, listener);
  return () => target.removeEventListener(event, listener);
}
