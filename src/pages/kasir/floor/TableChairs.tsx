import type { Box } from './plan-items';

const DEPTH = 10;
const GAP = 4;
const LENGTH = 24;

/** The seats around a table: on its two longer sides, and at the heads of a round one. */
export function TableChairs({
  x,
  y,
  width,
  height,
  seats,
  isRound,
  colour,
}: Box & { seats: number; isRound: boolean; colour: string }) {
  const isUpright = isRound ? width <= height : width < height;
  const side = isUpright ? height : width;
  const [first, second] = [Math.ceil(seats / 2), Math.floor(seats / 2)];
  const row = (count: number, offset: number) => {
    const room = side / Math.max(1, count);
    const length = Math.min(LENGTH, room * 0.7);
    return Array.from({ length: count }, (_, index) => {
      const along = room * (index + 0.5) - length / 2;
      const box = isUpright
        ? { x: x + offset, y: y + along, width: DEPTH, height: length }
        : { x: x + along, y: y + offset, width: length, height: DEPTH };
      return <rect key={`${offset} ${index}`} {...box} rx={DEPTH / 2} fill={colour} />;
    });
  };
  return (
    <g fillOpacity={0.4}>
      {row(first, -GAP - DEPTH)}
      {row(second, (isUpright ? width : height) + GAP)}
    </g>
  );
}
