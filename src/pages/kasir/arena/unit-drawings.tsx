/*
 * Holds the fixed SVG pieces from which `UnitPicture` builds a unit's picture: a drawing for each
 * kind, the pockets, and the things that may lie on top. They share one grid of 56 by 108, so they
 * fit together without being moved. They are made once, when the module loads, and reused by every
 * card. Colours come from class names, and the `Record` types keep a kind or a thing without a
 * drawing from compiling.
 */
import type { ReactNode } from 'react';
import type { ArenaKind } from '@/lib/arena/unit-kinds';

/** What stands or lies there, seen from above, 56 wide and 108 high. Its number covers the middle. */
export const UNIT_DRAWINGS: Record<ArenaKind, ReactNode> = {
  billiard: (
    <>
      <rect className="g-rangka" width="56" height="108" rx="9" />
      <rect className="g-rangka2" x="1.5" y="1.5" width="53" height="103" rx="7.5" />
      <rect className="g-rangka" x="4" y="4" width="48" height="100" rx="5" />
      <rect className="g-kain" x="7" y="8" width="42" height="92" rx="2" />
    </>
  ),
  ps: (
    <>
      <rect className="g-lubang" width="56" height="108" rx="9" />
      <path className="g-ungu" d="M7 12h42v5H7z" />
      <path className="g-bata" d="M7 12h10v5H7z" />
      <path className="g-kuning" d="M17 12h11v5H17z" />
      <path className="g-daun" d="M28 12h11v5H28z" />
      <path className="g-biru" d="M7 19h42v54H7z" />
      <path className="g-kaca2" opacity=".2" d="M7 25h42v2H7zM7 33h42v2H7zM7 65h42v2H7z" />
      <path className="g-piring2" d="M18 82h20q7 0 9 14 0 6-5 3l-6-6H20l-6 6q-5 3-5-3 2-14 9-14z" />
      <path className="g-lubang" d="M18 85h2v3h3v2h-3v3h-2v-3h-3v-2h3z" />
      <circle className="g-bata" cx="37" cy="89" r="2.2" />
    </>
  ),
  futsal: (
    <>
      <rect className="g-kain" width="56" height="108" rx="9" />
      <path className="g-kain2" d="M0 14h56v14H0zM0 42h56v14H0zM0 70h56v14H0z" />
      <path className="g-garis-lapangan" d="M5 6h46v96H5zM5 54h46M16 6v12h24V6M16 102V90h24v12" />
      <circle className="g-garis-lapangan" cx="28" cy="54" r="19" />
    </>
  ),
  padel: (
    <>
      <rect className="g-kaca2" width="56" height="108" rx="6" />
      <rect className="g-biru" x="4" y="4" width="48" height="100" rx="2" />
      <path className="g-garis-lapangan" d="M4 24h48M4 84h48M28 24v60" />
      <path className="g-lubang" d="M2 52.5h52v3H2z" />
    </>
  ),
  badminton: (
    <>
      <rect className="g-kain2" width="56" height="108" rx="6" />
      <path
        className="g-garis-lapangan"
        d="M6 6h44v96H6zM11 6v96M45 6v96M6 13h44M6 95h44M6 36h44M6 72h44M28 6v30M28 72v30"
      />
      <path className="g-lubang" d="M2 52.5h52v3H2z" />
      <path className="g-piring" d="M36 80l10-5-3 11z" />
      <circle className="g-bata" cx="37" cy="85" r="3" />
    </>
  ),
  tenis_meja: (
    <>
      <rect className="g-biru" width="56" height="108" rx="4" />
      <path className="g-garis-lapangan" d="M2 2h52v104H2zM28 2v104" />
      <path className="g-piring2" d="M0 52.5h56v3H0z" />
      <path className="g-kayu2" d="M43 92l5 5-4 5-5-5z" />
      <circle className="g-cabai" cx="37" cy="87" r="8.5" />
    </>
  ),
  simulator: (
    <>
      <rect className="g-lubang" width="56" height="108" rx="9" />
      <path className="g-ungu" d="M5 8h46v34H5z" />
      <path className="g-emas" d="M5 34h46v8H5z" />
      <path className="g-kopi" d="M5 42h46v30H5z" />
      <path className="g-rangka" d="M26 42h4l18 30H8z" />
      <path className="g-kuning" d="M27 46h2v6h-2zM27 58h2v10h-2z" />
      <circle cx="28" cy="90" r="11" fill="none" strokeWidth="4" className="stroke-garis-kuat" />
      <path className="g-piring2" d="M18 88h20v4H18zM26 91h4v9h-4z" />
    </>
  ),
  karaoke: (
    <>
      <rect className="g-ungu" width="56" height="108" rx="9" />
      <path className="g-cabai2" opacity=".5" d="M8 0h8l16 108H0V70z" />
      <path className="g-kuning2" opacity=".45" d="M48 0h-8L24 108h32V70z" />
      <circle className="g-piring2" cx="28" cy="18" r="9" />
      <path className="g-garis-lapangan" opacity=".7" d="M20 15h16M20 21h16M28 9v18" />
      <path className="g-lubang" d="M12 92l12-9 3 4-12 9z" />
      <circle className="g-piring" cx="28" cy="82" r="5.5" />
      <path className="g-kuning" d="M42 78l7-2v13a3 3 0 1 1-2-3v-6l-3 1v9a3 3 0 1 1-2-3z" />
    </>
  ),
  studio_musik: (
    <>
      <rect className="g-kopi" width="56" height="108" rx="9" />
      <path
        className="g-kopi2"
        d="M4 6h14v14H4zM21 6h14v14H21zM38 6h14v14H38zM4 88h14v14H4zM21 88h14v14H21zM38 88h14v14H38z"
      />
      <circle className="g-emas" opacity=".55" cx="28" cy="54" r="27" />
      <circle className="g-cabai" cx="14" cy="79" r="8" />
      <circle className="g-telur" cx="14" cy="79" r="5.5" />
      <path
        className="g-kuning"
        d="M38 72l9-2.5v15a3.5 3.5 0 1 1-2.5-3.4v-7l-4 1.2v10a3.5 3.5 0 1 1-2.5-3.4z"
      />
    </>
  ),
  lainnya: (
    <>
      <rect className="g-piring2" width="56" height="108" rx="9" />
      <circle className="g-kuning2" opacity=".35" cx="28" cy="54" r="26" />
      <rect
        x="6"
        y="6"
        width="44"
        height="96"
        rx="5"
        fill="none"
        strokeDasharray="4 3"
        className="stroke-garis-kuat"
      />
    </>
  ),
};

