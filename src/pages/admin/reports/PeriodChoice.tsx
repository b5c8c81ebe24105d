import { DayRangeFields } from '@/components/ui/DayRangeFields';
import { SelectField } from '@/components/ui/SelectField';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { useViewport } from '@/components/use-viewport';
import type { PeriodState } from './use-report-period';

const PERIOD_PRESETS = [
  { id: 'today', label: 'Hari Ini' },
  { id: '7d', label: '7 Hari' },
  { id: '30d', label: '30 Hari' },
  { id: 'this_month', label: 'Bulan Ini' },
  { id: 'this_year', label: 'Tahun Ini' },
  { id: 'custom', label: 'Custom' },
] as const satisfies readonly { id: PeriodState['preset']; label: string }[];

/** The presets stand side by side where there is room, and fold into one field on a phone. */
export function PeriodChoice({ preset, choose }: PeriodState) {
  const { isPhone } = useViewport();
  return isPhone ? (
    <SelectField
      label="Periode"
      hideLabel
      value={preset}
      onChange={choose}
      options={PERIOD_PRESETS.map(({ id: value, label }) => ({ value, label }))}
    />
  ) : (
    <SegmentedChoice compact label="Periode" options={PERIOD_PRESETS} value={preset} onChange={choose} />
  );
}

/** The first and the last day, where no preset has them. */
export function PeriodDays({ preset, days, changeDays }: PeriodState) {
  return (
    preset === 'custom' && (
      <div className="grid grid-cols-2 gap-3 tegak:max-w-120">
        <DayRangeFields range={days} onChange={changeDays} />
      </div>
    )
  );
}
