import { DayRangeFields, lastDays } from '@/components/ui/DayRangeFields';
import { Filters } from '@/components/ui/Filters';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { SelectField, type SelectOption } from '@/components/ui/SelectField';
import { SearchField } from '@/components/ui/TextField';
import { useViewport } from '@/components/use-viewport';
import { formatDay } from '@/lib/time';
import type { HistoryChoices } from './use-order-history';

interface FilterProps {
  choices: HistoryChoices;
  onChange: (changes: Partial<HistoryChoices>) => void;
}

const PERIODS = [
  { id: '0', label: 'Hari ini' },
  { id: '7', label: '7 hari' },
  { id: '30', label: '30 hari' },
];

const STATUS_OPTIONS: SelectOption<HistoryChoices['status']>[] = [
  { value: '', label: 'Semua' },
  { value: 'ready', label: 'Siap diantar' },
  { value: 'paid', label: 'Lunas' },
  { value: 'voided', label: 'Void' },
  { value: 'refunded', label: 'Refund' },
  { value: 'cancelled', label: 'Dibatalkan' },
];

export function PeriodChoice({ choices, onChange }: FilterProps) {
  return (
    <SegmentedChoice
      label="Periode"
      options={PERIODS}
      value={currentPeriod(choices)?.id ?? ''}
      onChange={(days) => onChange(lastDays(Number(days)))}
    />
  );
}

export function HistoryFilters({ choices, onChange }: FilterProps) {
  const { isPhone } = useViewport();
  return (
    <Filters
      active={Number(choices.status !== '')}
      search={
        <SearchField
          label="Cari order"
          placeholder="Cari no. order / nama customer..."
          value={choices.search}
          onChange={(search) => onChange({ search })}
        />
      }
    >
      {isPhone && <PeriodChoice choices={choices} onChange={onChange} />}
      <DayRangeFields range={choices} onChange={onChange} />
      <SelectField
        label="Status"
        options={STATUS_OPTIONS}
        value={choices.status}
        onChange={(status) => onChange({ status })}
      />
    </Filters>
  );
}

/** Which days the list shows, in words where there are any. */
export function periodText(choices: HistoryChoices): string {
  const known = currentPeriod(choices)?.label;
  return known ?? `${formatDay(choices.from)} – ${formatDay(choices.to)}`;
}

function currentPeriod({ from, to }: HistoryChoices) {
  return PERIODS.find(({ id }) => {
    const period = lastDays(Number(id));
    return from === period.from && to === period.to;
  });
}
