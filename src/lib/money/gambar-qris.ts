import { loadQrReader } from '@/lib/web/qr-reader';

/** Longer sides in pixels: a sharp picture reads best when large, a noisy one when small. */
export const QR_DECODE_SIZES = [1600, 1000, 640] as const;
const DRAWN_WIDTH = 280;

/** The text of the QR code in a picture, null when there is none to be read. */
export async function decodeQrFromImage(source: string): Promise<string | null> {
  try {
    const image = new Image();
    image.src = source;
    await image.decode();
    const read = await loadQrReader({ tryInvert: true });
    for (const pixels of pixelsAtEachSize(image)) {
      const text = await read(pixels);
      if (text) return text;
    }
    return null;
  } catch (error) {
    console.warn('QR di gambar tidak bisa dibaca:', error);
    return null;
  }
}

/** A picture of a QR code that stays sharp on every screen, as the address of an image. */
export async function drawQr(text: string): Promise<string> {
  const { toString } = await import('qrcode');
  const svg = await toString(text, {
    type: 'svg',
    width: DRAWN_WIDTH,
    margin: 2,
    errorCorrectionLevel: 'M',
    color: { dark: '#000000', light: '#ffffff' },
  });
  return `data:image/svg+xml,${encodeURIComponent(svg)}`;
}

function* pixelsAtEachSize(image: HTMLImageElement): Generator<ImageData> {
  const { naturalWidth, naturalHeight } = image;
  const longer = Math.max(naturalWidth, naturalHeight);
  const scales = new Set(QR_DECODE_SIZES.map((size) => Math.min(1, size / longer)));
  for (const scale of longer > 0 ? scales : []) {
    const canvas = document.createElement('canvas');
    canvas.width = Math.max(1, Math.round(naturalWidth * scale));
    canvas.height = Math.max(1, Math.round(naturalHeight * scale));
    const surface = canvas.getContext('2d', { willReadFrequently: true });
    if (!surface) return;
    surface.drawImage(image, 0, 0, canvas.width, canvas.height);
    yield surface.getImageData(0, 0, canvas.width, canvas.height);
  }
}
