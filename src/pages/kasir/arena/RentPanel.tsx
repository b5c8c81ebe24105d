import type { ReactNode } from 'react';
import type { SessionBill } from '@/arena/session-bills';
import { Amount } from '@/components/ui/Amount';
import { OneLine } from '@/components/ui/OneLine';
import { Panel } from '@/components/ui/Panel';
import { formatElapsedClock } from '@/lib/arena/play-time';
import type { RentSegment } from '@/lib/arena/records';
import { arenaEffectiveNow, packageMinutesLeft } from '@/lib/arena/session-clock';
import { minimumNote, packageRow, rentRows, type RentRow } from '@/lib/arena/session-rent';
import { packageAlarm, packageMinutesShown } from '@/lib/arena/unit-card';
import { normalizeArenaKind } from '@/lib/arena/unit-kinds';
import { unitBadgeText } from '@/lib/arena/unit-names';
import { formatWibClock } from '@/lib/time';
import { runningRent, unpaidAtEnd } from './running-rent';
import { useHallClock, type Hall } from './hall-clock';
import { SectionHead } from './SectionHead';
import type { SessionProps } from './SessionScreen';
import { Ticking } from './Ticking';
import { gameScene, UnitPicture } from './UnitPicture';

/** Of the stretches at different tariffs, in the bar and beside its rows. */
const STRETCHES = ['g-krema', 'g-kain', 'g-nila', 'g-emas'];
const colourOf = (place: number) => STRETCHES[place % STRETCHES.length]!;

/** How long, for how much, and how that comes about. */
export function RentPanel({
  unit,
  session,
  map,
  hall,
  bills,
}: SessionProps & { bills: readonly SessionBill[] }) {
  const isUnpaid = bills.some(({ isRent }) => isRent);
  const alarm = useHallClock(hall, (now) => packageAlarm(unit, now));
  const minutes = useHallClock(hall, (now) => packageMinutesShown(unit, now));
  const isOver = useHallClock(
    hall,
    ({ now }) => session.cara === 'paket' && packageMinutesLeft(session, arenaEffectiveNow(session, now)) < 0,
  );
  const isPackage = session.cara === 'paket';
  const rent = useHallClock(hall, (now) => runningRent(session, now));
  // A package is on a bill already: its end asks for what is still unpaid, too.
  const amount = isPackage ? rent + unpaidAtEnd(bills, rent).total : rent;
  const packageDetail = useHallClock(hall, ({ now }) => packageRow(session, now, isUnpaid).detail);
  const kind = normalizeArenaKind(map.jenis);
  const stretches = session.rincian?.bagian ?? [];
  const note = minimumNote(session);
  return (
    <Panel className="self-start tegak:px-6 tegak:py-5">
      <div className="grid grid-cols-[76px_minmax(0,1fr)] items-center gap-x-4 tegak:grid-cols-[148px_minmax(0,1fr)] tegak:gap-x-8 ceper:grid-cols-[76px_minmax(0,1fr)]">
        <UnitPicture
          kind={kind}
          badge={unitBadgeText(session.unit_nama, map.jenis)}
          {...gameScene(session, minutes)}
          alarm={alarm}
        />
        <div className="min-w-0">
          <SectionHead>SEWA {(map.sebutan_unit || 'Meja').toUpperCase()}</SectionHead>
          <OneLine
            className={`text-uang-besar font-tebal tracking-tight tegak:text-jam ceper:text-uang-besar ${session.dijeda ? 'text-awas' : ''}`}
          >
            <Ticking
              hall={hall}
              textAt={({ now }) =>
                formatElapsedClock((arenaEffectiveNow(session, now) - Date.parse(session.mulai)) / 1000)
              }
            />
          </OneLine>
          {session.dijeda && <p className="font-tebal text-awas">DIJEDA</p>}
          <p className="mt-2 text-label text-tinta-2 tegak:mt-4 ceper:mt-1">
            {isPackage ? 'Tagihan saat selesai' : 'Sewa sampai sekarang'}
          </p>
          <span className="tegak:hidden">
            <Amount value={amount} size="uang" />
          </span>
          <span className="hidden tegak:inline">
            <Amount value={amount} size="besar" />
          </span>
        </div>
      </div>
      {stretches.length > 0 && !isPackage && <TariffBar stretches={stretches} hall={hall} />}
      <ul className="mt-4 flex flex-col gap-3">
        {isPackage && (
          <Row
            row={{ ...packageRow(session, Date.parse(session.mulai), isUnpaid), detail: packageDetail }}
            colour="g-kain"
            isLate={isOver}
          />
        )}
        {rentRows(session).map((row, place) => (
          <Row key={row.detail} row={row} colour={isPackage ? 'g-bata' : colourOf(place)} />
        ))}
      </ul>
      {note && <p className="mt-3 text-label font-tegas">{note}</p>}
      <p className="mt-3 text-kecil text-tinta-2 max-tegak:hidden">
        Pesanan cafe tamu ditambahkan ke nota sewa di kasir sebelum ditagih, jadi tamu membayar sekali.
      </p>
    </Panel>
  );
}

/** The stretches as long as they lasted, each under the time it began. */
function TariffBar({ stretches, hall }: { stretches: readonly RentSegment[]; hall: Hall }) {
  return (
    <div className="mt-4 flex gap-[3px] text-kecil text-tinta-2 tegak:mt-5" aria-hidden>
      {stretches.map(({ mulai, menit }, place) => (
        <div key={mulai} className="min-w-10" style={{ flexGrow: Math.max(1, menit), flexBasis: 0 }}>
          <Swatch colour={colourOf(place)} className="h-4 w-full" />
          {/* A time that has no room drops out of sight whole. */}
          <span className="flex h-[1lh] flex-wrap justify-between gap-x-2 overflow-hidden">
            <span>{formatWibClock(mulai)}</span>
            {place === stretches.length - 1 && (
              <span>
                <Ticking hall={hall} textAt={({ now }) => formatWibClock(new Date(now).toISOString())} />
              </span>
            )}
          </span>
        </div>
      ))}
    </div>
  );
}

function Row({ row, colour, isLate }: { row: RentRow; colour: string; isLate?: boolean }): ReactNode {
  return (
    <li className="grid grid-cols-[16px_minmax(0,1fr)_auto] items-start gap-x-3 text-label">
      <Swatch colour={colour} className="mt-0.5 size-4" />
      <b className="font-tegas">{row.title}</b>
      <Amount size="baris" value={row.cost} />
      <span className={`col-span-2 col-start-2 ${isLate ? 'font-tegas text-bahaya' : 'text-tinta-2'}`}>
        {row.detail}
      </span>
    </li>
  );
}

function Swatch({ colour, className }: { colour: string; className: string }) {
  return (
    <svg className={`block overflow-hidden rounded-tanda ${className}`} aria-hidden>
      <rect width="100%" height="100%" className={colour} />
    </svg>
  );
}
