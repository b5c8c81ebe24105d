import readerUrl from 'zxing-wasm/reader/zxing_reader.wasm?url';

export type QrReader = (pixels: ImageData) => Promise<string | undefined>;

/** Reads the text of the one QR code in a picture; light codes on dark ground take it longer. */
export async function loadQrReader({ tryInvert }: { tryInvert: boolean }): Promise<QrReader> {
  const { prepareZXingModule, readBarcodes } = await import('zxing-wasm/reader');
  // Left to itself it would fetch its program from the internet.
  prepareZXingModule({ overrides: { locateFile: () => readerUrl } });
  return async (pixels) => {
    const [code] = await readBarcodes(pixels, { formats: ['QRCode'], tryInvert, maxNumberOfSymbols: 1 });
    return code?.text;
  };
}
