/*
 * Works out the rent of a game from its times, pauses, package and the hall's tariffs. Play is
 * measured without pauses, then mapped back to clock time, because the tariff depends on the hour
 * at which it was played. Free time is charged from the start of play, a package only beyond the
 * minutes bought, and both go through the same splitting into segments whose costs are added up.
 * Times are epoch milliseconds; tariff hours are read in WIB.
 */
import type { ArenaRentBreakdown, RentSegment } from '@/lib/arena/records';
import type { Game, Hall, Tariff } from './hall';

const MINUTE_MS = 60_000;
const DAY_MS = 24 * 60 * MINUTE_MS;
const WIB_MS = 7 * 60 * MINUTE_MS;

/** What a game costs until now. Of a package, the breakdown holds the overtime alone. */
export function rentOf(game: Game, hall: Hall, now: number): { due: number; breakdown: ArenaRentBreakdown } {
  // Parsing an empty string gives NaN, which falls through to now. A paused game stops counting at
  // pausedAt, so its pauses should hold only those already over.
  const end = Date.parse(game.endedAt ?? game.pausedAt ?? '') || now;
  const seconds = Math.max(0, Math.floor((end - shownStart(game)) / 1000));
  const menit_main = Math.floor(seconds / 60);
  if (!game.package) {
    const isBySecond = hall.rateUnit === 'detik';
    // The minimum applies to free time alone: 12 minutes of play under a minimum of 30 are billed
    // as 30, or as 1,800 when counted in seconds.
    const length = isBySecond
      ? Math.max(seconds, hall.minimumMinutes * 60)
      : Math.max(menit_main, hall.minimumMinutes);
    const bagian = stretches(game, 0, length, isBySecond ? 1 : 60, hall.tariffs);
    const per_menit = sum(bagian);
    const menit_tagih = isBySecond ? Math.floor(length / 60) : length;
    const breakdown = { per_menit, bagian, menit_main, menit_tagih, detik_tagih: isBySecond ? length : 0 };
    return { due: per_menit, breakdown };
  }
  // 90 seconds over a package cost 900 at 10 per second, but just one started-and-finished minute
  // where the tariff applies.
  const late = Math.max(0, seconds - game.package.minutes * 60);
  const minutesLate = Math.floor(late / 60);
  const per_detik = hall.overtimePerSecond;
  const bought = game.package.minutes * MINUTE_MS;
  const bagian = per_detik
    ? bySecond(playedAt(game, bought).time, late, per_detik)
    : stretches(game, bought, minutesLate, 60, hall.tariffs);
  const per_menit = sum(bagian);
  const overtime = { per_menit, bagian, menit_main, menit_tagih: minutesLate };
  return {
    due: game.package.price + per_menit,
    breakdown: per_detik ? { ...overtime, per_detik, detik_lewat: late } : overtime,
  };
}

/** As if there had been no pause: from there, tablets reckon how long the game has lasted. */
export function shownStart({ start, pauses }: Game): number {
  return pauses.reduce((time, { length }) => time + length, Date.parse(start));
}

/** What the clock showed after so much play, and how much more there was until the next pause. */
function playedAt({ start, pauses }: Game, played: number): { time: number; left: number } {
  // A pause that began exactly at this much play counts as over. Starting at 18.00 with 10 minutes
  // of pause after 30 of play, the 30-minute mark falls at 18.40. The search for the next pause
  // relies on their being in order of play.
  const before = pauses.filter(({ after }) => after <= played);
  const next = pauses.find(({ after }) => after > played);
  return {
    time: before.reduce((time, { length }) => time + length, Date.parse(start) + played),
    left: next ? next.after - played : Infinity,
  };
}

/** The one of this moment. */
export function tariffAt(tariffs: readonly Tariff[], time: number): Tariff {
  const now = timeOfDay(time);
  const applies = ({ from, to }: Tariff) => {
    if (!from || !to) return false;
    const [start, end] = [clockMs(from), clockMs(to)];
    // Hours that run past midnight, such as 18.00 to 02.00, match on either side of it. The end
    // itself is outside, so 02.00 is back at the base tariff.
    return start < end ? now >= start && now < end : now >= start || now < end;
  };
  return tariffs.find(applies) ?? tariffs[0]!;
}

/** One for each tariff that the play runs through, counted in steps of so many seconds. */
function stretches(
  game: Game,
  from: number,
  steps: number,
  stepSeconds: number,
  tariffs: readonly Tariff[],
): RentSegment[] {
  // With 30,000 an hour and 42,000 from 18.00, an hour begun at 17.30 gives two segments of 30
  // minutes: 15,000 and 21,000.
  const found: (RentSegment & { detik: number })[] = [];
  let [played, left] = [from, steps];
  while (left > 0) {
    const { time, left: untilPause } = playedAt(game, played);
    const { name: nama, perHour: per_jam } = tariffAt(tariffs, time);
    const changes = Math.min(nextChange(tariffs, time), untilPause);
    // Rounding up bills a step wholly at the tariff in which it began, and yields at least one
    // step, without which the loop would not end.
    const length = Math.min(left, Math.ceil(changes / (stepSeconds * 1000)));
    const last = found.at(-1);
    // Play that resumes after a pause under the same tariff extends the last segment instead of
    // opening another.
    const isSame = last?.nama === nama;
    const segment = isSame
      ? last!
      : { mulai: new Date(time).toISOString(), menit: 0, detik: 0, nama, per_jam, biaya: 0 };
    if (!isSame) found.push(segment);
    segment.detik += length * stepSeconds;
    segment.menit = Math.floor(segment.detik / 60);
    // Reckoned anew from the segment's whole length, so that rounding happens once and does not
    // add up over its parts.
    segment.biaya = Math.round((per_jam * segment.detik) / 3600);
    played += length * stepSeconds * 1000;
    left -= length;
  }
  return found;
}

function bySecond(start: number, seconds: number, price: number): RentSegment[] {
  if (seconds === 0) return [];
  const biaya = Math.round(seconds * price);
  const mulai = new Date(start).toISOString();
  return [{ mulai, menit: Math.floor(seconds / 60), detik: seconds, per_jam: price * 3600, biaya }];
}

/** How long the tariff of this moment still counts. */
function nextChange(tariffs: readonly Tariff[], time: number): number {
  const changes = tariffs.flatMap(({ from, to }) => [from, to]).filter((clock) => clock !== undefined);
  // The cap of a day keeps the result finite when no tariff has hours.
  return Math.min(DAY_MS, ...changes.map((clock) => timeUntil(clock, time)));
}

/** The next time that clocks in WIB show this. */
export function timeUntil(clock: string, time: number): number {
  // At the very moment itself the answer is a full day, not zero, since stretches needs a step
  // forward. At 20.00, the next 18.00 is 22 hours away.
  return (clockMs(clock) - timeOfDay(time) + DAY_MS) % DAY_MS || DAY_MS;
}

function timeOfDay(time: number): number {
  // Shifting by seven hours before the remainder makes the result independent of the machine's own
  // time zone: 11:00 UTC gives 18.00.
  return (time + WIB_MS) % DAY_MS;
}

function clockMs(clock: string): number {
  const [hour, minute] = clock.split('.').map(Number);
  return (hour! * 60 + minute!) * MINUTE_MS;
}

function sum(segments: readonly RentSegment[]): number {
  return segments.reduce((total, { biaya }) => total + biaya, 0);
}
