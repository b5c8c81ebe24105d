export interface PrintWindow {
  /** Prints the page once its pictures are there. */
  print: (page: string) => Promise<void>;
}

/** A window of its own for something to print. Null where the device gives none, and when no tap has just asked. */
export function openPrintWindow(): PrintWindow | null {
  const opened = window.open('', '_blank');
  if (!opened) return null;
  return {
    async print(page) {
      opened.document.write(page);
      opened.document.close();
      await Promise.all([...opened.document.images].map((image) => image.decode()));
      opened.print();
    },
  };
}
