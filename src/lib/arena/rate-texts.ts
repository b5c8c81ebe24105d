/*
 * Turns rates and packages into the short Indonesian phrases that people read. Amounts go through
 * two shared formatters, one for whole rupiah and one that keeps up to two decimals for small
 * rates per minute or second.
 */
import { clockSpanMinutes, formatPlayDuration } from './play-time';
import type { ArenaPackage, RateUnit } from './records';

const whole = new Intl.NumberFormat('id-ID', { maximumFractionDigits: 0 });
const fraction = new Intl.NumberFormat('id-ID', { maximumFractionDigits: 2 });
/**
 * How many of each unit make an hour; `satisfies` makes the compiler ask for an entry when
 * `RateUnit` grows.
 */
const PER_HOUR = { jam: 1, menit: 60, detik: 3600 } as const satisfies Record<RateUnit, number>;

/** "Rp 12.500" */
export function formatArenaRupiah(amount: number): string {
  // Adding 0 turns the -0 that `Math.round` gives for -0.4 into 0, which would otherwise print
  // with a minus sign.
  return `Rp ${whole.format(Math.round(amount) + 0)}`;
}

/** "Rp 416,67" */
export function formatRupiahFraction(amount: number): string {
  return `Rp ${fraction.format(amount)}`;
}

/** "Rp 416,67 per menit · Rp 25.000 per jam" */
export function describeArenaRate(perHour: number, unit: RateUnit = 'jam'): string {
  const hourly = `${formatArenaRupiah(perHour)} per jam`;
  return unit === 'jam'
    ? hourly
    : `${formatRupiahFraction(perHour / PER_HOUR[unit])} per ${unit} · ${hourly}`;
}

export function arenaRateModeLabel(perSecond: boolean, unit: RateUnit = 'jam'): string {
  if (perSecond) return 'Per detik';
  return unit === 'jam' ? 'Per jam' : 'Per menit';
}

/** How long a package lasts, what it costs and when it may be had. */
export function describeArenaPackage({
  harga,
  menit,
  sepuasnya,
  jam_mulai: from,
  jam_selesai: to,
}: ArenaPackage): string {
  const price = formatArenaRupiah(harga);
  const duration = formatPlayDuration(menit);
  if (!from || !to)
    return sepuasnya ? `Sepuasnya, maksimal ${duration} · ${price}` : `${duration} · ${price}`;
  if (!sepuasnya) return `${duration} · ${price} · ${from} sampai ${to}`;
  // The limit is named only when it ends before the window does. Hours that can't be read span 0
  // minutes, so no limit is named then.
  const isCapped = menit > 0 && menit < clockSpanMinutes(from, to);
  return `Sepuasnya ${from} sampai ${to}${isCapped ? `, maksimal ${duration}` : ''} · ${price}`;
}
