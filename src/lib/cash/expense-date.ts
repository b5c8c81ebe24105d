/** Which days money may be recorded for: expenses, and purchases of stock. */
const DAYS_BACK = 7;
const DAY_MS = 86_400_000;

/** The calendar day so many days later, or earlier. */
export function addDaysToDate(date: string, days: number): string {
  return new Date(Date.parse(`${date}T00:00:00Z`) + days * DAY_MS).toISOString().slice(0, 10);
}

/** Why the day is refused; empty when it is allowed. */
export function validateExpenseDate(date: string, today: string, isOwner: boolean): string {
  if (!/^\d{4}-\d{2}-\d{2}$/.test(date)) return 'Isi tanggalnya.';
  if (date > today) return 'Tanggal tidak boleh di masa depan.';
  if (isOwner || date >= addDaysToDate(today, -DAYS_BACK)) return '';
  return 'Tanggal paling jauh 7 hari ke belakang. Yang lebih lama dari itu hanya bisa dicatat owner usaha.';
}

export function expenseDateInputBounds(today: string, isOwner: boolean): { min?: string; max: string } {
  return isOwner ? { max: today } : { min: addDaysToDate(today, -DAYS_BACK), max: today };
}
