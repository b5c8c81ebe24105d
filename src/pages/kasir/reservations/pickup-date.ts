const day = new Intl.DateTimeFormat('id-ID', {
  weekday: 'short',
  day: 'numeric',
  month: 'short',
  year: 'numeric',
  timeZone: 'UTC',
});

/** "hari ini", "Kam, 16 Jul 2026". */
export function pickupDateText(date: string, today: string): string {
  return date === today ? 'hari ini' : day.format(new Date(`${date}T00:00:00Z`));
}
