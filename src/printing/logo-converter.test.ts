/*
 * Checks which logo colours still leave black dots once a picture has been turned into pure black
 * and white for the printer.
 */
import { expect, test } from 'vitest';
import { isAlmostBlank, pixelsToBitmapCommand } from './logo-converter';

// Only dots darker than a brightness of 128 print: gold has about 172 and light green 199, dark
// green 59.
test.each([
  ['gold', [212, 175, 55], true],
  ['light green', [144, 238, 144], true],
  ['dark green', [0, 100, 0], false],
])('a logo in %s on white prints blank: %o', (_, [red, green, blue], isBlank) => {
  const [width, height] = [64, 64];
  const data = new Uint8ClampedArray(width * height * 4).fill(255);
  for (let dot = 0; dot < width * 16; dot += 1) data.set([red!, green!, blue!, 255], dot * 4);
  expect(isAlmostBlank(pixelsToBitmapCommand({ data, width, height }))).toBe(isBlank);
});
