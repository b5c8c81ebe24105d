import type { Tables } from '@/db/rows';
import { wibDate, wibTimeHm, wibWeekday } from '@/lib/time';

export type Promotion = Tables['promotions'];
export type Voucher = Tables['vouchers'];

/** By the business's own clock, whatever zone the tablet is set to. All bounds are included. */
export function isPromotionActiveAt(promotion: Promotion, at: Date): boolean {
  return Boolean(promotion.is_active) && isPeriod(promotion, wibClock(at));
}

/** Whether it ran when a portion was ordered. When it was switched off, nobody has noted. */
export function wasRunningAt(promotion: Promotion, orderedAt: string): boolean {
  return isPeriod(promotion, wibClock(new Date(orderedAt)));
}

/** The promotions that need no code: one with a usable voucher waits for it. */
export function automaticPromotions(
  promotions: readonly Promotion[],
  vouchers: readonly Voucher[],
  at: Date,
): Promotion[] {
  const withCode = new Set(vouchers.map((voucher) => voucher.promotion_id));
  return promotions.filter((promotion) => !withCode.has(promotion.id) && isPromotionActiveAt(promotion, at));
}

interface WibClock {
  date: string;
  time: string;
  weekday: number;
}

function wibClock(at: Date): WibClock {
  return { date: wibDate(at), time: wibTimeHm(at), weekday: wibWeekday(at) };
}

function isPeriod(promotion: Promotion, { date, time, weekday }: WibClock): boolean {
  const { active_from, active_to } = promotion;
  if (active_from && date < active_from.slice(0, 10)) return false;
  if (active_to && date > active_to.slice(0, 10)) return false;
  if (!isWithinHours(promotion, time)) return false;
  const days = weekdaysOf(promotion.active_days);
  return days.length === 0 || days.includes(weekday);
}

/** A window may cross midnight. One that can't be read restricts nothing. */
function isWithinHours({ active_hours_start, active_hours_end }: Promotion, time: string): boolean {
  const start = clockTime(active_hours_start);
  const end = clockTime(active_hours_end);
  if (!start || !end) return true;
  return start <= end ? start <= time && time <= end : start <= time || time <= end;
}

function clockTime(text: string | null): string | null {
  const time = text?.trim() ?? '';
  return /^([01]?\d|2[0-3]):[0-5]\d$/.test(time) ? time.padStart(5, '0') : null;
}

function weekdaysOf(text: string | null): number[] {
  return (text ?? '')
    .split(',')
    .map((day) => Number.parseInt(day, 10))
    .filter((day) => day >= 0 && day <= 6);
}
