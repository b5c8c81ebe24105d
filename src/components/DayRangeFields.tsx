import { TextField } from './ui/TextField';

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
  // A date field that is being cleared reports an empty text, which is no day.
  return (
    <>
      <TextField
        label="Dari"
        type="date"
        value={range.from}
        onChange={(from) => from && onChange({ from })}
      />
      <TextField label="Sampai" type="date" value={range.to} onChange={(to) => to && onChange({ to })} />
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
