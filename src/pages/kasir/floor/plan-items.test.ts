import { expect, test } from 'vitest';
import type { FloorRoom } from '@/services/floor/rooms';
import { drawnPlan } from './plan-items';
import { labelLines } from './plan-text';

const place = (pos_x: number, pos_y: number, lebar: number, tinggi: number, rotasi = 0) => ({
  id: `${pos_x}`,
  pos_x,
  pos_y,
  lebar,
  tinggi,
  rotasi,
});
const room = {
  denah_lebar: 1000,
  denah_tinggi: 400,
  ornamen: [place(0, 0, 1000, 20)],
  meja: [place(100, 300, 120, 60), place(300, 40, 120, 60, 90)],
} as unknown as FloorRoom;

test.each([
  [
    false,
    { width: 1000, height: 400 },
    [
      [0, 0, 1000, 20],
      [100, 300, 120, 60],
      [300, 40, 60, 120],
    ],
  ],
  // What was on the left is above, and what was below is on the left.
  [
    true,
    { width: 400, height: 1000 },
    [
      [380, 0, 20, 1000],
      [40, 100, 60, 120],
      [240, 300, 120, 60],
    ],
  ],
])('turned: %s, everything in the room keeps its neighbours', (isTurned, size, boxes) => {
  const plan = drawnPlan(room, () => ({ kode: 'kosong', label: '' }), isTurned);
  expect(plan).toMatchObject(size);
  expect([...plan.ornaments, ...plan.tables].map(({ x, y, width, height }) => [x, y, width, height])).toEqual(
    boxes,
  );
});

test.each([
  ['45m', ['45m']],
  ['10.00 Hendra (4)', ['10.00', 'Hendra (4)']],
  ['10.00 Dewi Lestari Ningrum (4)', ['10.00', 'Dewi Lestari…']],
  ['', []],
])('"%s" fits its table', (label, lines) => {
  expect(labelLines(label, 85, 13)).toEqual(lines);
});
