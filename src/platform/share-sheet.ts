export interface SheetRequest {
  title: string;
  text: string;
  /** The file's address, as `files.address` gives it. */
  url: string;
  /** Above the list of apps. */
  dialogTitle: string;
}

/** Hands a file that lies on the device to another app. Only the native shell can. */
export interface ShareSheet {
  tersedia: boolean;
  open: (request: SheetRequest) => Promise<void>;
}

export let shareSheet: ShareSheet = { tersedia: false, open: () => Promise.resolve() };

/** The native shell brings its own; so do the tests. */
export function setShareSheet(replacement: ShareSheet): void {
  shareSheet = replacement;
}
