/*
 * Turns daily sales into labelled chart points. The length of the period decides between days and
 * months and so which keys there are; chartOf then sums the sales under each key, with zero where
 * there are none. The keys stay in the points, so that placeOfToday can find the current day or
 * month among such keys.
 */
import { groupBy } from './group-by';
import { wibDatePlusDays, wibDaysOf, type Period } from './report-period';
import { todayWib, wibDayStart } from './time';

interface SalesDay {
  date: string;
  revenue: number;
  transaction_count: number;
}

export interface SalesChart {
  /** Bars of days, a line of days, or bars of months. */
  bentuk: 'batang' | 'garis' | 'bulanan';
  titik: { label: string; kunci: string; value: number; transaksi: number }[];
}

const DAY_MS = 86_400_000;
const MOST_BARS = 7;
const MOST_DAYS = 31;
const SALES_CHART_MAX_DAYS = 800;
const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'Mei', 'Jun', 'Jul', 'Agu', 'Sep', 'Okt', 'Nov', 'Des'];

/** The sales of a period in as many points as can be read, those without any sale too. */
export function bucketSalesChart(days: readonly SalesDay[], period: Period): SalesChart {
  const [first, last] = wibDaysOf(period);
  // Both ends count: 1 to 7 May are six days apart, plus one makes 7.
  const count = Math.round((wibDayStart(last).getTime() - wibDayStart(first).getTime()) / DAY_MS) + 1;
  // Negated so that a count that is NaN lands here as well, like a reversed or overlong period.
  // Only days that have a row get a point then, so each date should occur once.
  if (!(count >= 1 && count <= SALES_CHART_MAX_DAYS)) {
    const keys = days.map(({ date }) => date).toSorted();
    return chartOf(keys.length > MOST_BARS ? 'garis' : 'batang', keys, days, (date) => date.slice(5));
  }
  const dates = Array.from({ length: count }, (_, index) => wibDatePlusDays(wibDayStart(first), index));
  // ISO dates sort as text. Without this filter, a month cut off by the period would include sales
  // from outside it.
  const inside = days.filter(({ date }) => date >= first && date <= last);
  if (count > MOST_DAYS) {
    const months = [...new Set(dates.map((date) => date.slice(0, 7)))];
    const isOneYear = first.slice(0, 4) === last.slice(0, 4);
    return chartOf('bulanan', months, inside, (month) => {
      const name = MONTHS[Number(month.slice(5)) - 1]!;
      return isOneYear ? name : `${name} ${month.slice(2, 4)}`;
    });
  }
  const isOneMonth = first.slice(0, 7) === last.slice(0, 7);
  return chartOf(count > MOST_BARS ? 'garis' : 'batang', dates, inside, (date) =>
    isOneMonth ? date.slice(8) : `${date.slice(8)}/${date.slice(5, 7)}`,
  );
}

/** Which of these days or months is now; -1 for none. */
export function placeOfToday(keys: readonly string[]): number {
  // A prefix matches both kinds of key: "2024-05" and "2024-05-07" both begin 7 May 2024.
  const today = todayWib();
  return keys.findIndex((key) => today.startsWith(key));
}

/** For axes and points: "1,3jt". */
export function formatShortAmount(amount: number): string {
  // Rounding without the sign sends halves away from zero: -2500 becomes "-3rb", where
  // Math.round(-2.5) would give -2.
  const value = Math.abs(amount);
  const sign = amount < 0 ? '-' : '';
  if (value >= 1e9) return `${sign}${oneDecimal(value / 1e9)}M`;
  // What would round to a thousand thousands is a million.
  if (value >= 999_500) return `${sign}${oneDecimal(value / 1e6)}jt`;
  if (value >= 1000) return `${sign}${Math.round(value / 1000)}rb`;
  return `${sign}${Math.round(value)}`;
}

function chartOf(
  bentuk: SalesChart['bentuk'],
  keys: readonly string[],
  days: readonly SalesDay[],
  labelOf: (key: string) => string,
): SalesChart {
  // Keys are 10 characters long for days and 7 for months, so cutting the dates to that length
  // groups them either way. All keys must be equally long.
  const length = keys[0]?.length ?? 0;
  const sums = groupBy(days, ({ date }) => date.slice(0, length));
  const titik = keys.map((kunci) => {
    const own = sums.get(kunci) ?? [];
    return {
      label: labelOf(kunci),
      kunci,
      value: own.reduce((sum, day) => sum + day.revenue, 0),
      transaksi: own.reduce((sum, day) => sum + day.transaction_count, 0),
    };
  });
  return { bentuk, titik };
}

function oneDecimal(value: number): string {
  return String(Math.round(value * 10) / 10).replace('.', ',');
}
