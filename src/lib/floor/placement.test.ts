/*
 * Checks where tables land on a room's plan, when they count as too close, and how the plan grows.
 */
import { expect, test } from 'vitest';
import { autoPlaceItems, itemsOverlap, planHeight, rotatedFootprint, type PlanItem } from './placement';

const CANVAS = { width: 1000, height: 640 };
const table = (x: number | null = null, y: number | null = null): PlanItem => ({
  x,
  y,
  lebar: 80,
  tinggi: 80,
  rotasi: 0,
});
const spots = (items: readonly PlanItem[], canvas = CANVAS) =>
  autoPlaceItems(items, canvas).map(({ x, y }) => [x, y]);

test('tables without a place get the next free one on the grid, around those that have theirs', () => {
  expect(spots([table(), table()])).toEqual([
    [40, 40],
    [140, 40],
  ]);
  // The table at 130 blocks x = 40, since 40 + 80 + 20 is more than 130. It ends at 210, with the
  // gap 230, and the next grid step is 240. The wide one fits only from x = 40, so it goes below
  // them all.
  expect(spots([table(), table(130, 30), table(), { ...table(), lebar: 900 }])).toEqual([
    [240, 40],
    [130, 30],
    [340, 40],
    [40, 140],
  ]);
});

test('a full room grows downwards', () => {
  const canvas = { width: 200, height: 200 };
  const placed = autoPlaceItems([table(), table()], canvas);
  // No second spot fits within 200, so it goes 40 below the lowest edge, 120.
  expect(placed.map(({ x, y }) => [x, y])).toEqual([
    [40, 40],
    [40, 160],
  ]);
  expect(planHeight(placed, canvas.height)).toBe(280);
  expect(planHeight(placed, 640)).toBe(640);
});

test('a quarter turn exchanges the sides, and things may stand as close as the gap', () => {
  const item = { ...table(), lebar: 120, tinggi: 60 };
  const turned = [0, 45, 90, 270].map((rotasi) => rotatedFootprint({ ...item, rotasi }).width);
  // Only 90 and 270 exchange the sides; 45 counts as unturned.
  expect(turned).toEqual([120, 120, 60, 60]);
  const at = (x: number) => ({ ...table(), x, y: 0 });
  // 0 + 80 + 20 is exactly 100, and touching the gap is still allowed.
  expect([itemsOverlap(at(0), at(100), 20), itemsOverlap(at(0), at(99), 20)]).toEqual([false, true]);
});
