import { memo, type ReactNode } from 'react';
import '@/components/ui/drawings.css';
import { VEHICLE_KINDS, type VehicleKind, type VehicleStatus } from '@/lib/arena/car-wash';

const DUST = [
  [14, 14, 3],
  [40, 20, 4],
  [20, 26, 2],
  [12, 74, 3],
  [43, 72, 3],
  [36, 96, 3],
  [18, 98, 2],
] as const;
const FOAM = [
  [10, 16, 8],
  [22, 10, 7],
  [36, 13, 9],
  [47, 23, 7],
  [7, 30, 6],
  [49, 38, 5],
  [6, 82, 7],
  [15, 94, 9],
  [30, 99, 8],
  [44, 92, 9],
  [50, 78, 6],
] as const;
const WHEELS = 'M3 22h4v15H3zM49 22h4v15h-4zM3 74h4v15H3zM49 74h4v15h-4z';

const BODIES: Record<VehicleKind, ReactNode> = {
  mobil: car('g-nila', 16, 'M10 34q18-10 36 0l-4 13H14z', 'M14 84h28l3 9q-17 5-34 0z'),
  suv: car('g-bata', 12, 'M10 34q18-10 36 0l-4 13H14z', 'M12 97h32l2 5H10z'),
  lain: car('g-daun', 8, 'M9 14q19-6 38 0l-2 11H11z', 'M12 97h32l2 5H10z'),
  motor: (
    <>
      <rect className="g-bayang" x="24" y="10" width="13" height="92" rx="6" />
      <rect className="g-lubang" x="23.5" y="4" width="9" height="26" rx="4.5" />
      <rect className="g-lubang" x="23" y="78" width="10" height="27" rx="5" />
      <path className="g-kopi" d="M9 27q19-8 38 0l-1 4q-18-7-36 0z" />
      <path className="g-emas2" d="M17 22q11-10 22 0l5 28q-2 8-6 14l-3 28q-7 7-14 0l-3-28q-4-6-6-14z" />
      <path className="g-kopi" d="M19 62q9-6 18 0l-3 27q-6 5-12 0z" />
      <circle className="g-piring" cx="28" cy="24" r="3.5" />
    </>
  ),
};

const ON_IT: Partial<Record<VehicleStatus, ReactNode>> = {
  antre: DUST.map(([x, y, r]) => (
    <circle key={`${x} ${y}`} className="g-debu" opacity=".75" cx={x} cy={y} r={r} />
  )),
  dicuci: FOAM.map(([x, y, r]) => (
    <g key={`${x} ${y}`}>
      <circle className="g-busa2" cx={x + 1} cy={y + 1.5} r={r} />
      <circle className="g-busa" cx={x} cy={y} r={r - 0.8} />
    </g>
  )),
  selesai: (
    <>
      <path className="g-kuning" d="M45 6l2 6 6 2-6 2-2 6-2-6-6-2 6-2z" />
      <path className="g-kuning" d="M9 86l1.5 4.5 4.5 1.5-4.5 1.5L9 98l-1.5-4.5L3 92l4.5-1.5z" />
    </>
  ),
};

/** A vehicle seen from above: dusty, in foam, then shiny, with its place in the queue on the roof. */
export const VehiclePicture = memo(function VehiclePicture({
  kind,
  status,
  number,
  className = 'w-full',
}: {
  kind: string;
  status?: VehicleStatus;
  number?: number;
  className?: string;
}) {
  const known = VEHICLE_KINDS.find((one) => one.kind === kind)?.kind ?? 'lain';
  return (
    <svg viewBox="0 0 56 108" aria-hidden className={`block shrink-0 overflow-visible ${className}`}>
      {BODIES[known]}
      {status && ON_IT[status]}
      {number !== undefined && (
        <>
          <circle className="g-bayang" cx="29.5" cy="66.5" r="16" />
          <circle className="g-piring" cx="28" cy="64" r="16" />
          <text
            x="28"
            y={number > 99 ? 70 : 71.8}
            textAnchor="middle"
            fontSize={number > 99 ? 17 : 22}
            className="fill-pada-alas-kode font-tebal tracking-tight"
          >
            {number}
          </text>
        </>
      )}
    </svg>
  );
});

function car(colour: string, corners: number, windscreen: string, rearWindow: string): ReactNode {
  return (
    <>
      <rect className="g-bayang" x="5" y="6" width="50" height="102" rx="15" />
      <path className="g-lubang" d={WHEELS} />
      <rect className={colour} x="5" y="2" width="46" height="103" rx={corners} />
      <path className={colour} d="M1 38h6v5H2zM55 38h-6v5h5z" />
      <path className="g-kaca-mobil" d={windscreen} />
      <path className="g-kaca-mobil" d={rearWindow} />
      <path className="g-kuning" d="M9 8q4-4 9-4l-2 4zM47 8q-4-4-9-4l2 4z" />
    </>
  );
}
