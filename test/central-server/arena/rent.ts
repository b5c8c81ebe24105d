import type { ArenaRentBreakdown, RentSegment } from '@/lib/arena/records';
import type { Game, Hall, Tariff } from './hall';

const MINUTE_MS = 60_000;
const DAY_MS = 24 * 60 * MINUTE_MS;
const WIB_MS = 7 * 60 * MINUTE_MS;

/** What a game costs until now. Of a package, the breakdown holds the overtime alone. */
export function rentOf(game: Game, hall: Hall, now: number): { due: number; breakdown: ArenaRentBreakdown } {
  const end = Date.parse(game.endedAt ?? game.pausedAt ?? '') || now;
  const start = Date.parse(game.start);
  const seconds = Math.max(0, Math.floor((end - start) / 1000));
  const menit_main = Math.floor(seconds / 60);
  if (!game.package) {
    const isBySecond = hall.rateUnit === 'detik';
    const length = isBySecond
      ? Math.max(seconds, hall.minimumMinutes * 60)
      : Math.max(menit_main, hall.minimumMinutes);
    const bagian = stretches(start, length, isBySecond ? 1 : 60, hall.tariffs);
    const per_menit = sum(bagian);
    const menit_tagih = isBySecond ? Math.floor(length / 60) : length;
    const breakdown = { per_menit, bagian, menit_main, menit_tagih, detik_tagih: isBySecond ? length : 0 };
    return { due: per_menit, breakdown };
  }
  const packageEnd = start + game.package.minutes * MINUTE_MS;
  const late = Math.max(0, Math.floor((end - packageEnd) / 1000));
  const minutesLate = Math.floor(late / 60);
  const per_detik = hall.overtimePerSecond;
  const bagian = per_detik
    ? bySecond(packageEnd, late, per_detik)
    : stretches(packageEnd, minutesLate, 60, hall.tariffs);
  const per_menit = sum(bagian);
  const overtime = { per_menit, bagian, menit_main, menit_tagih: minutesLate };
  return {
    due: game.package.price + per_menit,
    breakdown: per_detik ? { ...overtime, per_detik, detik_lewat: late } : overtime,
  };
}

/** The one of this moment. */
export function tariffAt(tariffs: readonly Tariff[], time: number): Tariff {
  const now = timeOfDay(time);
  const applies = ({ from, to }: Tariff) => {
    if (!from || !to) return false;
    const [start, end] = [clockMs(from), clockMs(to)];
    return start < end ? now >= start && now < end : now >= start || now < end;
  };
  return tariffs.find(applies) ?? tariffs[0]!;
}

/** One for each tariff that the time runs through, counted in steps of so many seconds. */
function stretches(
  start: number,
  steps: number,
  stepSeconds: number,
  tariffs: readonly Tariff[],
): RentSegment[] {
  const found: RentSegment[] = [];
  let [at, left] = [start, steps];
  while (left > 0) {
    const { name: nama, perHour: per_jam } = tariffAt(tariffs, at);
    const length = Math.min(left, Math.ceil(nextChange(tariffs, at) / (stepSeconds * 1000)));
    const seconds = length * stepSeconds;
    const biaya = Math.round((per_jam * seconds) / 3600);
    const segment = {
      mulai: new Date(at).toISOString(),
      menit: Math.floor(seconds / 60),
      nama,
      per_jam,
      biaya,
    };
    found.push(stepSeconds === 1 ? { ...segment, detik: seconds } : segment);
    at += seconds * 1000;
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
  return Math.min(DAY_MS, ...changes.map((clock) => timeUntil(clock, time)));
}

/** The next time that clocks in WIB show this. */
export function timeUntil(clock: string, time: number): number {
  return (clockMs(clock) - timeOfDay(time) + DAY_MS) % DAY_MS || DAY_MS;
}

function timeOfDay(time: number): number {
  return (time + WIB_MS) % DAY_MS;
}

function clockMs(clock: string): number {
  const [hour, minute] = clock.split('.').map(Number);
  return (hour! * 60 + minute!) * MINUTE_MS;
}

function sum(segments: readonly RentSegment[]): number {
  return segments.reduce((total, { biaya }) => total + biaya, 0);
}
