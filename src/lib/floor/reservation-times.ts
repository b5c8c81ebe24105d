import { wibDate } from '@/lib/time';
import { minutesUntilClock, wibMinuteOfDay } from './clock';

const MINUTE_MS = 60_000;
const DAY_MS = 24 * 60 * MINUTE_MS;

export interface ReservationTimes {
  reservation_date: string;
  arrival_time: string;
  grace_period_minutes: number;
}

interface ArrivalWindow {
  tiba: number;
  akhirTenggang: number;
}

export type CountdownLevel = 'far' | 'soon' | 'near' | 'grace' | 'late';

/** When the guests are expected and how long they may be late, on the device's clock; null without a time. */
export function reservationArrivalWindow(reservation: ReservationTimes): ArrivalWindow | null {
  const { reservation_date: date, arrival_time: time, grace_period_minutes: grace } = reservation;
  const tiba = new Date(`${date}T${time.slice(0, 5)}:00`).getTime();
  return Number.isNaN(tiba) ? null : { tiba, akhirTenggang: tiba + Math.max(0, grace) * MINUTE_MS };
}

export function isPastArrivalGrace(reservation: ReservationTimes, now = Date.now()): boolean {
  const window = reservationArrivalWindow(reservation);
  return window !== null && now > window.akhirTenggang;
}

interface Stay extends Omit<ReservationTimes, 'grace_period_minutes'> {
  minutes: number;
}

/** Whether two parties would be there at the same time. Who comes as others leave meets nobody. */
export function doStaysMeet(one: Stay, other: Stay): boolean {
  return arrivalOf(one) < endOf(other) && arrivalOf(other) < endOf(one);
}

const arrivalOf = (stay: Stay) =>
  reservationArrivalWindow({ ...stay, grace_period_minutes: 0 })?.tiba ?? Number.NaN;
const endOf = (stay: Stay) => arrivalOf(stay) + stay.minutes * MINUTE_MS;

/** When guests who book now most likely come: in the evening, or soon where that has begun. */
export function firstArrival(now: number): { date: string; arrival: string } {
  const minute = wibMinuteOfDay(now);
  const halfHours = Math.floor(minute / 30) + 1;
  const isToday = halfHours < 48;
  const date = wibDate(new Date(isToday ? now : now + DAY_MS));
  if (minute < 19 * 60 || !isToday) return { date, arrival: '19:00' };
  return { date, arrival: `${Math.floor(halfHours / 2)}:${halfHours % 2 ? '30' : '00'}` };
}

/** Whether that hour of that day is over. */
export function hasPassed(date: string, clock: string, now: number): boolean {
  return date === wibDate(new Date(now)) && (minutesUntilClock(clock, now) ?? 0) < 0;
}

/** "4j 30m lagi", "Grace 12m", "Telat 35m" since the agreed time, with how urgent that is. */
export function reservationCountdown(
  reservation: ReservationTimes,
  now = Date.now(),
): { level: CountdownLevel; label: string } {
  const window = reservationArrivalWindow(reservation);
  if (!window) return { level: 'far', label: '' };
  const ahead = (window.tiba - now) / MINUTE_MS;
  if (ahead > 0) {
    const clock =
      ahead > 60 ? `${Math.floor(ahead / 60)}j ${Math.floor(ahead % 60)}m` : `${Math.floor(ahead)}m`;
    return { level: ahead > 240 ? 'far' : ahead > 60 ? 'soon' : 'near', label: `${clock} lagi` };
  }
  const left = (window.akhirTenggang - now) / MINUTE_MS;
  return left >= 0
    ? { level: 'grace', label: `Grace ${Math.ceil(left)}m` }
    : { level: 'late', label: `Telat ${Math.floor(-ahead)}m` };
}
