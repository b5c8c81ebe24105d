import { readFile } from 'node:fs/promises';
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader';
import type { PaperPicture } from './paper';

/** Light around the code, as there is on paper. */
const EDGE = 16;

/** What a phone's camera would read from a printed picture. */
export async function readCode({ width, height, isBlack }: PaperPicture): Promise<string | undefined> {
  const [columns, rows] = [width + 2 * EDGE, height + 2 * EDGE];
  const data = new Uint8ClampedArray(columns * rows * 4).fill(255);
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) {
      if (isBlack(x, y))
        data.fill(0, ((y + EDGE) * columns + x + EDGE) * 4, ((y + EDGE) * columns + x + EDGE) * 4 + 3);
    }
  }
  const pixels = { data, width: columns, height: rows, colorSpace: 'srgb' } as ImageData;
  return codeIn(pixels);
}

/** The same for a picture file. */
export async function codeIn(picture: ImageData | Uint8Array): Promise<string | undefined> {
  const wasmBinary = await readFile('node_modules/zxing-wasm/dist/reader/zxing_reader.wasm');
  prepareZXingModule({ overrides: { wasmBinary: wasmBinary.buffer } });
  return (await readBarcodes(picture, { formats: ['QRCode'] }))[0]?.text;
}
