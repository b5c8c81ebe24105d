export interface SheetRequest {
  title: string;
  text: string;
  /** The file's address, as `files.address` gives it. Without one, only the text is handed over. */
  url?: string;
  /** Above the list of apps. */
  dialogTitle: string;
}

/** Hands a text or a file that lies on the device to another app. Only the native shell can. */
export interface ShareSheet {
  tersedia: boolean;
  open: (request: SheetRequest) => Promise<void>;
}

export let shareSheet: ShareSheet = { tersedia: false, open: () => Promise.resolve() };

/** The native shell brings its own; so do the tests. */
export function setShareSheet(replacement: ShareSheet): void {
  shareSheet = replacement;
}

/** False where the person has closed the sheet. */
export async function openShareSheet(request: SheetRequest): Promise<boolean> {
  try {
    await shareSheet.open(request);
    return true;
  } catch (error) {
    if (/cancel/i.test(String(error))) return false;
    throw error;
  }
}