/**
 * Centres as x and y: four at the corners, and two halfway down the long sides, 1.5 further out.
 * They stand apart from the billiard drawing because `UnitPicture` lays darkness over the cloth
 * and must draw them after it. The pair makes the key there, so no two may be alike.
 */
export const POCKETS = [
  [8, 9],
  [48, 9],
  [6.5, 54],
  [49.5, 54],
  [8, 99],
  [48, 99],
] as const;

/** What lies on a unit. */
export type OnUnit = 'rak' | 'bola' | 'stik' | 'nota' | 'ponsel';

/**
 * Ten balls fill rows of 1, 2, 3 and 4. Each name completes a `g-` class. An eleventh would land
 * in the last row as its fifth ball and break the triangle.
 */
const RACKED = ['bata', 'kuning', 'nila', 'emas', 'daun', 'bata', 'kuning', 'nila', 'emas', 'daun'];
/**
 * x, y and colour. The colour is the key here, so each may occur only once. All four keep clear of
 * the number, whose round plate reaches from y 38.5 to 69.5.
 */
const PLAYED = [
  [16, 22, 'bata'],
  [38, 30, 'kuning'],
  [20, 84, 'piring'],
  [36, 78, 'nila'],
] as const;

/**
 * `UnitPicture` draws `nota` and `ponsel` on every kind, the others only on a billiard table.
 * Those two fill the lower half, and the number moves up for them by name, so another thing lying
 * there must be added to that test as well.
 */
export const THINGS: Record<OnUnit, ReactNode> = {
  rak: (
    <>
      {RACKED.map((colour, ball) => {
        // The rows begin with balls 0, 1, 3 and 6.
        const row = ball < 1 ? 0 : ball < 3 ? 1 : ball < 6 ? 2 : 3;
        // Takes off the balls of the rows before: ball 4 is in row 2, which 3 balls precede, so
        // its place is 1.
        const place = ball - (row * (row + 1)) / 2;
        // Centres each row on x 28 and goes up from the tip at y 29.5: ball 4 lands at 28 and
        // 19.1, the last row at x 19, 25, 31 and 37. 5.2 is about 6 × √3 / 2, so neighbours are 6
        // apart in every direction, which leaves 0.4 between balls of radius 2.8. Colours repeat,
        // so the key is row and place.
        return (
          <circle
            key={`${row} ${place}`}
            className={`g-${colour}`}
            cx={28 + (place - row / 2) * 6}
            cy={29.5 - row * 5.2}
            r="2.8"
          />
        );
      })}
      <circle className="g-piring" cx="28" cy="84" r="2.8" />
    </>
  ),
  bola: PLAYED.map(([x, y, colour]) => <circle key={colour} className={`g-${colour}`} cx={x} cy={y} r="3" />),
  stik: (
    <g transform="rotate(12 28 54)">
      <path className="g-emas" d="M41.6 10h1.4l.8 84h-3z" />
      <path className="g-kopi" d="M41 66h2.6l.2 28h-3z" />
    </g>
  ),
  nota: (
    <g transform="rotate(-7 28 84)">
      <rect className="g-bayang" x="15" y="74" width="28" height="30" />
      <path className="g-telur" d="M14 72h28v29l-3.5-2-3.5 2-3.5-2-3.5 2-3.5-2-3.5 2-3.5-2-3.5 2z" />
      <path className="g-piring2" d="M18 77h20v2H18zM18 82h14v2H18z" />
      <path className="g-bata" d="M18 88h20v3.5H18z" />
    </g>
  ),
  ponsel: (
    <g transform="rotate(8 28 85)">
      <rect className="g-lubang" x="18.5" y="71" width="18" height="29" rx="3" />
      <rect className="g-piring" x="20.5" y="74" width="14" height="22" rx="1" />
      <path
        className="g-lubang"
        d="M22.5 78h4v4h-4zM29 78h4v4h-4zM22.5 85h4v4h-4zM29 86h2v2h-2zM31 88h2v2h-2z"
      />
    </g>
  ),
};
