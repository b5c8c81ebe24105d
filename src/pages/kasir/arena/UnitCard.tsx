/*
 * Draws one unit as a card with picture, QR button, game details and unpaid cafe bills. The alarm
 * and the minutes are read from the hall clock once and passed down, so colours, picture and text
 * follow the same values. The card decides nothing about where a touch leads: it hands its unit
 * back through onTap or onShowQr.
 */
import { QrCode } from 'lucide-react';
import { memo } from 'react';
import { formatArenaRupiah } from '@/lib/arena/rate-texts';
import type { ArenaUnit } from '@/lib/arena/records';
import { packageAlarm, packageMinutesShown, unitBadge } from '@/lib/arena/unit-card';
import type { ArenaKind } from '@/lib/arena/unit-kinds';
import { unitBadgeText } from '@/lib/arena/unit-names';
import type { UnitState } from '@/lib/arena/unit-state';
import { useHallClock, type Hall } from './hall-clock';
import { UnitFace } from './UnitFace';
import { gameScene, UnitPicture, type UnitScene } from './UnitPicture';

export interface UnitCardProps {
  unit: ArenaUnit;
  kind: ArenaKind;
  /** What the outlet calls one of them. */
  noun: string;
  state: UnitState;
  /** Its game will be paid at the counter first. */
  isHeld: boolean;
  hall: Hall;
  /** Its package ends before those of all others. */
  isNext: boolean;
  /** What its players have ordered. */
  cafe?: { menu: number; nilai: number };
  /** What its guest owes besides. */
  cafeDebt: number;
  mayOrder: boolean;
  /** None where a touch leads nowhere. */
  onTap?: (unit: ArenaUnit) => void;
  onShowQr: (unit: ArenaUnit) => void;
  onBill: (orderId: string) => void;
}

/**
 * Keyed by what packageAlarm returns, so a new alarm level needs an entry here too.
 */
const LOOKS = {
  aman: 'bg-kertas shadow-kartu',
  hampir: 'bg-awas-muda text-awas shadow-kartu',
  lewat: 'bg-bahaya-muda text-bahaya shadow-kartu inset-ring-3 inset-ring-bahaya',
};

/** One table or court: who plays, how long, for how much, and what staff do there next. */
export const UnitCard = memo(function UnitCard(props: UnitCardProps) {
  const { unit, kind, noun, state, isHeld, hall, cafeDebt, mayOrder, onTap, onShowQr } = props;
  const { nama: name } = unit.unit;
  const alarm = useHallClock(hall, (now) => packageAlarm(unit, now));
  const minutes = useHallClock(hall, (now) => packageMinutesShown(unit, now));
  // The name is printed only if it says more than noun and badge together. With noun 'Meja' and
  // badge '4', 'Meja 4' is left out and 'Meja VIP' is shown.
  const badge = unitBadgeText(name, kind);
  const label = `${name}, ${unitBadge(state, isHeld)}`;
  // The access code appears only during a session and where ordering is allowed; otherwise the QR
  // icon stands alone and is drawn larger.
  const code = mayOrder && unit.sesi ? unit.kode_akses : undefined;
  // A free unit gets the outlined look whatever the alarm says.
  const look = state === 'kosong' ? 'inset-ring inset-ring-garis inset-shadow-tuts' : LOOKS[alarm];
  // The touch button is a sibling that fills the card, since HTML doesn't allow a button inside a
  // button. The content above it lets touches through with pointer-events-none, and the QR button
  // takes its own back with pointer-events-auto. Without that pair, either the card or the QR code
  // would stop responding.
  return (
    <article
      aria-label={label}
      className={`relative grid min-h-31 grid-cols-[max(44px,2.9em)_minmax(0,1fr)] items-center gap-x-2 rounded-kartu p-2 [contain:layout_style] tegak:grid-cols-[52px_minmax(0,1fr)] tegak:gap-x-3 tegak:px-3 ${look}`}
    >
      {onTap && (
        <button
          type="button"
          aria-label={label}
          className="absolute inset-0 rounded-kartu active:bg-tinta/5"
          onClick={() => onTap(unit)}
        />
      )}
      <div className="pointer-events-none flex flex-col items-center gap-0.5">
        <div className="w-11">
          <UnitPicture kind={kind} badge={badge} {...sceneOf(unit, state, minutes)} alarm={alarm} />
        </div>
        {unit.kode_qr && (
          <button
            type="button"
            aria-label={`QR ${name}`}
            title={`QR ${name}`}
            onClick={() => onShowQr(unit)}
            className={`pointer-events-auto relative flex h-5 items-center gap-0.5 text-kecil font-tegas after:absolute after:-inset-x-2 after:-inset-y-3.5 after:min-w-12 active:opacity-60 ${alarm === 'aman' ? 'text-tinta-2' : ''}`}
          >
            <QrCode className={code ? 'size-3.5 shrink-0' : 'size-4.5 shrink-0'} aria-hidden />
            {code}
          </button>
        )}
      </div>
      <div className="pointer-events-none flex min-w-0 flex-col text-label">
        {/* The picture says the rest. */}
        {name !== `${noun} ${badge}` && <b className="truncate font-tebal">{name}</b>}
        <UnitFace {...props} alarm={alarm} minutes={minutes} />
        {cafeDebt > 0 && (
          <p className="text-kecil font-tegas text-awas">
            Bill kafe belum dibayar <span className="whitespace-nowrap">{formatArenaRupiah(cafeDebt)}</span>
          </p>
        )}
      </div>
    </article>
  );
});

/**
 * The first match wins: a tournament match hides a session, and a session hides the state. Minutes
 * matter only to gameScene. Without either, 'selesai' shows the bill, 'tunggu' the phone, and any
 * other state the rack.
 */
function sceneOf({ sesi, laga }: ArenaUnit, state: UnitState, minutes: number | null): UnitScene {
  if (laga) return { lamp: 'nyala', thing: 'stik' };
  if (sesi) return gameScene(sesi, minutes);
  if (state === 'selesai') return { lamp: 'selesai', thing: 'nota' };
  return { lamp: 'kosong', thing: state === 'tunggu' ? 'ponsel' : 'rak' };
}
