/*
 * Draws one ornament of the floor plan as SVG, in plan units: a shape that depends on its kind
 * and, where there is height enough, a caption in the middle. FloorDecor is memoised, so an
 * ornament is drawn anew only when one of its props changes. Pointer events are off for the whole
 * group, so a tap goes to what lies beneath.
 */
import { memo } from 'react';
import { readableSize } from './plan-text';
import type { DrawnOrnament } from './plan-items';

const ORNAMENT_KIND_LABELS: Readonly<Record<string, string>> = {
  bar: 'Bar',
  panggung: 'Panggung',
  kasir: 'Kasir',
  pintu: 'Pintu',
  toilet: 'Toilet',
  dapur: 'Dapur',
  tanaman: 'Tanaman',
  dinding: 'Dinding',
  jendela: 'Jendela',
  tangga: 'Tangga',
  label: 'Tulisan',
};

/** Ornaments that tell by their shape what they are. */
const WORDLESS = ['dinding', 'tanaman', 'jendela'];
/**
 * Compared with the ornament's height in plan units, not in pixels.
 */
const LEAST_CAPTION_HEIGHT = 18;
/**
 * The angles of a plant's leaves, from 0 to 315 degrees. Those that 90 divides get one colour and
 * those between them the other, so the two alternate.
 */
const LEAVES = Array.from({ length: 8 }, (_, index) => index * 45);

/** What stands in the room besides its tables. It can't be tapped. */
export const FloorDecor = memo(function FloorDecor({
  kind,
  label,
  x,
  y,
  width,
  height,
  scale,
}: DrawnOrnament & { scale: number }) {
  // The ornament's own label wins, even for a wordless kind. Without one, a known kind gets its
  // word and an unknown kind an empty text, which draws no caption.
  const caption = label || (WORDLESS.includes(kind) ? '' : (ORNAMENT_KIND_LABELS[kind] ?? ''));
  const [centreX, centreY] = [x + width / 2, y + height / 2];
  return (
    <g className="pointer-events-none">
      <Shape {...{ kind, x, y, width, height }} />
      {caption && height >= LEAST_CAPTION_HEIGHT && (
        <text
          x={centreX}
          y={centreY}
          textAnchor="middle"
          dominantBaseline="central"
          fontSize={readableSize(height < 40 ? 13 : 15, scale)}
          className="fill-tinta-2 font-tegas"
        >
          {caption}
        </text>
      )}
    </g>
  );
});

function Shape({ kind, x, y, width, height }: Omit<DrawnOrnament, 'id' | 'label'>) {
  if (kind === 'label') return null;
  if (kind === 'tanaman') return <Plant {...{ x, y, width, height }} />;
  // A kind that isn't listed gives undefined and takes the plain look further down.
  const look = { dinding: 'fill-garis-kuat', jendela: 'fill-info-muda stroke-info' }[kind];
  return (
    <rect
      {...{ x, y, width, height }}
      rx={kind === 'dinding' || kind === 'jendela' ? 2 : 8}
      strokeWidth={1.5}
      className={look ?? 'fill-baki stroke-garis'}
    />
  );
}

function Plant({ x, y, width, height }: Omit<DrawnOrnament, 'id' | 'label' | 'kind'>) {
  // The leaves are drawn in a circle of radius 1 around zero, then moved and enlarged. In a box of
  // 60 by 40 the radius is 20, so the plant stays round.
  const radius = Math.min(width, height) / 2;
  return (
    <g transform={`translate(${x + width / 2} ${y + height / 2}) scale(${radius})`}>
      <circle r={0.72} className="fill-garis" />
      {LEAVES.map((turn) => (
        <path
          key={turn}
          d="M0 0C-.3-.35-.25-.7 0-1 .25-.7.3-.35 0 0"
          transform={`rotate(${turn})`}
          className={turn % 90 ? 'fill-aksi opacity-70' : 'fill-baik'}
        />
      ))}
    </g>
  );
}
