/*
 * Draws a unit from above as one SVG in layers: shadow, drawing, alarm colour, darkness, pockets,
 * things, number. Later ones cover earlier ones, so their order matters. `gameScene` turns a
 * session and its minutes left into the scene that `UnitPicture` takes. The props are plain
 * values, so `memo` skips a drawing in which none of them changed.
 */
import { memo } from 'react';
import '@/components/ui/drawings.css';
import type { ArenaSession } from '@/lib/arena/records';
import type { ArenaKind } from '@/lib/arena/unit-kinds';
import { POCKETS, THINGS, UNIT_DRAWINGS, type OnUnit } from './unit-drawings';
import { UNIT_KIND_COLOURS } from './unit-kind-colours';

/** How a unit lies there. */
export interface UnitScene {
  /** `nyala`: the lamp over it is on; `selesai`: not yet paid; `kosong`: nobody plays. */
  lamp: 'nyala' | 'selesai' | 'kosong';
  /** The share of a package that is left. The light drains from the top like sand. */
  left?: number;
  paused?: boolean;
  thing?: OnUnit;
}

/**
 * A billiard table skips these: its cloth is covered with darkness instead.
 */
const PICTURE_FILTER_BY_STATE = {
  nyala: '',
  selesai: 'saturate-70 brightness-90',
  kosong: 'saturate-35 brightness-70',
} as const satisfies Record<UnitScene['lamp'], string>;
const ALARM_COLOURS = { hampir: 'g-kuning', lewat: 'g-bata' };
/**
 * The box of the billiard cloth in `UNIT_DRAWINGS`, from y 8 to 100. Both must change together.
 */
const [TOP, HEIGHT] = [8, 92];

/** A table or court seen from above, with its number on it. */
export const UnitPicture = memo(function UnitPicture({
  kind,
  badge,
  lamp,
  left = 1,
  alarm = 'aman',
  paused,
  thing,
}: UnitScene & { kind: ArenaKind; badge: string; alarm?: 'aman' | 'hampir' | 'lewat' }) {
  const isBilliard = kind === 'billiard';
  // A lit unit with a quarter left is dark over 92 × 0.75 = 69, from y 8 down to 77. Unlit, a
  // billiard table is dark throughout, while the others rely on their filter.
  const dark = lamp === 'nyala' ? HEIGHT * (1 - left) : isBilliard ? HEIGHT : 0;
  const covered = { x: 7, width: 42, rx: 2, opacity: isBilliard ? 1 : 0.65 };
  // These two lie on the lower half, so the number moves up from 54 to 36.
  const isBusyBelow = thing === 'nota' || thing === 'ponsel';
  // The alarm colour lies beneath the darkness, so with `hampir` it drains, too; `lewat` drops
  // that darkness and shows the colour in full. The pockets come later, or the darkness would
  // cover part of them.
  return (
    <svg viewBox="0 0 56 108" aria-hidden className="block w-full shrink-0 overflow-visible">
      <rect className="g-bayang" x="2.5" y="4" width="56" height="108" rx="9" />
      <g className={isBilliard ? '' : PICTURE_FILTER_BY_STATE[lamp]}>{UNIT_DRAWINGS[kind]}</g>
      {alarm !== 'aman' && <rect className={ALARM_COLOURS[alarm]} {...covered} y={TOP} height={HEIGHT} />}
      {alarm !== 'lewat' && dark > 0 && <rect className="g-padam" {...covered} y={TOP} height={dark} />}
      {paused && <rect className="g-padam" {...covered} opacity={0.75} y={TOP} height={HEIGHT} />}
      {isBilliard &&
        POCKETS.map(([x, y]) => <circle key={`${x} ${y}`} className="g-lubang" cx={x} cy={y} r="4.2" />)}
      {thing && (isBilliard || isBusyBelow) && THINGS[thing]}
      <UnitNumber kind={kind} badge={badge} y={isBusyBelow ? 36 : 54} />
    </svg>
  );
});

/** The light that is left is the time that is left, where a package counts down. */
export function gameScene(
  { cara, dijeda: paused, paket_menit: length }: ArenaSession,
  minutesLeft: number | null,
): UnitScene {
  // A missing or zero length counts as full, which also avoids dividing by zero. 30 of 120 minutes
  // give 0.25; an overrun stays at 0.
  const left = minutesLeft === null || !length ? 1 : Math.max(0, minutesLeft) / length;
  return { lamp: 'nyala', left, paused, thing: cara === 'menit' ? 'bola' : undefined };
}

/** The same number alone, for headings. */
export function UnitNumberBadge({ kind, badge }: { kind: ArenaKind; badge: string }) {
  // Cuts a window around (28, 54), where the number usually stands in the full picture.
  return (
    <svg viewBox="9 36 38 36" aria-hidden className="block size-10 shrink-0 overflow-visible">
      {kind === 'billiard' && <circle className="g-kain" cx="28" cy="54" r="18.5" />}
      <UnitNumber kind={kind} badge={badge} y={54} />
    </svg>
  );
}

function UnitNumber({ kind, badge, y }: { kind: ArenaKind; badge: string; y: number }) {
  const { plate, digits } = UNIT_KIND_COLOURS[kind];
  // `y` is the middle of the plate. More than two characters get a smaller size and a higher
  // baseline, to stay centred on it.
  return (
    <>
      {kind === 'billiard' ? (
        <>
          <circle className="g-bayang" cx="29.5" cy={y + 2.5} r="16" />
          <circle fill={plate} cx="28" cy={y} r="15.5" />
        </>
      ) : (
        <>
          <rect className="g-bayang" x="12.5" y={y - 11.5} width="34" height="28" rx="8" />
          <rect fill={plate} x="11" y={y - 14} width="34" height="28" rx="8" />
        </>
      )}
      <text
        x="28"
        y={y + (badge.length > 2 ? 5.5 : 6.8)}
        textAnchor="middle"
        fill={digits}
        className="font-tebal tracking-tight"
        fontSize={badge.length > 2 ? 15 : 19}
      >
        {badge}
      </text>
    </>
  );
}
