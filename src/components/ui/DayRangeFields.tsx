import { DateField } from './DateField';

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
  return (
    <>
      <DateField required label="Dari" value={range.from} onChange={(from) => onChange({ from })} />
      <DateField
        required
        label="Sampai"
        value={range.to}
        error={range.to < range.from ? 'Lebih awal dari tanggal "Dari", jadi tidak ada isinya.' : null}
        onChange={(to) => onChange({ to })}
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
