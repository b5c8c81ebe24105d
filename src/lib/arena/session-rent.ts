/*
 * Puts the cost of a session into words: a row for the package with what is left of it, rows for
 * the stretches of rent, and a note when the minimum was billed. Sums come from the session or
 * from the session clock, and this code only arranges and formats them.
 */
import { formatWibClock } from '@/lib/time';
import { formatElapsedClock, formatPlayDuration } from './play-time';
import { formatArenaRupiah } from './rate-texts';
import type { ArenaSession } from './records';
import { arenaEffectiveNow, overtimeCost, overtimeSeconds, packageMinutesLeft } from './session-clock';
import { nounInSentence } from './unit-names';

/** One line of what a table costs. */
export interface RentRow {
  title: string;
  detail: string;
  cost: number;
}

/** The package of a session, and what is left of it. */
export function packageRow(session: ArenaSession, clock: number, isUnpaid: boolean): RentRow {
  // In a pause the clock stays at the moment the pause began, so the remaining time and the
  // provisional overtime stand still too.
  const now = arenaEffectiveNow(session, clock);
  const { paket_menit: minutes = 0, paket_harga: cost = 0, paket_nama: title = '' } = session;
  const paid = isUnpaid ? 'belum dibayar' : 'dibayar di depan';
  return { title, cost, detail: `${formatPlayDuration(minutes)} ${paid} · ${packageRest(session, now)}` };
}

/** One for each tariff that the rent ran through; of a package, its overtime. */
export function rentRows({ rincian: rent, cara }: ArenaSession): RentRow[] {
  // Without a breakdown there are no rows. For a package, the stretches hold only the overtime.
  return (rent?.bagian ?? []).map(({ mulai, menit, nama, per_jam, biaya: cost }) => {
    const start = formatWibClock(mulai);
    // A missing or zero `per_detik` falls through to the wording by the minute.
    if (rent?.per_detik) {
      const late = formatElapsedClock(rent.detik_lewat ?? 0);
      return {
        title: `${late} · lewat waktu`,
        detail: `${start} · ${formatArenaRupiah(rent.per_detik)} per detik`,
        cost,
      };
    }
    const tariff = nama ? `tarif ${nounInSentence(nama)}` : 'tarif dasar';
    return {
      title: `${formatPlayDuration(menit)} · ${cara === 'paket' ? 'lewat paket' : 'per menit'}`,
      detail: `${start} · ${tariff} ${formatArenaRupiah(per_jam)} per jam`,
      cost,
    };
  });
}

/** Why a short game costs more than it lasted. */
export function minimumNote({ rincian: rent, cara }: ArenaSession): string | null {
  // A package has no minimum to explain. Otherwise the note appears only if more was billed than
  // played, such as 60 minutes for a game of 20.
  if (cara === 'paket' || !rent || rent.menit_tagih <= rent.menit_main) return null;
  return `Main ${formatPlayDuration(rent.menit_main)}, ditagih minimum ${formatPlayDuration(rent.menit_tagih)}.`;
}

function packageRest(session: ArenaSession, now: number): string {
  const left = packageMinutesLeft(session, now);
  // Exactly at the end this still reads "sisa 0 menit".
  if (left >= 0) return `sisa ${formatPlayDuration(left)}`;
  const perSecond = session.lewat_per_detik ?? 0;
  // `left` is rounded down, so a guest who is 30 seconds late is told 1 minute, not 0.
  if (perSecond <= 0) return `lewat ${formatPlayDuration(-left)}, ditagih per menit`;
  const late = formatElapsedClock(overtimeSeconds(session, now));
  // Three minutes late at Rp 100 per second gives 180 × 100 = Rp 18.000.
  return `lewat ${late}, ${formatArenaRupiah(perSecond)} per detik, sementara ${formatArenaRupiah(overtimeCost(session, now))}`;
}
