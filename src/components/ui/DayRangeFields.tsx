import { TextField } from './TextField';

interface DayRange {
  from: string;
  to: string;
}

/** The first and the last day of what a list shows. */
export function DayRangeFields({
  range,
  onChange,
}: {
  range: DayRange;
  onChange: (changes: Partial<DayRange>) => void;
}) {
  // While somebody types, a date field also reports an empty text and years of five digits, which are no days.
  const isDay = (typed: string) => /^\d{4}-\d\d-\d\d$/.test(typed);
  return (
    <>
      <TextField
        label="Dari"
        type="date"
        value={range.from}
        onChange={(from) => isDay(from) && onChange({ from })}
      />
      <TextField
        label="Sampai"
        type="date"
        value={range.to}
        error={range.to < range.from ? 'Lebih awal dari tanggal "Dari", jadi tidak ada isinya.' : null}
        onChange={(to) => isDay(to) && onChange({ to })}
      />
    </>
  );
}

/** The period that ends today and began so many days ago, by the device's own calendar. */
export function lastDays(days: number): DayRange {
  const date = new Date();
  const to = date.toLocaleDateString('sv-SE');
  date.setDate(date.getDate() - days);
  return { from: date.toLocaleDateString('sv-SE'), to };
}
