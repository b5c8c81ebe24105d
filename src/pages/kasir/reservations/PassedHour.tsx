import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { addDaysToDate } from '@/lib/cash/expense-date';
import { formatClockText } from '@/lib/floor/clock';
import { hasPassed } from '@/lib/floor/reservation-times';

interface Chosen {
  date: string;
  clock: string;
  onTomorrow: (date: string) => void;
}

/**
 * Below a day and an hour: whoever books in the evening for three o'clock means the coming night. It may be stored all
 * the same, since guests who are there already are entered late.
 */
export function PassedHour(chosen: Chosen) {
  return <Judged key={`${chosen.date} ${chosen.clock}`} {...chosen} />;
}

/** As it was when the hour was chosen: nothing appears under a finger because time goes on. */
function Judged({ date, clock, onTomorrow }: Chosen) {
  const [isOver] = useState(() => hasPassed(date, clock, Date.now()));
  if (!isOver) return null;
  return (
    <div className="flex items-center justify-between gap-3">
      <p role="status" className="text-label font-tegas text-awas">
        Jam {formatClockText(clock)} hari ini sudah lewat.
      </p>
      <Button size="sedang" className="shrink-0" onClick={() => onTomorrow(addDaysToDate(date, 1))}>
        Besok
      </Button>
    </div>
  );
}
