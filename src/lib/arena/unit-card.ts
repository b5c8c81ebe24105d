import { formatWibClock } from '@/lib/time';
import { formatElapsedClock, formatPlayDuration } from './play-time';
import { arenaRateModeLabel, formatArenaRupiah } from './rate-texts';
import type { ArenaSession, ArenaUnit, RateUnit } from './records';
import {
  arenaEffectiveNow,
  arenaRentalCost,
  overtimeCost,
  overtimeSeconds,
  packageMinutesLeft,
  packageTimeState,
} from './session-clock';
import type { UnitState } from './unit-state';

/** What a unit's card says. */
export interface UnitCardTexts {
  timer: string;
  title: string;
  subtitle: string;
  label: string;
  value: string;
}

/** What counts for all units at this moment. */
export interface HallNow {
  /** The server's clock. */
  now: number;
  ratePerHour: number;
  rateUnit?: RateUnit;
  minimumMinutes: number;
  warningMinutes: number;
}

const STANDING = '--:--:--';
const BADGES = {
  main: 'Main',
  paket: 'Paket',
  turnamen: 'Turnamen',
  selesai: 'Selesai',
  kosong: 'Tersedia',
  tunggu: 'Lunas QR',
} as const satisfies Record<UnitState, string>;

export function unitBadge(state: UnitState, isHeld: boolean): string {
  return state === 'tunggu' && isHeld ? 'Dipesan QR' : BADGES[state];
}

/** Whether a package is about to end, or has: also while it is paused, and never during a match. */
export function packageAlarm(
  { sesi, laga }: ArenaUnit,
  { now, warningMinutes }: HallNow,
): ReturnType<typeof packageTimeState> {
  return sesi && !laga ? packageTimeState(sesi, now, warningMinutes) : 'aman';
}

/** How long a package still lasts, below 0 after its end; null where the card's timer says more. */
export function packageMinutesShown({ sesi, laga }: ArenaUnit, { now }: HallNow): number | null {
  if (!sesi || laga || sesi.cara !== 'paket') return null;
  const at = arenaEffectiveNow(sesi, now);
  return overtimeCost(sesi, at) > 0 ? null : packageMinutesLeft(sesi, at);
}

/** The unit whose package runs out next, once it is near its end. */
export function unitEndingNext(units: readonly ArenaUnit[], hall: HallNow): string | null {
  const ending = units.filter((unit) => packageAlarm(unit, hall) === 'hampir');
  const minutesOf = ({ sesi }: ArenaUnit) => packageMinutesLeft(sesi!, hall.now);
  return ending.toSorted((a, b) => minutesOf(a) - minutesOf(b))[0]?.unit.id ?? null;
}

export function unitCardTexts(
  { unit, laga, sesi, menunggu_bayar: awaited }: ArenaUnit,
  state: UnitState,
  isHeld: boolean,
  hall: HallNow,
): UnitCardTexts {
  if (laga) {
    return {
      timer: laga.mulai_pada ? elapsed(laga.mulai_pada, hall.now) : STANDING,
      title: `${laga.pemain_a} vs ${laga.pemain_b}`,
      subtitle: laga.turnamen,
      label: 'Skor',
      value: `${laga.skor_a} - ${laga.skor_b}`,
    };
  }
  if (sesi) return sessionTexts(sesi, unit.kelas, hall);
  if (state === 'tunggu') {
    return isHeld
      ? card('Dipesan lewat QR', 'Ketuk untuk terima bayar', 'Ditahan', '15 menit')
      : card('Dibayar lewat QR', 'Ketuk untuk tandai terisi', 'Menunggu', 'Tandai');
  }
  if (awaited) {
    return {
      timer: formatElapsedClock(awaited.menit_main * 60),
      title: awaited.tamu_nama || 'Tamu',
      subtitle: `Selesai ${awaited.selesai_pada ? formatWibClock(awaited.selesai_pada) : ''}`,
      label: 'Menunggu bayar',
      value: formatArenaRupiah(awaited.biaya_sewa),
    };
  }
  return card(`${unit.nama} kosong`, 'Siap dipakai', 'Tarif', `${formatArenaRupiah(hall.ratePerHour)}/jam`);
}

function sessionTexts(session: ArenaSession, rateClass: string | undefined, hall: HallNow): UnitCardTexts {
  const now = arenaEffectiveNow(session, hall.now);
  const own = session.cara === 'paket' ? packageTexts(session, now) : freeTimeTexts(session, rateClass, hall);
  return {
    timer: elapsed(session.mulai, now),
    title: session.tamu_nama || 'Tamu',
    ...own,
    subtitle: `${session.dijeda ? 'Dijeda · ' : ''}${own.subtitle}`,
  };
}

function packageTexts(session: ArenaSession, now: number) {
  const { paket_nama: name = '', lewat_per_detik: perSecond = 0 } = session;
  const late = overtimeSeconds(session, now);
  if (perSecond > 0 && late > 0) {
    return {
      timer: `+${formatElapsedClock(late)}`,
      subtitle: `${formatArenaRupiah(perSecond)}/detik · ${name}`,
      label: 'Lewat waktu',
      value: `+${formatArenaRupiah(overtimeCost(session, now))}`,
    };
  }
  const left = packageMinutesLeft(session, now);
  const rest = `${left < 0 ? 'lewat' : 'sisa'} ${formatPlayDuration(Math.abs(left), true)}`;
  return { subtitle: `${name}, ${rest}`, label: 'Paket', value: formatArenaRupiah(session.biaya_sewa) };
}

function freeTimeTexts(session: ArenaSession, rateClass: string | undefined, hall: HallNow) {
  const mode = arenaRateModeLabel((session.rincian?.detik_tagih ?? 0) > 0, hall.rateUnit);
  const cost = arenaRentalCost(session, hall.now, hall.ratePerHour, hall.minimumMinutes);
  return {
    subtitle: [mode, rateClass].filter(Boolean).join(' · '),
    label: 'Berjalan',
    value: formatArenaRupiah(cost),
  };
}

function card(title: string, subtitle: string, label: string, value: string): UnitCardTexts {
  return { timer: STANDING, title, subtitle, label, value };
}

function elapsed(since: string, now: number): string {
  return formatElapsedClock((now - Date.parse(since)) / 1000);
}
