import { TABLE_STATE_STYLES, type FloorStatusCode } from '@/lib/floor/table-status';
import { TableChairs } from './TableChairs';

const TABLE = { x: 16, y: 16, width: 80, height: 64 };

/** The table as it is drawn on the plan, to be known again in its sheet and in lists. */
export function TableSign({
  number,
  seats,
  isRound,
  kode,
}: {
  number: string;
  seats: number;
  isRound: boolean;
  kode: FloorStatusCode;
}) {
  const { garis: stroke, isi: fill, putus } = TABLE_STATE_STYLES[kode];
  const look = { fill, stroke, strokeWidth: 2, strokeDasharray: putus ? '6 4' : undefined };
  return (
    <svg viewBox="0 0 112 96" className="h-24 w-28 shrink-0" aria-hidden>
      <TableChairs {...TABLE} seats={seats} isRound={isRound} colour={stroke} />
      {isRound ? (
        <ellipse cx={56} cy={48} rx={40} ry={32} {...look} />
      ) : (
        <rect {...TABLE} rx={10} {...look} />
      )}
      <text
        x={56}
        y={48}
        textAnchor="middle"
        dominantBaseline="central"
        fontSize={Math.min(30, 115 / number.length)}
        fill={stroke}
        className="font-tebal"
      >
        {number}
      </text>
    </svg>
  );
}
