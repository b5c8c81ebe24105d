import { buildBitmapCommand, readBitmapCommand } from '@/lib/escpos';
import { files } from '@/platform/files';
import type { PaperWidth } from './receipt-lines';

/** The whole width of the paper. */
const LOGO_DOTS_PER_WIDTH = { 58: 384, 80: 576 } as const satisfies Record<PaperWidth, number>;
/** Higher than this, a logo would be most of the paper. */
const MOST_HEIGHTS_OF_WIDTH = 3;
const BASE64_SLICE = 8192;
/** Of fewer dots than this share, nobody would see more than dirt on blank paper. */
const LEAST_BLACK = 0.002;

/** Keeps the logo as the printer takes it, ready for every receipt, and returns the path. */
export async function saveLogoToFilesystem(
  picture: Blob | string,
  outletId: string,
  widthMm: PaperWidth,
): Promise<string> {
  const bytes = await convertLogoToEscposBitmap(picture, widthMm);
  let text = '';
  for (let start = 0; start < bytes.length; start += BASE64_SLICE) {
    text += String.fromCharCode(...bytes.subarray(start, start + BASE64_SLICE));
  }
  return files.write('app', `logos/logo_bitmap_${outletId}_${widthMm}.bin`, btoa(text));
}

/** The picture, a file or its base64 text, in black and white at the paper's full width. */
export async function convertLogoToEscposBitmap(
  picture: Blob | string,
  widthMm: PaperWidth,
): Promise<Uint8Array> {
  const image = await decodePicture(picture);
  const width = LOGO_DOTS_PER_WIDTH[widthMm];
  const height = Math.max(1, Math.round((width * image.height) / image.width));
  if (height > width * MOST_HEIGHTS_OF_WIDTH) {
    throw new Error('Logo terlalu tinggi untuk kertas struk. Potong gambarnya lalu coba lagi.');
  }
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const surface = canvas.getContext('2d', { willReadFrequently: true });
  if (!surface) throw new Error('Perangkat ini tidak bisa mengolah gambar.');
  // What is transparent stays paper.
  surface.fillStyle = '#ffffff';
  surface.fillRect(0, 0, width, height);
  surface.imageSmoothingQuality = 'high';
  surface.drawImage(image, 0, 0, width, height);
  const command = pixelsToBitmapCommand(surface.getImageData(0, 0, width, height));
  if (isAlmostBlank(command)) {
    throw new Error('Warna logo terlalu muda: di kertas struk tidak akan terlihat. Pilih logo yang gelap.');
  }
  return command;
}

/** The dots that a stored logo prints, to be shown on a screen. */
export function bitmapCommandToPicture(command: Uint8Array): string {
  const { widthBytes, height, raster } = readBitmapCommand(command);
  const canvas = Object.assign(document.createElement('canvas'), { width: widthBytes * 8, height });
  const surface = canvas.getContext('2d');
  if (!surface) throw new Error('Perangkat ini tidak bisa mengolah gambar.');
  const picture = surface.createImageData(canvas.width, height);
  for (let dot = 0; dot < canvas.width * height; dot += 1) {
    const shade = raster[dot >> 3]! & (128 >> (dot & 7)) ? 0 : 255;
    picture.data.set([shade, shade, shade, 255], dot * 4);
  }
  surface.putImageData(picture, 0, 0);
  return canvas.toDataURL('image/png');
}

export function isAlmostBlank(command: Uint8Array): boolean {
  const { raster } = readBitmapCommand(command);
  let black = 0;
  for (const byte of raster) for (let bits = byte; bits > 0; bits &= bits - 1) black += 1;
  return black < raster.length * 8 * LEAST_BLACK;
}

export function pixelsToBitmapCommand({
  data,
  width,
  height,
}: Pick<ImageData, 'data' | 'width' | 'height'>): Uint8Array {
  const widthBytes = Math.ceil(width / 8);
  const raster = new Uint8Array(widthBytes * height);
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) {
      const at = (y * width + x) * 4;
      const brightness = 0.299 * data[at]! + 0.587 * data[at + 1]! + 0.114 * data[at + 2]!;
      if (brightness < 128) raster[y * widthBytes + (x >> 3)]! |= 128 >> (x & 7);
    }
  }
  return buildBitmapCommand(raster, widthBytes, height);
}

async function decodePicture(picture: Blob | string): Promise<ImageBitmap> {
  try {
    return await createImageBitmap(typeof picture === 'string' ? fromBase64(picture) : picture);
  } catch (error) {
    throw new Error('Gambar tidak bisa dibaca. Pilih berkas PNG atau JPG lain.', { cause: error });
  }
}

/** Also of a data address. */
function fromBase64(text: string): Blob {
  const letters = atob(text.slice(text.indexOf(',') + 1));
  return new Blob([Uint8Array.from(letters, (letter) => letter.charCodeAt(0))], { type: 'image/png' });
}
