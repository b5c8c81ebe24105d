import { expect, test } from 'vitest';
import type { FloorRoom } from '@/services/floor/rooms';
import { drawnPlan, fittingScale, type DrawnPlan } from './plan-items';
import { labelLines, tableWords } from './plan-text';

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
    { width: 1060, height: 420 },
    [
      [30, 30, 1000, 20],
      [130, 330, 120, 60],
      [330, 70, 60, 120],
    ],
  ],
  // What was on the left is above, and what was below is on the left.
  [
    true,
    { width: 420, height: 1060 },
    [
      [370, 30, 20, 1000],
      [30, 130, 60, 120],
      [230, 330, 120, 60],
    ],
  ],
])(
  'turned: %s, everything in the room keeps its neighbours, and nothing empty lies around it',
  (isTurned, size, boxes) => {
    const plan = drawnPlan(room, () => ({ kode: 'kosong', label: '' }), isTurned);
    expect(plan).toMatchObject(size);
    expect(
      [...plan.ornaments, ...plan.tables].map(({ x, y, width, height }) => [x, y, width, height]),
    ).toEqual(boxes);
  },
);

test.each([
  ['all of it', { width: 800, height: 600 }, 1],
  ['no table larger than a plate', { width: 4000, height: 3000 }, 2],
  ['lower than its tables need, so that it scrolls down', { width: 800, height: 100 }, 0.6],
  ['as wide as the screen, however small its tables are', { width: 400, height: 100 }, 0.5],
])('the plan fits: %s', (_, box, scale) => {
  const plan = { width: 800, height: 600, tables: [{ width: 120, height: 80 }], ornaments: [] };
  expect(fittingScale(plan as unknown as DrawnPlan, box)).toBe(scale);
});

test.each([
  ['45m', ['45m']],
  ['10.00 Hendra (4)', ['10.00', 'Hendra (4)']],
  ['10.00 Dewi Lestari Ningrum (4)', ['10.00', 'Dewi Lestari…']],
  ['', []],
])('"%s" fits its table', (label, lines) => {
  expect(labelLines(label, 85, 13)).toEqual(lines);
});

test.each([
  ['4', '18.16 Sari (4)', 80, { number: ['4'], lines: ['18.16', 'Sari (4)'] }],
  // On a phone the same table is small for its letters.
  ['4', '18.16 Sari (4)', 40, { number: ['4'], lines: ['18.16'] }],
  ['4', '', 40, { number: ['4'], lines: [] }],
  ['VIP Keluarga', '', 80, { number: ['VIP', 'Keluarga'], lines: ['8 kursi'] }],
])('the words of table %s, "%s", stay inside %i', (number, label, side, words) => {
  const box = { width: side, height: side };
  const drawn = tableWords(number, { label, seats: '8 kursi' }, box, { number: 24, label: 13 });
  expect(drawn).toMatchObject(words);
  expect(drawn.number.length * drawn.size + drawn.lines.length * 13 * 1.2).toBeLessThanOrEqual(side);
});
