/*
 * Holds the period the reports are asked for, either a preset or a custom pair of business days,
 * and turns it into the bounds of a query. The choice and the days are kept under separate keys,
 * so going to a preset and back leaves the custom days as they were.
 */
import { useBusinessDate } from '@/components/use-business-date';
import { useKeptState } from '@/components/use-kept-state';
import {
  reportDateRange,
  wibDayEndIso,
  wibDayStartIso,
  type Period,
  type PeriodPreset,
} from '@/lib/report-period';

export interface PeriodState {
  preset: PeriodPreset | 'custom';
  /** Of `custom`, as business days. */
  days: { from: string; to: string };
  period: Period;
  choose: (preset: PeriodPreset | 'custom') => void;
  changeDays: (change: Partial<PeriodState['days']>) => void;
}

/** The one period of all tabs. The presets move on at midnight. */
export function useReportPeriod(first: PeriodPreset): PeriodState {
  const today = useBusinessDate();
  const [preset, choose] = useKeptState<PeriodState['preset']>('periode', () => first);
  const [days, setDays] = useKeptState('hari', () => ({ from: today, to: today }));
  // Derived on each render and never stored. A custom period with the same day twice still covers
  // that whole day, from its start to its end.
  const period =
    preset === 'custom'
      ? { from: wibDayStartIso(days.from), to: wibDayEndIso(days.to) }
      : reportDateRange(preset);
  return {
    preset,
    days,
    period,
    choose,
    changeDays: (change) => setDays({ ...days, ...change }),
  };
}
