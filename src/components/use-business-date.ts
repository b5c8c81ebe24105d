import { useEffect, useState } from 'react';
import { msUntilWibMidnight, todayWib } from '@/lib/time';

/** Today in WIB, also for a screen that stays open over midnight. */
export function useBusinessDate(): string {
  const [date, setDate] = useState(todayWib);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>;
    const tick = () => {
      setDate(todayWib());
      timer = setTimeout(tick, Math.min(60_000, msUntilWibMidnight() + 1000));
    };
    tick();
    return () => clearTimeout(timer);
  }, []);
  return date;
}
