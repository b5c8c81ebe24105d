import type { Game, Hall, Tariff } from '#test/central-server/arena/hall';

const MINUTE_MS = 60_000;
const WIB_MINUTES = 7 * 60;

/** What a finished game costs, counted out minute by minute, or second by second where those are billed. */
export function exactRent(game: Game, hall: Hall): number {
  const { package: chosen, endedAt, pauses } = game;
  const paused = pauses.reduce((sum, { length }) => sum + length, 0);
  const played = Date.parse(endedAt!) - Date.parse(game.start) - paused;
  if (!chosen) {
    const stepMs = hall.rateUnit === 'detik' ? 1000 : MINUTE_MS;
    const least = (hall.minimumMinutes * MINUTE_MS) / stepMs;
    return countOut(game, 0, Math.max(Math.floor(played / stepMs), least), stepMs, hall.tariffs);
  }
  const late = Math.max(0, played - chosen.minutes * MINUTE_MS);
  const overtime = hall.overtimePerSecond
    ? Math.floor(late / 1000) * hall.overtimePerSecond
    : countOut(game, chosen.minutes, Math.floor(late / MINUTE_MS), MINUTE_MS, hall.tariffs);
  return chosen.price + overtime;
}

/** Each tariff is rounded once, for as long as it has counted without another between. */
function countOut(
  { start, pauses }: Game,
  first: number,
  steps: number,
  stepMs: number,
  tariffs: readonly Tariff[],
): number {
  const stretches: { tariff: Tariff; steps: number }[] = [];
  for (let step = first; step < first + steps; step += 1) {
    let time = Date.parse(start) + step * stepMs;
    for (const { after, length } of pauses) if (after <= step * stepMs) time += length;
    const minute = (Math.floor(time / MINUTE_MS) + WIB_MINUTES) % (24 * 60);
    const tariff = tariffs.find((one) => one.from && isWithin(minute, one)) ?? tariffs[0]!;
    const last = stretches.at(-1);
    if (last?.tariff === tariff) last.steps += 1;
    else stretches.push({ tariff, steps: 1 });
  }
  return stretches.reduce(
    (sum, stretch) => sum + Math.round((stretch.tariff.perHour * stretch.steps * stepMs) / (60 * MINUTE_MS)),
    0,
  );
}

function isWithin(minute: number, { from, to }: Tariff): boolean {
  const [start, end] = [from, to].map((clock) => {
    const [hours, minutes] = clock!.split('.').map(Number);
    return hours! * 60 + minutes!;
  }) as [number, number];
  const length = (end - start + 24 * 60) % (24 * 60);
  return (minute - start + 24 * 60) % (24 * 60) < length;
}
