import { useState } from 'react';
import { addDaysToDate } from '@/lib/cash/expense-date';
import { useBusinessDate } from './use-business-date';

interface DayRange {
  from: string;
  to: string;
}

/**
 * The last days, today among them, for a list that nobody has asked for others. It moves on at midnight: what is
 * entered then and doesn't show would be entered again.
 */
export function useRecentDays(count: number) {
  const today = useBusinessDate();
  const [chosen, setChosen] = useState<Partial<DayRange>>({});
  return {
    range: { from: addDaysToDate(today, 1 - count), to: today, ...chosen },
    changeRange: (changes: Partial<DayRange>) => setChosen({ ...chosen, ...changes }),
  };
}
