/** A page of the web, shown in front of the app. */
export interface BrowserWindow {
  close: () => Promise<void>;
  /** Runs a script in the page. */
  run: (script: string) => Promise<void>;
}

export interface BrowserEvents {
  onLoaded: (url: string) => void;
  /** What the page posts to the app, as it came. */
  onMessage: (message: unknown) => void;
  /** A link that no web page answers, such as one to WhatsApp. */
  onOtherScheme: (url: string) => void;
  onClosed: () => void;
}

export interface InAppBrowser {
  tersedia: boolean;
  /**
   * Without address bar, zoom or buttons but the one that closes it; the device's back button goes back within
   * the page. It begins without cache and cookies.
   */
  open: (url: string, closeLabel: string, events: BrowserEvents) => Promise<BrowserWindow>;
  /** Opens an address of another app. */
  openOutside: (url: string) => Promise<void>;
}

const noWindow: BrowserWindow = { close: async () => undefined, run: async () => undefined };

export let inAppBrowser: InAppBrowser = {
  tersedia: false,
  open: async () => noWindow,
  openOutside: async () => undefined,
};

/** The native shell brings its own; so do the tests. */
export function setInAppBrowser(replacement: InAppBrowser): void {
  inAppBrowser = replacement;
}

/** A window of a desktop browser, beside the app, which it can't reach back into. */
export interface OutsideWindow {
  /** False when somebody has closed it meanwhile. */
  leadTo: (url: string) => boolean;
  close: () => void;
}

/** Only right after a tap does a browser open one: empty at first, for an address that is still to come. */
export function openOutsideWindow(waitingText: string): OutsideWindow | null {
  const opened = window.open('', '_blank');
  if (!opened) return null;
  opened.opener = null;
  opened.document.title = waitingText;
  opened.document.body.textContent = waitingText;
  return {
    leadTo(url) {
      if (opened.closed) return false;
      opened.location.replace(url);
      return true;
    },
    close: () => opened.close(),
  };
}
