/*
 * Takes a text through encoding, scaling and the printer command, then reads the code back from
 * the simulated paper.
 */
import { expect, test } from 'vitest';
import { INIT, buildBitmapCommand, concatBytes } from '@/lib/escpos';
import { readPaper } from '#test/printer/paper';
import { readCode } from '#test/printer/read-code';
import { encodeQr, qrModuleScale, qrToRaster } from './qr-raster';

// `dots` is (modules + 4) times the scale: 'T-1' has 21 modules, so 25 * 12 = 300, and the longest
// text has 97, so 101 * 2 = 202.
test.each([
  { text: 'https://pusat.sorvena.example/gabung/K7#gabung=K7-9f2c41d8aa10', paper: 58, dots: 222 },
  { text: 'T-1', paper: 80, dots: 300 },
  { text: `https://pusat.sorvena.example/${'a1'.repeat(300)}`, paper: 58, dots: 202 },
] as const)('a phone reads the code on $paper mm paper', async ({ text, paper, dots }) => {
  const modules = await encodeQr(text);
  const { data, lebarBait, tinggi } = qrToRaster(modules, qrModuleScale(modules.size, paper));
  expect(tinggi).toBe(dots);
  const { documents } = readPaper(concatBytes(INIT, buildBitmapCommand(data, lebarBait, tinggi)));
  const [picture] = documents[0]!.parts;
  expect(picture?.kind === 'picture' && (await readCode(picture))).toBe(text);
});
