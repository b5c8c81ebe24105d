/*
 * Draws one table as a button within the SVG, from back to front: a see-through area that catches
 * near misses, the chairs, the outline, the words and the ribbon of a later booking. Places and
 * sizes are in plan units, and readableSize uses the scale to choose font sizes in them. Words and
 * Ribbon both rely on ribbonHeight, so the text leaves free what the ribbon covers. FloorTable is
 * memoised, which helps only while the caller passes the same onTap.
 */
import { memo } from 'react';
import { TABLE_STATE_STYLES, tableStateTexts, type FloorStatusCode } from '@/lib/floor/table-status';
import type { Box } from './plan-items';
import { readableSize, tableWords } from './plan-text';
import { TableChairs } from './TableChairs';

/** A finger may miss the table by this much. */
const TAP_REACH = 14;
const SMALL = 60;
const RIBBON = { width: 44, height: 18 };
/**
 * The ribbon grows with its text: if readableSize gives 22 instead of 11, it is 36 high instead of
 * 18.
 */
const ribbonHeight = (scale: number) => RIBBON.height * (readableSize(11, scale) / 11);

interface FloorTableProps extends Box {
  id: string;
  number: string;
  seats: number;
  isRound: boolean;
  kode: FloorStatusCode;
  label: string;
  ribbon?: string;
  /** Pixels of one plan unit. */
  scale: number;
  onTap: (tableId: string) => void;
}

/** A table with its chairs, in the colour of what is going on there. */
export const FloorTable = memo(function FloorTable(table: FloorTableProps) {
  const { id, number, seats, isRound, kode, label, ribbon, x, y, width, height, scale, onTap } = table;
  const { garis: stroke, isi: fill, putus: isDashed } = TABLE_STATE_STYLES[kode];
  const outline = { fill, stroke, strokeWidth: 3, strokeDasharray: isDashed ? '7 5' : undefined };
  // Colour and dashes say nothing to a screen reader, so the state is put into words here.
  const spoken = [`Meja ${number}`, ...tableStateTexts({ kode, label, pita: ribbon }), `${seats} kursi`];
  return (
    <g
      role="button"
      tabIndex={0}
      aria-label={spoken.join(', ')}
      className="cursor-pointer"
      onClick={() => onTap(id)}
      onKeyDown={(event) => {
        if (event.key !== 'Enter' && event.key !== ' ') return;
        // Keeps the space bar from scrolling the plan. An SVG group has no key handling of its
        // own, so Enter and space are answered here.
        event.preventDefault();
        onTap(id);
      }}
    >
      <rect
        x={x - TAP_REACH}
        y={y - TAP_REACH}
        width={width + 2 * TAP_REACH}
        height={height + 2 * TAP_REACH}
        fill="transparent"
      />
      <TableChairs {...{ x, y, width, height, seats, isRound }} colour={stroke} />
      {isRound ? (
        <ellipse cx={x + width / 2} cy={y + height / 2} rx={width / 2} ry={height / 2} {...outline} />
      ) : (
        <rect {...{ x, y, width, height }} rx={10} {...outline} />
      )}
      <Words {...table} colour={stroke} />
      {ribbon && <Ribbon x={x + width} y={y} time={ribbon} scale={scale} />}
    </g>
  );
});

function Words({
  number,
  label,
  seats,
  isRound,
  x,
  y,
  width,
  height,
  scale,
  ribbon,
  colour,
}: FloorTableProps & { colour: string }) {
  // One short side is enough: a table of 100 by 50 is small.
  const isSmall = width < SMALL || height < SMALL;
  const size = readableSize(11, scale);
  // On a larger table the number also grows with the square root of the label's growth: a label of
  // 44 instead of 11 makes it twice as large again. The root applies only to the bracket before
  // it.
  const numberSize = readableSize(isSmall ? 15 : 20, scale) * (isSmall ? 1 : size / 11) ** 0.5;
  const centre = { x: x + width / 2, textAnchor: 'middle', fill: colour } as const;
  // The ribbon hides so much of the table.
  const hidden = ribbon ? ribbonHeight(scale) / 2 : 0;
  const middle = y + height / 2;
  // Only the number stands inside a small table; the label goes below it, lower for a round one.
  // The number must fit the height that the ribbon leaves and the width, at 0.6 of the font size
  // for each character: "12" on a table 50 wide gets at most 44 / 1.2, about 36.
  if (isSmall) {
    return (
      <g className="pointer-events-none font-tebal">
        <text
          {...centre}
          y={middle + hidden / 2}
          dominantBaseline="central"
          fontSize={Math.min(numberSize, height - hidden - 4, (width - 6) / (number.length * 0.6))}
        >
          {number}
        </text>
        {label && (
          <text {...centre} y={y + height + (isRound ? 30 : 24)} fontSize={size}>
            {label}
          </text>
        )}
      </g>
    );
  }
  const words = tableWords(
    number,
    { label, seats: `${seats} kursi` },
    // A round table is narrower where its lower lines stand.
    { width: isRound ? width * 0.72 : width - 8, height: height - 8 - hidden },
    { number: numberSize, label: size },
  );
  const lineHeight = size * 1.2;
  // The number and its lines together stand in the middle.
  const wordsHeight = words.number.length * words.size + words.lines.length * lineHeight;
  // In the middle, but never under the ribbon, whose lower edge lies at y + hidden. With y 0,
  // height 80, hidden 9 and words 60 high, the middle would give 10, so 11 is used.
  const top = Math.max(middle - wordsHeight / 2, y + hidden + 2);
  // The y of an SVG text is its baseline, so each line is set 0.85 or 0.9 of a line below its own
  // upper edge.
  const below = top + words.number.length * words.size;
  return (
    <g className="pointer-events-none font-tegas">
      {words.number.map((line, index) => (
        <text
          key={line}
          {...centre}
          y={top + (index + 0.85) * words.size}
          fontSize={words.size}
          className="font-tebal"
        >
          {line}
        </text>
      ))}
      {words.lines.map((line, index) => (
        <text key={line} {...centre} y={below + (index + 0.9) * lineHeight} fontSize={size}>
          {line}
        </text>
      ))}
    </g>
  );
}

/** The time of a later booking, at the table's upper right corner. */
function Ribbon({ x, y, time, scale }: { x: number; y: number; time: string; scale: number }) {
  const size = readableSize(11, scale);
  const [width, height] = [RIBBON.width * (size / 11), ribbonHeight(scale)];
  // `x` is the table's right edge, and the ribbon reaches 8 units beyond it: at a width of 44 it
  // begins 36 units to the left of that edge.
  const left = x + 8 - width;
  return (
    <g className="pointer-events-none">
      <rect x={left} y={y - height / 2} width={width} height={height} rx={height / 2} className="fill-info" />
      <text
        x={left + width / 2}
        y={y}
        textAnchor="middle"
        dominantBaseline="central"
        fontSize={size}
        className="fill-pada-info font-tebal"
      >
        {time}
      </text>
    </g>
  );
}
