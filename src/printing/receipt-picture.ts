/*
 * Draws the text line by line in a fixed-width font, which keeps the receipt's columns aligned,
 * and returns a PNG.
 */
import { RECEIPT_COLUMNS } from './receipt-lines';

const RECEIPT_IMAGE_FONT_PX = 22;
const RECEIPT_IMAGE_LINE_HEIGHT = 30;
const RECEIPT_IMAGE_MARGIN = 40;

/** The receipt's text as a picture, which guests can keep. */
export async function renderReceiptImage(text: string): Promise<Blob> {
  const lines = text.replace(/\n+$/, '').split('\n');
  const canvas = document.createElement('canvas');
  const surface = canvas.getContext('2d');
  if (!surface) throw new Error('Perangkat ini tidak bisa menggambar struk.');
  const font = `${RECEIPT_IMAGE_FONT_PX}px monospace`;
  // Needed before `measureText`, whose result depends on the font.
  surface.font = font;
  // A short text still gets the 32 columns of 58 mm paper, and a longer line widens the picture
  // instead of being cut off.
  const columns = Math.max(RECEIPT_COLUMNS[58], ...lines.map(({ length }) => length));
  canvas.width = Math.ceil(columns * surface.measureText('M').width + 2 * RECEIPT_IMAGE_MARGIN);
  // Ten lines give 2 * 40 + 10 * 30 = 380 pixels.
  canvas.height = 2 * RECEIPT_IMAGE_MARGIN + lines.length * RECEIPT_IMAGE_LINE_HEIGHT;
  surface.fillStyle = '#ffffff';
  surface.fillRect(0, 0, canvas.width, canvas.height);
  // A new size has made the canvas forget its font.
  Object.assign(surface, { font, fillStyle: '#111111', textBaseline: 'top' });
  for (const [index, line] of lines.entries()) {
    surface.fillText(line, RECEIPT_IMAGE_MARGIN, RECEIPT_IMAGE_MARGIN + index * RECEIPT_IMAGE_LINE_HEIGHT);
  }
  // `toBlob` reports a failure as null, not as an error.
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'));
  if (!picture) throw new Error('Gambar struk gagal disimpan di perangkat.');
  return picture;
}
